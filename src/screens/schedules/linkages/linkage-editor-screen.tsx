import { BellRingingIcon } from 'phosphor-react-native/src/icons/BellRinging'
import { CalendarBlankIcon } from 'phosphor-react-native/src/icons/CalendarBlank'
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useGarden } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import {
  CardSection,
  darkColors,
  Field,
  Footer,
  type Icon,
  PrimaryButton,
  Row,
  Screen,
  ScreenHeader,
} from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { Hint } from '../form/labels'
import { formatRepeatRule } from '../model'
import { type EndName, type LinkageDraft, linkageFromDraft, openLinkage } from './linkage-draft'
import { linkageDeviceOptions } from './linkage-options'
import { LinkageSheet, type LinkageStep } from './linkage-sheet'
import { deviceFunctionText, timeRangeText } from './linkage-texts'

/** "When this device changes, do that": one such rule. */
export function LinkageEditorScreen({ navigation, route }: ScreenProps<'LinkageEditor'>) {
  const t = useTx()
  const yard = useGarden(({ activeYard }) => activeYard)
  const saveLinkage = useGarden((garden) => garden.saveLinkage)
  const notify = useToast((toasts) => toasts.notify)
  const linkage = yard.linkages.find(({ id }) => id === route.params?.linkageId)
  const options = linkageDeviceOptions(yard)
  const [draft, setDraft] = useState(() => openLinkage(linkage, options))
  const [sheet, setSheet] = useState<{ isOpen: boolean; step: LinkageStep }>({
    isOpen: false,
    step: 'trigger-device',
  })
  const change = (changes: Partial<LinkageDraft>) => setDraft((before) => ({ ...before, ...changes }))
  const edited = linkageFromDraft(draft, options, linkage)
  const isNew = linkage === undefined

  function open(step: LinkageStep) {
    Keyboard.dismiss()
    setSheet({ isOpen: true, step })
  }
  function save() {
    if (!edited) return
    saveLinkage(edited)
    notify(t('automation.saved'))
    navigation.goBack()
  }

  const titles = { trigger: titleOf('trigger'), action: titleOf('action') }
  function titleOf(end: EndName): string {
    const device = deviceOf(end)
    return device ? deviceFunctionText(device.name, draft[end].function) : t(endTexts[end].pick)
  }
  function subtitleOf(end: EndName): string {
    const device = deviceOf(end)
    return device ? t(endTexts[end].detail, { detail: device.detail }) : t(endTexts[end].pickFirst)
  }
  const deviceOf = (end: EndName) => options.find(({ id }) => id === draft[end].deviceId)

  return (
    <View style={styles.screen}>
      <ScreenHeader
        align="leading"
        title={t(isNew ? 'automation.newStateChange' : 'automation.editStateChange')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        <Hint>{t('automation.stateChangeSubtitle')}</Hint>
        <CardSection isPadded>
          <Field
            label={t('automation.ruleName')}
            value={draft.name}
            onChangeText={(name) => change({ name })}
            returnKeyType="done"
          />
        </CardSection>
        <FlowCard
          marker={t('automation.whenMarker')}
          icon={BellRingingIcon}
          title={titles.trigger}
          subtitle={subtitleOf('trigger')}
          onPress={() => open('trigger-device')}
        />
        <CardSection>
          <Row
            icon={CalendarBlankIcon}
            title={t('automation.effectiveDate')}
            subtitle={formatRepeatRule(draft.repeatRule)}
            onPress={() => open('repeat')}
          />
          <Row
            icon={ClockIcon}
            title={t('automation.activeTime')}
            subtitle={timeRangeText(draft.activeTimeRange)}
            onPress={() => open('active-time')}
          />
        </CardSection>
        <FlowCard
          marker={t('automation.thenMarker')}
          icon={LightningIcon}
          title={titles.action}
          subtitle={subtitleOf('action')}
          onPress={() => open('action-device')}
        />
        <View>
          {edited && <Hint>{t('automation.stateSummary', titles)}</Hint>}
          <Hint>{t('automation.timezoneHint', { timezone: yard.timezone })}</Hint>
        </View>
      </Screen>
      <Footer>
        <PrimaryButton
          label={t('automation.saveStateChange')}
          disabled={!edited}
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
      />
    </View>
  )
}

type FlowCardProps = { marker: string; icon: Icon; title: string; subtitle: string; onPress: () => void }

const FlowCard = ({ marker, ...row }: FlowCardProps) => (
  <CardSection title={marker}>
    <Row {...row} />
  </CardSection>
)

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
  content: { gap: 14, paddingTop: 8 },
  button: { flexGrow: 1 },
})
