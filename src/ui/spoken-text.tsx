import { Text, type TextProps } from './text'
import { useSpoken } from './use-spoken'

type SpokenTextProps = Omit<TextProps, 'role'> & {
  /** "alert" for what went wrong. */
  role?: 'status' | 'alert'
  children: string
}

/** News: screen readers say it as soon as it stands there. */
export function SpokenText(props: SpokenTextProps) {
  useSpoken(props.children)
  return <Text role="status" {...props} />
}
