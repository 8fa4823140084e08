// The cards of the home tab. They are given what they show and tell what was pressed.

import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { LockKeyIcon } from 'phosphor-react-native/src/icons/LockKey'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { ShieldCheckIcon } from 'phosphor-react-native/src/icons/ShieldCheck'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import { StyleSheet, View } from 'react-native'
import type { BleSessionState } from '../../../ble'
import type { AggregatePower, MultiChannelController } from '../../../cloud-control'
import type { LocalDevice } from '../../../domain'
import { formatDayAndTime, useTx } from '../../../i18n'
import { nextLightGroupPower } from '../../../light-protocol'
import { noArea, type YardChannel } from '../../../state/garden'
import {
  type ConnectionRoute,
  DeviceCard,
  DeviceConnectionBadge,
  DevicePowerButton,
  SmallButton,
  StatusDot,
  Text,
} from '../../../ui'
import { homeScale } from '../home-scale'
import { channelPictures, controllerPicture, irrigationPicture, stripPicture } from './device-pictures'

type LocalDeviceCardProps = {
  device: Pick<LocalDevice, 'kind' | 'displayName'>
  /** A light strip's. */
  isOn: boolean
  /**
   * Null when there is no session to tell of, as for an irrigation controller without a snapshot.
   */
  sessionState: BleSessionState | null
  isOnlineInCloud: boolean
  /** When a strip out of reach was as it's shown. */
  oldAt?: number | null
  area: string
  /**
   * Matters only for a strip's power button. The irrigation card leaves it out, since its button
   * merely opens the device.
   */
  canControl?: boolean
  /**
   * A strip hands it to its power button; an irrigation controller shows it as 'common.connecting'
   * on its small button.
   */
  pending: boolean
  onOpen: () => void
  onToggle: (on: boolean) => void
}

/** A light strip or an irrigation controller. */
export function LocalDeviceCard(props: LocalDeviceCardProps) {
  const { device, isOn, sessionState, isOnlineInCloud, area, onOpen, onToggle } = props
  const { oldAt = null, canControl = true, pending } = props
  const t = useTx()
  const name = device.displayName
  // All that isn't a 'light-strip' is drawn as an irrigation controller, so a further kind would
  // need its own branch here.
  const isStrip = device.kind === 'light-strip'
  const kind = t(isStrip ? 'home.strip' : 'home.irrigation')
  // A Bluetooth session counts as a route only once it is 'ready'; its other states reach the
  // badge through sessionState. Ready and online in the cloud gives ['ble', 'wifi'], neither gives
  // an empty list.
  const routes: ConnectionRoute[] = [
    ...(sessionState === 'ready' ? (['ble'] as const) : []),
    ...(isOnlineInCloud ? (['wifi'] as const) : []),
  ]

  // An irrigation controller has no on or off here, so its picture is lit regardless of isOn. With
  // an oldAt the detail line tells the time of that state in place of the kind, for example "Lawn
  // · " and then the time.
  return (
    <DeviceCard
      name={name}
      badge={kind}
      picture={isStrip ? stripPicture : irrigationPicture}
      isLit={!isStrip || isOn}
      status={<DeviceConnectionBadge borderless state={sessionState} connectedRoutes={routes} />}
      detail={`${area} · ${oldAt === null ? kind : t('connection.asOf', { time: formatDayAndTime(oldAt) })}`}
      detailIcon={isStrip ? SparkleIcon : PlantIcon}
      onPress={onOpen}
      control={
        isStrip ? (
          <DevicePowerButton
            state={isOn ? 'on' : 'off'}
            label={t(isOn ? 'power.turnOffNamed' : 'power.turnOnNamed', { name })}
            pending={pending}
            isReversible
            isRefusing={!canControl}
            scale={homeScale}
            onPress={() => onToggle(!isOn)}
          />
        ) : (
          <SmallButton
            label={t(pending ? 'common.connecting' : 'common.control')}
            aria-label={t('automationUpdates.actionNamed', { name, action: t('common.control') })}
            onPress={onOpen}
          />
        )
      }
    />
  )
}

type ControllerHomeCardProps = {
  controller: Pick<MultiChannelController, 'name' | 'online' | 'outputs'>
  /** When a controller out of reach was as it's shown. */
  oldAt?: number | null
  /**
   * Sums up all outputs. 'mixed' lights the picture just as 'on' does.
   */
  power: AggregatePower
  pending: boolean
  canControl: boolean
  area: string
  onOpen: () => void
  onToggle: (on: boolean) => void
}

