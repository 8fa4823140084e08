/*
 * Lines up the parts that tell of a state: notices, execution status, placeholders, empty and
 * failed messages, connection badges and the card for a missing permission. Their props are fixed,
 * so the room looks the same on each visit. The one thing that changes is a count of presses at
 * the bottom, which the parts with an action share.
 */
import { ArrowClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowClockwise'
import { InfoIcon } from 'phosphor-react-native/src/icons/Info'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useState } from 'react'
import { View } from 'react-native'
import { useTx } from '../../src/i18n'
import {
  DeviceConnectionBadge,
  ExecutionStatusTrigger,
  LargeSectionHeader,
  Message,
  Notice,
  PermissionRecoveryCard,
  Placeholder,
  PrimaryButton,
  Section,
  Text,
  TextLink,
} from '../../src/ui'

export function States() {
  const t = useTx()
  const [presses, setPresses] = useState(0)
  // Takes the count from the render it belongs to, so each render makes a new one: after the first
  // press the next goes from 1 to 2. The number below shows that a part has passed its press on.
  const press = () => setPresses(presses + 1)

  // Several parts appear twice to set their variants side by side: the status trigger with and
  // without need of attention, the message as an empty state and as a failure. The badge comes
  // with an error and three routes, ready, reconnecting, and last with no state at all, which has
  // to render too.
  return (
    <>
      <LargeSectionHeader label={t('home.devicesSection')} action={t('common.viewAll')} onAction={press} />
      <Notice title={t('home.guestViewOnly')} body={t('light.guestLockedBody')} />
      <Notice tone="info" icon={InfoIcon} title={t('home.sensitiveHint')}>
        <TextLink label={t('common.viewAll')} hasCaret onPress={press} />
      </Notice>
      <ExecutionStatusTrigger
        needsAttention
        summary={t('automationUpdates.needsAttention', { count: 1 })}
        onPress={press}
      />
      <ExecutionStatusTrigger needsAttention={false} summary={t('connection.confirming')} onPress={press} />
      <Placeholder count={2} />
      <Message icon={LightbulbIcon} title={t('home.emptyTitle')} body={t('home.emptyBody')}>
        <PrimaryButton label={t('home.addDevice')} icon={PlusIcon} onPress={press} />
      </Message>
      <Message
        icon={WarningCircleIcon}
        isFailure
        title={t('home.loadFailed')}
        body={t('home.loadFailedBody')}
      >
        <PrimaryButton
          label={t('common.reload')}
          icon={ArrowClockwiseIcon}
          kind="secondary"
          onPress={press}
        />
      </Message>
      <Section title="Connection">
        <DeviceConnectionBadge state="error" connectedRoutes={['ble', 'lan', 'wifi']} />
        <DeviceConnectionBadge state="ready" borderless />
        <DeviceConnectionBadge state="reconnecting" />
        <DeviceConnectionBadge borderless />
      </Section>
      <PermissionRecoveryCard
        message={t('feedback.bluetoothPermission')}
        actionLabel={t('management.openSystemSettings')}
        onAction={press}
      />
      <View>
        <Text kind="detail">{presses}</Text>
      </View>
    </>
  )
}
