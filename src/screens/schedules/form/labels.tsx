import type { ReactNode } from 'react'
import { SpokenText, Text } from '../../../ui'

/** Above one control of a form. */
export const Label = ({ children }: { children: ReactNode }) => (
  <Text kind="label" isStrong role="heading">
    {children}
  </Text>
)

/** Why something can't be done. */
export const Warning = ({ children }: { children: string }) => (
  <SpokenText color="danger" role="alert">
    {children}
  </SpokenText>
)
