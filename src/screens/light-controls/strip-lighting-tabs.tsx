import { useTx } from '../../i18n'
import { Segments } from '../../ui'

export type StripLightingTab = 'color' | 'scenes' | 'library'

type StripLightingTabsProps = { value: StripLightingTab; onChange: (tab: StripLightingTab) => void }

/** What a strip, or a group of them, can show: a colour, a built-in scene, an effect of the user's own. */
export function StripLightingTabs({ value, onChange }: StripLightingTabsProps) {
  const t = useTx()
  return (
    <Segments
      isFitted
      options={[
        { value: 'color', label: t('light.modeColor') },
        { value: 'scenes', label: t('rudidevLight.presets') },
        { value: 'library', label: t('rudidevLight.saved') },
      ]}
      value={value}
      onChange={onChange}
    />
  )
}
