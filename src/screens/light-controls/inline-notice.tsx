/*
 * Shows a titled message through the shared `Notice`, where 'warning' becomes its 'danger' tone.
 */
import { Notice } from '../../ui'

export type InlineNoticeProps = { title: string; body: string; tone?: 'info' | 'warning' }

export const InlineNotice = ({ title, body, tone = 'info' }: InlineNoticeProps) => (
  <Notice title={title} body={body} tone={tone === 'warning' ? 'danger' : 'info'} />
)
