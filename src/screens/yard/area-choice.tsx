/*
 * Lets the user put together a list of area names from translated suggestions, from a text field,
 * or from both. The component keeps nothing itself: the list and the typed text belong to the
 * parent and come back through onChange and onType. Suggestions and typed names go through the
 * same add function, which trims them and keeps the list free of duplicates. The parent can
 * therefore also read a name that was typed but not yet added.
 */
import { MapPinIcon } from 'phosphor-react-native/src/icons/MapPin'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { XIcon } from 'phosphor-react-native/src/icons/X'
import { StyleSheet, View } from 'react-native'
import { type MessageKey, useTx } from '../../i18n'
import { useToast } from '../../state/toast'
import { darkColors, Field, IconButton, Pressable, radii, Text } from '../../ui'

/**
 * Keys, not names: what enters the list is the text in the user's language, and from then on it is
 * an area like one they typed.
 */
const areaPresets: MessageKey[] = [
  'areas.presets.front',
  'areas.presets.back',
  'areas.presets.patio',
  'areas.presets.pool',
  'areas.presets.garage',
  'areas.presets.garden',
]

type AreaChoiceProps = {
  areas: string[]
  onChange: (areas: string[]) => void
  /** The name in the field, which isn't among them yet. */
  typed: string
  onType: (text: string) => void
  /** The keyboard comes up for an area of one's own. */
  onTyping: () => void
}

/** The areas that a new garden starts with. */
export function AreaChoice({ areas, onChange, typed, onType, onTyping }: AreaChoiceProps) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  // Names are compared exactly. A preset that was chosen or typed in the same words disappears
  // here, and returns once its chip is removed.
  const suggestions = areaPresets.map((key) => t(key)).filter((name) => !areas.includes(name))

  // With 'Pool' in the list, ' Pool ' is trimmed, found and refused with a warning, and the text
  // stays in the field. 'pool' would count as another area. Names must stay unique, since the
  // chips use them as keys and removing one filters by name.
  function add(text: string) {
    const name = text.trim()
    if (!name) return
    if (areas.includes(name)) return notify(t('yards.areaAdded'), { variant: 'warning' })
    // A new array each time; the parent's own is left as it is.
    onChange([...areas, name])
    // A suggestion leaves the name in the field alone.
    if (name === typed.trim()) onType('')
  }

  // As long as no area is chosen, the place of the first chip shows what is being typed, or says
  // that there are none.
  return (
    <>
      <Text>{t('yards.areasHintBody')}</Text>
      <View style={styles.chips}>
        {areas.length === 0 && (
          <View style={styles.none}>
            <MapPinIcon size={16} color={darkColors.muted} />
            <Text style={styles.shrinking}>{typed.trim() || t('yards.noAreas')}</Text>
          </View>
        )}
        {areas.map((name) => (
          <View key={name} style={[styles.chip, styles.chosen]}>
            <MapPinIcon size={14} color={darkColors.amberText} />
            <Text isStrong color="amberText" style={styles.shrinking}>
              {name}
            </Text>
            <Pressable
              role="button"
              aria-label={t('yards.deleteAreaA11y', { name })}
              hitSlop={12}
              onPress={() => onChange(areas.filter((area) => area !== name))}
            >
              <XIcon size={14} weight="bold" color={darkColors.amberText} />
            </Pressable>
          </View>
        ))}
      </View>
      {suggestions.length > 0 && (
        <>
          <Text kind="label" isStrong>
            {t('yards.commonAreas')}
          </Text>
          <View style={styles.chips}>
            {suggestions.map((name) => (
              <Pressable
                key={name}
                role="button"
                onPress={() => add(name)}
                hitSlop={{ top: 4, bottom: 4 }}
                style={styles.chip}
              >
                <PlusIcon size={14} color={darkColors.mutedStrong} />
                <Text color="text" style={styles.shrinking}>
                  {name}
                </Text>
              </Pressable>
            ))}
          </View>
        </>
      )}
      <Field
        label={t('yards.customAreas')}
        placeholder={t('yards.enterAreaName')}
        maxLength={100}
        returnKeyType="done"
        submitBehavior="submit"
        value={typed}
        onChangeText={onType}
        onFocus={onTyping}
        onSubmitEditing={() => add(typed)}
        end={
          <IconButton
            icon={PlusIcon}
            variant="plain"
            size={20}
            diameter={44}
            aria-label={t('yards.add')}
            disabled={!typed.trim()}
            onPress={() => add(typed)}
          />
        }
      />
    </>
  )
}

/**
 * A suggestion is at least 36 high and takes touches 4 above and 4 below, 44 in all. The gap of 8
 * between rows is just enough for that: 4 and 4 meet without overlapping.
 */
const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  // As high as the first chip, which takes its place: the suggestions below stay under the finger.
  none: { flexDirection: 'row', alignItems: 'center', gap: 6, maxWidth: '100%', minHeight: 36 },
  shrinking: { flexShrink: 1 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    maxWidth: '100%',
    minHeight: 36,
    paddingVertical: 6,
    paddingHorizontal: 12,
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
})
