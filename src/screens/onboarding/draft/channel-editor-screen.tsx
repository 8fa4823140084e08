/*
 * Edits one channel of the active yard in a form. The channel is looked up in the garden store by
 * the route's id on the first render and then lives in local state; the field groups get that copy
 * and hand back partial changes, which are merged into it. Saving and cancelling the channel share
 * one path that writes the whole channel to the store, shows a toast and leaves the screen.
 * Without the right to control, a notice appears and the buttons that write are absent.
 */
import { HouseIcon } from 'phosphor-react-native/src/icons/House'
import { LightningIcon } from 'phosphor-react-native/src/icons/Lightning'
import { LockIcon } from 'phosphor-react-native/src/icons/Lock'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { noArea, useGarden, useGardenStore, useMayControl, type YardChannel } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import {
  CardSection,
  Field,
  Footer,
  PrimaryButton,
  Screen,
  ScreenHeader,
  SwitchRow,
  ViewOnlyNotice,
} from '../../../ui'
import {
  areaWord,
  channelModeWords,
  channelPolarityWords,
  channelTypeWords,
  optionsOf,
} from '../../channel-words'
import { isSame } from '../../merge-edits'
import type { ScreenProps } from '../../navigation'
import { inAnyRole, perGarden } from '../../per-garden'
import { useUnsavedWork } from '../../unsaved-work'
import { Choices } from '../choices'

/**
 * The wrapping runs while the module loads, before the declaration below is reached. That works
 * because function declarations are hoisted; a `const` component would have to stand above this
 * line.
 */
export const ChannelEditorScreen = perGarden(ChannelEditor, inAnyRole)

