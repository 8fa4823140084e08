/*
 * Shows the calibration page for the light named in the route. The light comes from the device
 * store and gives the subtitle, while its link is followed separately and goes to the calibrator.
 * If no light strip has this id, a note takes the calibrator's place.
 */
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { Screen, ScreenHeader } from '../../../ui'
import type { ScreenProps } from '../../navigation'
import { MissingStrip } from '../missing-strip'
import { LengthCalibrator } from './length-calibrator'
import { useStripLink } from './strip-link'

/** How long the strip is, after it was cut or extended. */
export function LocalLightLengthCalibrationScreen({
  navigation,
  route,
}: ScreenProps<'LightLengthCalibration'>) {
  const { lightId } = route.params
  const t = useTx()
  const light = useDevices((hub) =>
    hub.devices.find(({ id, kind }) => id === lightId && kind === 'light-strip'),
  )
  // Its identity is the calibrator's key: when it changes, React mounts a new calibrator, and
  // local state such as typed text is not carried over.
  const link = useStripLink(lightId)

  return (
    <>
      <ScreenHeader
        title={t('light.calibration.title')}
        subtitle={light?.displayName}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.page}>
        {light ? (
          <LengthCalibrator key={link.identity} link={link} />
        ) : (
          <MissingStrip body={t('light.settings.missingBody')} />
        )}
      </Screen>
    </>
  )
}

const styles = StyleSheet.create({ page: { gap: 12, paddingTop: 12 } })
