// Choices that read differently from what is stored.

import { StyleSheet, View } from 'react-native'
import type { CloudArea } from '../../domain'
import { useTx } from '../../i18n'
import { ChoiceChips, Text } from '../../ui'
import { knownAreaId } from './known-area'

/**
 * Values are compared with `===`, so objects would have to be the very same ones.
 */
type ChoicesProps<Value> = {
  label: string
  options: readonly { value: Value; label: string }[]
  value: Value
  onChange: (value: Value) => void
  disabled?: boolean
}

/** Of two options that read alike, the first one counts. */
export function Choices<Value>({ label, options, value, onChange, disabled = false }: ChoicesProps<Value>) {
  // A value that is not among the options leaves no chip chosen by name: `ChoiceChips` then gets
  // an empty string.
  const chosen = options.find((option) => option.value === value)
  // The chips know labels only, so the label has to be turned back into a value. With two areas
  // called "Lawn", one chip is shown and pressing it gives the first area's id. If the second is
  // stored, the chip still shows as chosen.
  function choose(chosenLabel: string) {
    const option = options.find((each) => each.label === chosenLabel)
    if (option) onChange(option.value)
  }

  return (
    <View role="group" aria-label={label} style={styles.choices}>
      <Text kind="label" isStrong>
        {label}
      </Text>
      <ChoiceChips
        options={[...new Set(options.map((option) => option.label))]}
        value={chosen?.label ?? ''}
        disabled={disabled}
        onChange={choose}
      />
    </View>
  )
}

type AreaChoicesProps = {
  areas: readonly CloudArea[]
  areaId: string | null
  onChange: (areaId: string | null) => void
  disabled?: boolean
}

/**
 * `null` stands for no area. That option comes first, so an area that happens to be named like it
 * can't be chosen here.
 */
export function AreaChoices({ areas, areaId, ...props }: AreaChoicesProps) {
  const t = useTx()
  const options = [
    { value: null, label: t('areas.unassigned') },
    ...areas.map(({ id, name }) => ({ value: id, label: name })),
  ]
  return (
    <Choices
      label={t('management.areaField')}
      options={options}
      value={knownAreaId(areas, areaId)}
      {...props}
    />
  )
}

const styles = StyleSheet.create({
  choices: { gap: 8 },
})
