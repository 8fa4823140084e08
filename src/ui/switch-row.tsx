import { GardenSwitch } from './garden-switch'
import type { Icon } from './icons'
import { Row } from './row'
import { withFacts } from './with-facts'

type SwitchRowProps = {
  icon?: Icon
  title: string
  subtitle?: string
  value: boolean
  disabled?: boolean
  onChange: (value: boolean) => void
}

/** Something that is on or off. The switch says it all, so that screen readers stop only once. */
export const SwitchRow = ({ icon, title, subtitle, value, disabled, onChange }: SwitchRowProps) => (
  <Row
    icon={icon}
    title={title}
    subtitle={subtitle}
    isSaidByControl
    right={
      <GardenSwitch
        aria-label={withFacts(title, subtitle)}
        value={value}
        disabled={disabled}
        onValueChange={onChange}
      />
    }
  />
)
