/*
 * Edits one linkage, new or stored: what sets it off, on which days and hours it holds, and what
 * it then does. The screen keeps a draft and shows it as rows; pressing a row opens the shared
 * sheet at the matching step, and what the sheet reports is merged into the draft. On each render
 * the draft is turned into a linkage or null, and that result decides whether the summary shows
 * and whether saving is possible. Saving stores it, shows a toast and goes back.
 */
import { BellRingingIcon } from 'phosphor-react-native/src/icons/BellRinging'
import { CalendarBlankIcon } from 'phosphor-react-native/src/icons/CalendarBlank'
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { tx, useTx } from '../../../i18n'
import { useGarden } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import {
  CardSection,
  darkColors,
  Field,
  Footer,
  type Icon,
  Notice,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
  Text,
} from '../../../ui'
import { isSame } from '../../merge-edits'
import type { ScreenProps } from '../../navigation'
import { inAnyRole, perGarden } from '../../per-garden'
import { useUnsavedWork } from '../../unsaved-work'
import { formatRepeatRule } from '../model'
import { type EndName, hasNoDay, type LinkageDraft, linkageFromDraft, openLinkage } from './linkage-draft'
import { type LinkageDeviceOption, linkageDeviceOptions } from './linkage-options'
import { LinkageSheet, type LinkageStep } from './linkage-sheet'
import { deviceFunctionText, timeRangeText } from './linkage-texts'

/** "When this device changes, do that": one such rule. */
export const LinkageEditorScreen = perGarden(LinkageEditor, inAnyRole)

