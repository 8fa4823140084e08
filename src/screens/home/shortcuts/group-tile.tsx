/*
 * Draws a group of lights as a home shortcut card and turns a press into the power wanted next.
 * That target is derived here from the current power, so the caller's onSwitch gets a definite on
 * or off. Without a next power the card is disabled and a press does nothing.
 */
import { type LightGroupPower, nextLightGroupPower } from '../../../light-protocol'
import { GroupIcon } from '../../../ui'
import { homeScale } from '../home-scale'
import { HomeShortcutCard } from './shortcut-card'

type GroupTileProps = {
  name: string
  power: LightGroupPower
  isPending: boolean
  /** Takes a press also while the last one is on its way. */
  isReversible: boolean
  isDisabled: boolean
  onOpen: () => void
  onSwitch: (on: boolean) => void
}

export function GroupTile(props: GroupTileProps) {
  const { name, power, isPending, isReversible, isDisabled, onOpen, onSwitch } = props
  const next = nextLightGroupPower(power)
  return (
    <HomeShortcutCard
      name={name}
      Icon={GroupIcon}
      scale={homeScale}
      power={power}
      pending={isPending}
      isReversible={isReversible}
      disabled={isDisabled || next === null}
      onOpen={onOpen}
      onAction={() => next !== null && onSwitch(next)}
    />
  )
}