export function ControllerHomeCard(props: ControllerHomeCardProps) {
  const { controller, oldAt = null, power, pending, canControl, area, onOpen, onToggle } = props
  const t = useTx()
  const { name, online, outputs } = controller
  // What a press would ask for: true for on, false for off, null when the present power doesn't
  // allow a choice. Because false is a real answer, the code below compares with null before it
  // acts and doesn't test for truth alone.
  const next = nextLightGroupPower(power)
  // An output whose on is null hasn't been reported and isn't counted as open. With true, null and
  // false, open is 1 of 3.
  const open = outputs.filter(({ on }) => on).length
  // One known output is enough. An empty list counts as not reported, so the card doesn't claim 0
  // of 0.
  const isReported = outputs.some(({ on }) => on !== null)

  // The order matters: the time of an old state goes before the count, as the count alone would
  // look current. Without any report there is nothing to count, and the plain kind stands there.
  function state() {
    if (oldAt !== null) return t('connection.asOf', { time: formatDayAndTime(oldAt) })
    if (!isReported) return t('home.lightControl')
    return t('controllerCloud.outputSummary', { open, total: outputs.length })
  }

  // A null next disables the button and its label asks for a refresh. The check in onPress repeats
  // this because onToggle takes only a boolean.
  return (
    <DeviceCard
      name={name}
      badge={t('home.lightControl')}
      picture={controllerPicture}
      isLit={power === 'on' || power === 'mixed'}
      status={
        <DeviceConnectionBadge borderless connectedRoutes={online === 'online' ? onlyCloud : noRoutes} />
      }
      detail={`${area} · ${state()}`}
      detailIcon={LightbulbIcon}
      onPress={onOpen}
      control={
        <DevicePowerButton
          state={power}
          label={
            next === null
              ? t('controllerCloud.refreshBeforeControl')
              : t(next ? 'power.turnOnNamed' : 'power.turnOffNamed', { name })
          }
          pending={pending}
          isReversible
          disabled={!canControl || next === null}
          scale={homeScale}
          onPress={() => next !== null && onToggle(next)}
        />
      }
    />
  )
}

/**
 * Declared once outside the component, so the badge gets the same array on each render.
 */
const onlyCloud = ['wifi'] as const
const noRoutes = [] as const

type ChannelCardProps = {
  channel: YardChannel
  canControl?: boolean
  /**
   * Carries no wanted state, unlike onToggle of the other cards: whoever handles it decides by the
   * channel what a press means.
   */
  onAction: () => void
  onOpen: () => void
}

export function ChannelCard({ channel, canControl = true, onAction, onOpen }: ChannelCardProps) {
  const t = useTx()
  const { name, type, area, mode, on, sensitive } = channel
  // These are the stored values of the channel's type and mode, not texts for display. They must
  // match to the character, so they can't be translated here.
  const isGate = type === '庭院门' || type === '车库门'
  const offText = type === '灌溉' ? 'common.idle' : 'home.channelOff'
  // Shown only while the channel is off. A sensitive one announces that it will ask first.
  const waiting = sensitive ? 'home.confirmThenRun' : 'home.waitStart'

  // A channel in pulse mode gets a button that executes, as it has no lasting state to flip; the
  // other modes get a power button. For a gate that button reads 'common.open', and
  // 'common.opened' while on is true. Both only pass on that they are refusing: the check itself
  // is done by the handler behind onAction, such as press in DraftChannelCard.
  return (
    <DeviceCard
      name={name}
      badge={t('home.dryContact')}
      picture={channelPictures[type]}
      isLit={on}
      status={
        <View style={styles.status}>
          <StatusDot active={on} size={6} />
          <Text kind="badge" color={on ? 'amberText' : 'mutedStrong'}>
            {t(on ? 'home.channelOn' : offText)}
          </Text>
        </View>
      }
      detail={t(on ? 'home.runningMeta' : waiting, { area: area === noArea ? t('areas.unassigned') : area })}
      detailIcon={on ? ClockIcon : ShieldCheckIcon}
      onPress={onOpen}
      control={
        mode === '点动/脉冲' ? (
          <SmallButton
            label={t(isGate ? (on ? 'common.opened' : 'common.open') : 'common.execute')}
            icon={LockKeyIcon}
            isOn={on}
            isRefusing={!canControl}
            aria-label={t('home.executeShortcut', { name })}
            onPress={onAction}
          />
        ) : (
          <DevicePowerButton
            state={on ? 'on' : 'off'}
            label={t(on ? 'power.turnOffNamed' : 'power.turnOnNamed', { name })}
            isRefusing={!canControl}
            scale={homeScale}
            onPress={onAction}
          />
        )
      }
    />
  )
}

const styles = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 25 },
})