function LinkageEditor({ navigation, route }: ScreenProps<'LinkageEditor'>) {
  const t = useTx()
  const yard = useGarden(({ activeYard }) => activeYard)
  const saveLinkage = useGarden((garden) => garden.saveLinkage)
  const notify = useToast((toasts) => toasts.notify)
  // Undefined without an id in the route, and also when the active yard has no linkage with that
  // id; both are treated as a new linkage.
  const linkage = yard.linkages.find(({ id }) => id === route.params?.linkageId)
  const options = linkageDeviceOptions(yard)
  // Made once, on the first render, and kept as the baseline for unsaved work. Recomputing it
  // would move the baseline whenever the yard changes, and a new linkage would be compared with
  // other defaults.
  const [opened] = useState(() => openLinkage(linkage, options))
  const [draft, setDraft] = useState(opened)
  const leaveSettled = useUnsavedWork(!isSame(draft, opened))
  // The step is kept when the sheet closes, because LinkageSheet needs one to render even while it
  // is not open.
  const [sheet, setSheet] = useState<{ isOpen: boolean; step: LinkageStep }>({
    isOpen: false,
    step: 'trigger-device',
  })
  // Merges into the latest draft rather than the one of this render, so two changes in a row don't
  // undo each other.
  const change = (changes: Partial<LinkageDraft>) => setDraft((before) => ({ ...before, ...changes }))
  // The stored linkage is passed along so that an edited one keeps its id and its enabled flag.
  const edited = linkageFromDraft(draft, options, linkage)
  const isNew = linkage === undefined

  function open(step: LinkageStep) {
    // The name field may still have the keyboard up, which would take room from the sheet.
    Keyboard.dismiss()
    setSheet({ isOpen: true, step })
  }
  function save() {
    if (!edited) return
    saveLinkage(edited)
    notify(t('automation.saved'), { variant: 'info', durationMs: 4_000 })
    // The draft still differs from the baseline after saving, so the hook goes on seeing unsaved
    // work. Going back therefore runs through leaveSettled instead of calling goBack directly.
    leaveSettled(navigation.goBack)
  }

  const trigger = describeEnd('trigger', draft, options)
  const action = describeEnd('action', draft, options)

  return (
    <View style={styles.screen}>
      <ScreenHeader
        align="leading"
        title={t(isNew ? 'automation.newStateChange' : 'automation.editStateChange')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        <View style={styles.group}>
          <Text>{t('automation.stateChangeSubtitle')}</Text>
          <Notice
            tone="info"
            title={t(options.length === 0 ? 'automation.noDevicesYet' : 'schedule.notRunYet')}
          />
          <CardSection isPadded>
            <Field
              label={t('automation.ruleName')}
              value={draft.name}
              onChangeText={(name) => change({ name })}
              returnKeyType="done"
            />
          </CardSection>
        </View>
        <View style={styles.group}>
          <FlowCard
            marker={t('automation.whenMarker')}
            icon={BellRingingIcon}
            {...trigger}
            onPress={() => open('trigger-device')}
          />
          <CardSection>
            <Row
              icon={CalendarBlankIcon}
              title={t('automation.effectiveDate')}
              subtitle={
                hasNoDay(draft.repeatRule) ? t('schedule.chooseWeekdays') : formatRepeatRule(draft.repeatRule)
              }
              onPress={() => open('repeat')}
            />
            <Row
              icon={ClockIcon}
              title={t('automation.activeTime')}
              subtitle={timeRangeText(draft.activeTimeRange)}
              onPress={() => open('active-time')}
            />
          </CardSection>
        </View>
        <FlowCard
          marker={t('automation.thenMarker')}
          icon={LightningIcon}
          {...action}
          onPress={() => open('action-device')}
        />
        <View>
          {edited && (
            <Text>{t('automation.stateSummary', { trigger: trigger.title, action: action.title })}</Text>
          )}
          <Text>{t('automation.timezoneHint', { timezone: yard.timezone })}</Text>
        </View>
      </Screen>
      <Footer>
        <PrimaryButton
          label={t('automation.saveStateChange')}
          whyNot={edited ? null : missingPart(draft, options)}
          onPress={save}
          style={styles.button}
        />
      </Footer>
      <LinkageSheet
        {...sheet}
        onStep={(step) => setSheet({ isOpen: true, step })}
        onClose={() => setSheet((before) => ({ ...before, isOpen: false }))}
        draft={draft}
        onChange={change}
        options={options}
        onSetUpChannels={() => navigation.navigate('Controller')}
      />
    </View>
  )
}

type FlowCardProps = { marker: string; icon: Icon; title: string; subtitle: string; onPress: () => void }

/**
 * The marker becomes the card's heading; everything else goes to the row unchanged.
 */
const FlowCard = ({ marker, ...row }: FlowCardProps) => (
  <CardSection title={marker}>
    <Row {...row} />
  </CardSection>
)

/**
 * Looks the device up in the present options, so an id that is no longer offered reads the same as
 * no choice at all. Without a function the title is just the device's name.
 */
function describeEnd(end: EndName, draft: LinkageDraft, options: readonly LinkageDeviceOption[]) {
  const { pick, pickFirst, detail } = endTexts[end]
  const device = options.find(({ id }) => id === draft[end].deviceId)
  return device
    ? {
        title: deviceFunctionText(device.name, draft[end].function),
        subtitle: tx(detail, { detail: device.detail }),
      }
    : { title: tx(pick), subtitle: tx(pickFirst) }
}

/** The first of what has to be chosen before the linkage can be saved. */
function missingPart({ name, trigger, repeatRule }: LinkageDraft, options: readonly LinkageDeviceOption[]) {
  // Comes first because without devices neither end can be chosen, whatever else is filled in.
  if (options.length === 0) return tx('automation.noDevicesYet')
  if (!name.trim()) return tx('common.stillMissing', { what: tx('automation.ruleName') })
  if (hasNoDay(repeatRule)) return tx('schedule.chooseWeekdays')
  // Called only when linkageFromDraft gave null. With the name, the days and the trigger in order,
  // the action is what is left, so it needs no check of its own.
  const hasTrigger = trigger.function && options.some(({ id }) => id === trigger.deviceId)
  return tx(hasTrigger ? 'automation.pickActionDevice' : 'automation.pickTriggerDevice')
}

/**
 * The literal types kept by "as const" let these keys be passed to tx, which a plain string type
 * would not.
 */
const endTexts = {
  trigger: {
    pick: 'automation.pickTriggerDevice',
    pickFirst: 'automation.pickTriggerFirst',
    detail: 'automation.deviceEvent',
  },
  action: {
    pick: 'automation.pickActionDevice',
    pickFirst: 'automation.pickActionFirst',
    detail: 'automation.actionEvent',
  },
} as const

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: darkColors.ink950 },
  content: { gap: 24, paddingTop: 8 },
  group: { gap: 12 },
  button: { flexGrow: 1 },
})
