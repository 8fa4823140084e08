/*
 * Sums up the items of a scene's run in one word and turns it into the toast's text and color
 * variant.
 */
import { type CloudRunItemStatus, type CloudRunSummary, summarizeLightGroupRun } from '../../domain'
import type { tx } from '../../i18n'
import type { ToastVariant } from '../../state/toast'

/** The toast after a scene has run. */
export function cloudRunFeedback(
  run: { items: readonly { status: CloudRunItemStatus }[] },
  translate: typeof tx,
): { label: string; variant: ToastVariant } {
  const summary = summarizeLightGroupRun(run)
  return { label: translate(`scenes.cloudRun.${summary}`), variant: variants[summary] }
}

/**
 * The record type demands an entry for every summary, so a new one won't compile until its variant
 * is chosen.
 */
const variants: Record<CloudRunSummary, ToastVariant> = {
  succeeded: 'success',
  pending: 'info',
  partial: 'warning',
  ambiguous: 'warning',
  failed: 'error',
}
