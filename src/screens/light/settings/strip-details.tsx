/*
 * Shows two read-only cards about a strip: the identifiers that it goes by, and what it is able to
 * do. The first card joins the local device with what the device store holds from the cloud, and
 * falls back to a placeholder for whatever is absent. The second reads no store and only formats
 * the capabilities that it is given.
 */
import { InfoIcon } from 'phosphor-react-native/src/icons/Info'
import { RulerIcon } from 'phosphor-react-native/src/icons/Ruler'
import { SparkleIcon } from 'phosphor-react-native/src/icons/Sparkle'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { activeSegmentCount, type LocalLightCapabilities } from '../../../light-protocol'
import { useDevices } from '../../../state/devices'
import { CardSection, Row } from '../../../ui'
import { sceneCount } from './settings-rules'

/** By what the strip is known to others. */
export function StripIdentity({ device }: { device: LocalDevice }) {
  const t = useTx()
  // The list is searched by `cloudDeviceId`, but the details below are keyed by the local `id`;
  // mixing them up would find nothing. A strip without a match leaves `item` undefined.
  const item = useDevices((hub) => hub.cloudDevices.find(({ deviceId }) => deviceId === device.cloudDeviceId))
  const runtime = useDevices((hub) => hub.cloudDeviceDetails[device.id]?.runtime)
  // `||` instead of `??` lets empty text fall through as well: a thing id of two spaces is trimmed
  // to nothing and gives way to the "unavailable" text. The MAC address comes from the list first,
  // then from the runtime details, then as a dash.
  return (
    <CardSection title={t('light.settings.deviceInfo')}>
      <Row
        title={t('light.settings.thingId')}
        subtitle={item?.thingId?.trim() || t('light.settings.thingIdUnavailable')}
      />
      <Row title={t('light.settings.macAddress')} value={item?.macAddress || runtime?.macAddress || '—'} />
    </CardSection>
  )
}

/** What the strip can do. */
export function StripCapabilities({ capabilities }: { capabilities: LocalLightCapabilities }) {
  const t = useTx()
  const { firmwareVersion, colorModel, supportedSceneBitmap, topology, diyProgramV1 } = capabilities
  // Only a strip that was connected once has told.
  const told = (value: string) => (capabilities.featureBits === 0 ? t('common.unknown') : value)
  // Without `told`, a bitmap of 0 would read "0 / 32" for a strip that has reported nothing;
  // 0b1011 reads "3 / 32" once `featureBits` isn't 0. Firmware version and topology bypass `told`,
  // because their own absence shows that they are unknown.
  return (
    <CardSection title={t('light.settings.capabilities')}>
      <Row
        icon={InfoIcon}
        title={t('light.settings.firmwareVersion')}
        subtitle={t('light.settings.firmwareVersionHint')}
        value={firmwareVersion ?? t('light.settings.firmwareVersionUnavailable')}
      />
      <Row icon={InfoIcon} title={t('light.settings.colorModel')} value={told(colorModel.toUpperCase())} />
      <Row
        icon={SparkleIcon}
        title={t('light.settings.supportedScenes')}
        value={told(`${sceneCount(supportedSceneBitmap)} / 32`)}
      />
      <Row
        icon={RulerIcon}
        title={t('light.settings.logicalSegments')}
        value={told(t('light.settings.segmentCount', { count: activeSegmentCount(capabilities) }))}
      />
      <Row
        icon={InfoIcon}
        title={t('light.settings.topologyRevision')}
        value={topology ? String(topology.topologyRevision) : t('common.unknown')}
      />
      <Row
        icon={InfoIcon}
        title={t('light.settings.diyExec')}
        value={told(t(diyProgramV1 ? 'light.settings.diyNative' : 'light.settings.diyCompat'))}
      />
    </CardSection>
  )
}
