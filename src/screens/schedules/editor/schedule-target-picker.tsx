/*
 * Lets the user pick one schedule target from a list narrowed by category chips and a search. A
 * press on a row stores just that option's key; the option itself is looked up again in the
 * current options at each render. Nothing reaches the caller until the footer button hands over
 * the pending option through onConfirm, while the header's back press calls onCancel and drops the
 * choice.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import { useState } from 'react'
import { FlatList, Keyboard, StyleSheet, View } from 'react-native'
import { type MessageKey, useTx } from '../../../i18n'
import {
  ChipRow,
  darkColors,
  Footer,
  Message,
  Pressable,
  PrimaryButton,
  radii,
  ScreenHeader,
  SearchBox,
  Text,
  withFacts,
} from '../../../ui'
import { UnknownDevices, useAreDevicesUnread } from '../../unknown-devices'
import type { ScheduleTargetOption } from '../model'
import { ScheduleTargetIcon } from './schedule-target-icon'
import { categoryOf, matchesSearch, type TargetCategory, targetCategories } from './target-filter'

export type ScheduleTargetPickerProps = {
  options: readonly ScheduleTargetOption[]
  /**
   * Read once, on mount, to preset the choice. A later change of this prop doesn't move the mark.
   */
  selected?: ScheduleTargetOption | null
  /** There are controllers, which don't know the sun. */
  lacksSun?: boolean
  /**
   * Gets the object found in the current options, which may be a newer one than was passed as
   * selected.
   */
  onConfirm: (option: ScheduleTargetOption) => void
  onCancel: () => void
}

export function ScheduleTargetPicker(props: ScheduleTargetPickerProps) {
  const { options, selected, lacksSun, onConfirm, onCancel } = props
  const t = useTx()
  const areUnread = useAreDevicesUnread()
  // A key rather than the option, so the choice survives when the caller passes rebuilt option
  // objects, and its name and disabled reason stay current.
  const [pendingKey, setPendingKey] = useState(selected?.key ?? null)
  const [search, setSearch] = useState('')
  const [chosenFilter, setFilter] = useState<TargetCategory | 'all'>('all')

  // Categories that at least one option has, taken before the search, so typing doesn't make chips
  // come and go.
  const offered = new Set(options.map(categoryOf))
  // The chosen category may vanish when options change. Then 'all' applies, as a filter without a
  // chip would leave an empty list. The choice itself stays in state and applies again once the
  // category is back.
  const filter = chosenFilter !== 'all' && offered.has(chosenFilter) ? chosenFilter : 'all'
  // The order comes from targetCategories, not from the options: with just scenes and lights on
  // offer there are three chips, 'all' first and the other two as that list orders them.
  const filters = ['all' as const, ...targetCategories.filter((category) => offered.has(category))]
  const shown = options.filter(
    (option) => (filter === 'all' || categoryOf(option) === filter) && matchesSearch(option, search),
  )
  // Searched in options, not in shown, so a choice hidden by a filter or the search still stands
  // and can be confirmed. It is undefined when nothing is chosen or the chosen option is gone, and
  // the button then asks for a target.
  const pending = options.find(({ key }) => key === pendingKey)
  // Shown in one place at a time: below the rows when there are some, otherwise as the body of the
  // empty message. When there are no options and devices are unread, UnknownDevices takes
  // precedence, since the list may be empty for that reason alone.
  const whyNoControllers = lacksSun ? t('schedule.controllersByClock') : undefined

  return (
    <>
      <ScreenHeader align="leading" title={t('schedule.targetPickerTitle')} onBack={onCancel} />
      <FlatList
        role="radiogroup"
        data={shown}
        keyExtractor={({ key }) => key}
        keyboardDismissMode="on-drag"
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        style={styles.list}
        contentContainerStyle={styles.content}
        ListHeaderComponent={
          <View style={styles.head}>
            <ChipRow
              options={filters.map((value) => ({ value, label: t(filterKeys[value]) }))}
              value={filter}
              onChange={setFilter}
            />
            <SearchBox
              placeholder={t('schedule.targetSearch')}
              value={search}
              clearLabel={t('schedule.clearTargetSearch')}
              onChange={setSearch}
            />
          </View>
        }
        ListEmptyComponent={
          options.length === 0 && areUnread ? (
            <UnknownDevices />
          ) : options.length === 0 && lacksSun ? (
            <Message icon={SunHorizonIcon} title={t('schedule.nothingFollowsSun')} body={whyNoControllers} />
          ) : (
            <Message
              icon={MagnifyingGlassIcon}
              title={t('schedule.noMatchingTargets')}
              body={whyNoControllers}
            />
          )
        }
        ListFooterComponent={
          whyNoControllers && shown.length > 0 ? <Text style={styles.note}>{whyNoControllers}</Text> : null
        }
        renderItem={({ item, index }) => (
          <TargetRow
            option={item}
            isChosen={item.key === pendingKey}
            isFirst={index === 0}
            isLast={index === shown.length - 1}
            onPress={() => setPendingKey(item.key)}
          />
        )}
      />
      <Footer style={styles.footer}>
        {pending && (
          <Text numberOfLines={2}>
            {pending.disabledReason ?? t('schedule.pendingTarget', { name: pending.seed.name })}
          </Text>
        )}
        <PrimaryButton
          label={t('common.done')}
          whyNot={pending ? pending.disabledReason : t('schedule.chooseTarget')}
          onPress={() => {
            // The list keeps the keyboard up for taps its children handle, so it can still be open
            // here.
            Keyboard.dismiss()
            if (pending) onConfirm(pending)
          }}
        />
      </Footer>
    </>
  )
}

