// The app doesn't use this yet.

import { useEffect, useEffectEvent } from 'react'
import { useTx } from '../../i18n'
import { InlineNotice } from '../light-controls'

/** The chosen lights share no colours: there is nothing to save. */
export function NothingInCommon({ onValidityChange }: { onValidityChange: (isValid: boolean) => void }) {
  const t = useTx()
  const refuse = useEffectEvent(() => onValidityChange(false))
  useEffect(() => refuse(), [])
  return <InlineNotice title={t('groups.noCommonColor')} body={t('groups.noCommonColorHint')} />
}
