/*
 * Draws the footer that opens the chosen zones together or closes what runs. Selectors over the
 * device decide whether the bar is there and which button works. Closing doesn't wait for a batch
 * that is still being opened, whereas opening does.
 */
import { PowerIcon } from 'phosphor-react-native/src/icons/Power'
import { StopIcon } from 'phosphor-react-native/src/icons/Stop'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { Footer, PrimaryButton } from '../../../ui'
import { type TidroDevice, useTidroDevice } from '../device'
import { anyZoneIsOpen, selectableControlSites } from '../rules'
import { canStopWater, isAnyWaterOn } from './present-zone'

/** For several zones at once. */
export function ControlActionBar() {
  const t = useTx()
  const isNeeded = useTidroDevice(needsActionBar)
  // Leaves the selection out: with none chosen the open button stays enabled and is given the
  // reason instead.
  const canOpen = useTidroDevice(canOpenZones)
  const isAnyChosen = useTidroDevice((device) => device.selectedZones.size > 0)
  const canStop = useTidroDevice(canStopWater)
  const onOpen = useTidroDevice((device) => device.onOpen)
  const onClose = useTidroDevice((device) => device.onClose)
  if (!isNeeded) return null

  return (
    <Footer>
      <PrimaryButton
        label={t('tidro.control.openSelected')}
        icon={PowerIcon}
        disabled={!canOpen}
        whyNot={canOpen && !isAnyChosen && t('tidro.control.selectFirst')}
        onPress={onOpen}
        style={styles.button}
      />
      <PrimaryButton
        label={t('tidro.control.closeSelected')}
        icon={StopIcon}
        kind="secondary"
        disabled={!canStop}
        onPress={onClose}
        style={styles.button}
      />
    </Footer>
  )
}

/**
 * Opening needs that no water is on and canStopWater needs that some is, so the two buttons are
 * never enabled together.
 */
const canOpenZones = (device: TidroDevice) =>
  device.connected && device.canEdit && !device.batchBusy && !isAnyWaterOn(device)

/** Also where every zone was switched off and one still runs: its card, with the way to stop it, is gone. */
function needsActionBar({ sites, snapshot, capabilities }: TidroDevice): boolean {
  const selectable = selectableControlSites(sites, snapshot?.settings ?? null)
  // With one channel the zone's own card is enough. Without selectable zones the bar is there just
  // while a zone is open.
  return selectable.length > 0 ? capabilities.channelCount > 1 : anyZoneIsOpen(snapshot)
}

const styles = StyleSheet.create({ button: { flexGrow: 1, paddingHorizontal: 8 } })