/**
 * A full Record, so a category added to TargetCategory fails the type check until it has a label.
 */
const filterKeys: Record<TargetCategory | 'all', MessageKey> = {
  all: 'schedule.targetFilterAll',
  light: 'schedule.targetFilterLight',
  controller: 'schedule.targetFilterController',
  irrigation: 'schedule.targetFilterIrrigation',
  group: 'schedule.targetFilterGroup',
  scene: 'schedule.targetFilterScene',
  other: 'schedule.targetFilterOther',
}

type TargetRowProps = {
  option: ScheduleTargetOption
  isChosen: boolean
  isFirst: boolean
  isLast: boolean
  onPress: () => void
}

/**
 * The isChosen prop means that the row's key is pending, hence the new name. Whether the row looks
 * chosen is worked out below.
 */
function TargetRow({ option, isChosen: isPending, isFirst, isLast, onPress }: TargetRowProps) {
  const { seed, disabledReason } = option
  const { name, detail } = seed
  const isDisabled = disabledReason !== undefined
  // An option can become disabled while it is pending. Its row then loses the mark, yet the key
  // stays, so the footer gives the reason and the mark returns if the option is enabled again.
  const isChosen = isPending && !isDisabled

  return (
    <Pressable
      role="radio"
      aria-checked={isChosen}
      aria-label={withFacts([name, detail].filter(Boolean).join('，'), disabledReason)}
      disabled={isDisabled}
      onPress={onPress}
      style={[
        styles.row,
        isFirst && styles.first,
        isLast ? styles.last : styles.divided,
        isChosen && styles.chosen,
      ]}
    >
      <View style={isDisabled && styles.dimmed}>
        <ScheduleTargetIcon option={option} />
      </View>
      <View style={styles.texts}>
        <Text kind="name" color={isDisabled ? 'mutedStrong' : 'text'}>
          {name}
        </Text>
        {detail ? <Text kind="detail">{detail}</Text> : null}
        {isDisabled && <Text kind="detail">{disabledReason}</Text>}
      </View>
      <View style={[styles.mark, isChosen && styles.chosenMark]}>
        {isChosen && <CheckIcon size={14} weight="bold" color={darkColors.ink950} />}
      </View>
    </Pressable>
  )
}

/**
 * The rows together look like one card: the first rounds the top, the last the bottom, and the
 * others draw a divider. A lone row is both first and last, so it gets four round corners and no
 * line. In a row's style array, chosen must follow row to replace its background.
 */
const styles = StyleSheet.create({
  list: { flex: 1 },
  content: { paddingHorizontal: 18, paddingBottom: 24 },
  head: { gap: 12, paddingVertical: 8, marginBottom: 4 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    paddingVertical: 10,
    paddingHorizontal: 14,
    backgroundColor: darkColors.cardPrimary,
    outlineOffset: -3,
  },
  first: { borderTopLeftRadius: radii.lg, borderTopRightRadius: radii.lg },
  last: { borderBottomLeftRadius: radii.lg, borderBottomRightRadius: radii.lg },
  divided: { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: darkColors.lineStrong },
  chosen: { backgroundColor: '#2A2C2C' },
  dimmed: { opacity: 0.42 },
  texts: { flex: 1, gap: 2 },
  note: { marginTop: 12 },
  mark: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: 11,
    borderColor: darkColors.muted,
  },
  chosenMark: { borderColor: darkColors.amberBright, backgroundColor: darkColors.amberBright },
  footer: { flexDirection: 'column', flexWrap: 'nowrap' },
})