/** Edits a copy, which only saving brings into the draft. */
function ChannelEditor({ navigation, route }: ScreenProps<'ChannelEditor'>) {
  const t = useTx()
  // The store itself, so that a handler reads the state of the moment it runs, not that of the
  // last render.
  const garden = useGardenStore()
  const mayControl = useMayControl()
  const notify = useToast((toasts) => toasts.notify)
  // The initializer runs on the first render only, so this stays the baseline that edits are
  // compared with, even when the store changes meanwhile.
  const [stored] = useState(() =>
    garden.getState().activeYard.channels.find(({ id }) => id === route.params.channelId),
  )
  // Starts as the very object in `stored`. Changes must build a new object, as `change` does, or
  // the baseline would move along and no edit would be noticed.
  const [channel, setChannel] = useState(stored)
  // Edits count as unsaved only for somebody who may control, as nobody else gets a button to save
  // them.
  const leaveSettled = useUnsavedWork(mayControl && !isSame(channel, stored))
  // An id that matches no channel leaves just a header with the way back. This return has to
  // follow all hooks, since React needs the same hooks in each render.
  if (!channel) return <ScreenHeader title={t('management.channelSettings')} onBack={navigation.goBack} />

  const { id, configured, name } = channel
  // Fields that belong together must come in one call: each call merges into the channel of the
  // current render, so a second one before the next render would drop the first.
  const change = (fields: Partial<YardChannel>) => setChannel({ ...channel, ...fields })

  // The right to control is read again here, because it may have gone since the button was drawn.
  // `fields` is spread last and wins over the copy; other edits made in the form are stored with
  // it.
  function store(fields: Partial<YardChannel>, text: string) {
    if (!channel || !garden.getState().canControl) return
    garden.getState().updateChannel({ ...channel, ...fields })
    notify(text)
    // An edited copy still differs from `stored` after saving, so going back is handed to the
    // function from `useUnsavedWork` instead of being called directly.
    leaveSettled(navigation.goBack)
  }
  const save = () => store({ configured: true }, t('management.channelSaved', { id }))
  // Only the two flags are switched off. Name, type, area and output settings stay in the channel
  // and are there again when it is next configured.
  const remove = () => store({ configured: false, visible: false }, t('management.channelCancelled', { id }))

  return (
    <>
      <ScreenHeader
        title={t('management.channelTitle', { id })}
        subtitle={configured ? name : t('management.unconfigured')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {!mayControl && <ViewOnlyNotice title={t('management.guestChannelView')} />}
        <BasicFields channel={channel} onChange={change} />
        <OutputFields channel={channel} onChange={change} />
        <CardSection title={t('management.permissions')}>
          <SwitchRow
            icon={HouseIcon}
            title={t('management.showOnHome')}
            subtitle={t('management.asLogical')}
            value={channel.visible}
            onChange={(visible) => change({ visible })}
          />
          <SwitchRow
            icon={LockIcon}
            title={t('management.sensitive')}
            subtitle={t('management.sensitiveHint')}
            value={channel.sensitive}
            onChange={(sensitive) => change({ sensitive })}
          />
          <SwitchRow
            icon={LightningIcon}
            title={t('management.allowScenes')}
            subtitle={t('management.allowScenesHint')}
            value={channel.automationAllowed}
            onChange={(automationAllowed) => change({ automationAllowed })}
          />
        </CardSection>
        {mayControl && configured && (
          <PrimaryButton kind="secondary" label={t('management.cancelChannel')} onPress={remove} />
        )}
      </Screen>
      {mayControl && (
        <Footer>
          <PrimaryButton label={t('management.saveChannel')} onPress={save} style={styles.save} />
        </Footer>
      )}
    </>
  )
}

/**
 * `onChange` takes only the fields that changed; the owner of the copy merges them.
 */
type FieldsProps = { channel: YardChannel; onChange: (fields: Partial<YardChannel>) => void }

function BasicFields({ channel, onChange }: FieldsProps) {
  const t = useTx()
  // The choices come from the store, while the chosen area comes from the edited copy. `noArea` is
  // put last, so two areas give three options.
  const areas = useGarden(({ activeYard }) => activeYard.areas)
  return (
    <CardSection title={t('management.basic')} isPadded>
      <Field
        label={t('management.channelName')}
        value={channel.name}
        onChangeText={(name) => onChange({ name })}
      />
      <Choices
        label={t('management.deviceType')}
        options={optionsOf(channelTypeWords, t)}
        value={channel.type}
        onChange={(type) => onChange({ type })}
      />
      <Choices
        label={t('management.areaField')}
        options={[...areas, noArea].map((area) => ({ value: area, label: areaWord(area, t) }))}
        value={channel.area}
        onChange={(area) => onChange({ area })}
      />
    </CardSection>
  )
}

/**
 * The pulse length is offered only in the pulse mode, compared by its stored value and not by its
 * translated label. Switching the mode away leaves `pulseSeconds` in the copy, so switching back
 * shows the earlier choice.
 */
function OutputFields({ channel, onChange }: FieldsProps) {
  const t = useTx()
  // Zero minutes stands for no limit: 0 gives the word for unlimited, 15 the text with a count of
  // 15.
  const minutesLabel = (count: number) =>
    count === 0 ? t('management.unlimited') : t('management.minutesValue', { count })
  return (
    <CardSection title={t('management.output')} isPadded>
      <Choices
        label={t('management.workMode')}
        options={optionsOf(channelModeWords, t)}
        value={channel.mode}
        onChange={(mode) => onChange({ mode })}
      />
      {channel.mode === '点动/脉冲' && (
        <Choices
          label={t('management.pulseDuration')}
          options={[0.5, 1, 2, 5].map((seconds) => ({
            value: seconds,
            label: t('management.secondsValue', { count: seconds }),
          }))}
          value={channel.pulseSeconds}
          onChange={(pulseSeconds) => onChange({ pulseSeconds })}
        />
      )}
      <Choices
        label={t('management.polarity')}
        options={optionsOf(channelPolarityWords, t)}
        value={channel.polarity}
        onChange={(polarity) => onChange({ polarity })}
      />
      <Choices
        label={t('management.timeout')}
        options={[0, 15, 30, 60].map((minutes) => ({ value: minutes, label: minutesLabel(minutes) }))}
        value={channel.timeoutMinutes}
        onChange={(timeoutMinutes) => onChange({ timeoutMinutes })}
      />
    </CardSection>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 14 }, save: { flex: 1 } })
