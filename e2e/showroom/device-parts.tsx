/*
 * Renders the device parts one below the other, with local state standing where a device's state
 * would be. The wheel's color also fills two cells of the canvas, so a change in one control shows
 * in another. The buttons that would reach a device all share one handler, which empties the
 * segment selection.
 */
import { useState } from 'react'
import { useTx } from '../../src/i18n'
import { DevicePowerButton, GlassCard, StripDeviceIcon } from '../../src/ui'
import {
  CapabilityTabs,
  ColorWheel,
  DeviceHero,
  DeviceStatusBanner,
  EmptyDeviceState,
  OperationProgress,
  SegmentCanvas,
  SystemWheelPicker,
} from '../../src/ui/device-parts'

const red = { red: 255, green: 0, blue: 0 }

export function DeviceParts() {
  const t = useTx()
  const [color, setColor] = useState(red)
  const [selected, setSelected] = useState([2])
  const tabs = [t('tabs.home'), t('tabs.scenes'), t('tabs.automation'), t('tabs.me')]
  // Empty means that no tab was picked yet, and the tabs then show the first label through `tab ||
  // t('tabs.home')`. A picked tab is held as its translated label, the same text that stands in
  // `tabs`.
  const [tab, setTab] = useState('')
  const [minutes, setMinutes] = useState(10)
  // Gives the power, reconnect and add buttons an effect that can be seen: the segment chosen at
  // the start loses its mark on the canvas.
  const press = () => setSelected([])

  return (
    <>
      <DeviceHero
        icon={StripDeviceIcon}
        title={t('home.strip')}
        subtitle={t('connection.bleConnected')}
        trailing={<DevicePowerButton state="on" label={t('power.turnOff')} onPress={press} />}
      />
      <DeviceStatusBanner state="disconnected" onReconnect={press} />
      <DeviceStatusBanner state="connecting" onReconnect={press} />
      <DeviceStatusBanner state="ready" error={t('feedback.deviceTimeout')} onReconnect={press} />
      <OperationProgress />
      <CapabilityTabs options={tabs} value={tab || t('tabs.home')} onChange={setTab} />
      <ColorWheel color={color} onChange={setColor} />
      <SegmentCanvas
        colors={[red, color, null, null, color, red, null, null]}
        selected={selected}
        onToggle={(segment) =>
          setSelected(
            selected.includes(segment) ? selected.filter((each) => each !== segment) : [...selected, segment],
          )
        }
      />
      <GlassCard flat>
        <SystemWheelPicker
          title={t('common.enabled')}
          value={minutes}
          options={[5, 10, 20].map((value) => ({ value, label: t('schedule.minutes', { count: value }) }))}
          onChange={setMinutes}
        />
      </GlassCard>
      <EmptyDeviceState
        title={t('home.emptyTitle')}
        body={t('home.emptyBody')}
        actionLabel={t('home.addDevice')}
        onAction={press}
      />
    </>
  )
}
