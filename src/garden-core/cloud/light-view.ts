/*
 * Builds the workspace's picture of a light in layers. The device list gives a base in which
 * whatever it can't tell is null or empty. Device settings and the control state are then laid
 * over it, each as a new object, so the light passed in stays unchanged. The two overlays set
 * different fields, so neither undoes the other. Capabilities join what the light reports with the
 * methods the cloud client has.
 */
import type { CloudDeviceListItem, CloudDeviceSettings, LightControlState } from '../../cloud'
import { lightLevelToPercent, presetDefinition } from '../../domain'
import type { LightCapabilities, LightPresetCapability, WorkspaceLight } from '../workspace'
import type { StripCloud } from './garden-cloud'
import { reportedGlobalColor } from './light-evidence'

/** As much of a light as the list of devices tells. */
export function mapCloudLight(item: CloudDeviceListItem): WorkspaceLight {
  const { deviceId, yardId, name, areaId, reachable, onOff, stateVersion, macAddress } = item
  // Power is known here only for a light with exactly one endpoint. With none, or with two that
  // might differ, `on` stays null until a control state is laid over it.
  const [endpoint, ...others] = onOff
  return {
    id: deviceId,
    yardId,
    name,
    areaId,
    visible: true,
    online: reachable === null ? 'unknown' : reachable ? 'online' : 'offline',
    on: endpoint && others.length === 0 ? endpoint.on : null,
    version: stateVersion,
    capabilities: null,
    brightness: null,
    segmentCount: null,
    color: null,
    firmware: null,
    presetKey: null,
    serial: '',
    macAddress,
    segmentColors: {},
  }
}

export const withSettings = (
  light: WorkspaceLight,
  { name, areaId, visible }: CloudDeviceSettings,
): WorkspaceLight => ({ ...light, name, areaId, visible })

export function withControlState(
  light: WorkspaceLight,
  { thingId }: CloudDeviceListItem,
  state: LightControlState,
  cloud: StripCloud,
): WorkspaceLight {
  const { deviceInformation, reportedPower, reportedLight, segmentControl } = state
  // Null stands for an unknown level. Testing for null and not for falsiness keeps a reported
  // level of 0 as a real brightness.
  const level = reportedLight?.level.value ?? null
  return {
    ...light,
    firmware: deviceInformation?.firmwareVersion ?? null,
    serial: deviceInformation?.serialNumber ?? '',
    thingId: deviceInformation?.thingId ?? thingId,
    debugMode: state.debugMode === true,
    on: reportedPower.on,
    version: reportedPower.stateVersion,
    segmentCount: segmentControl.available ? segmentControl.activeSegmentCount : null,
    brightness: level === null ? null : lightLevelToPercent(level),
    color: reportedGlobalColor(reportedLight),
    presetReport: state.presetReport ?? null,
    ...(state.recipeState && { recipeState: state.recipeState }),
    capabilities: capabilitiesOf(state, cloud),
  }
}

/** What the light can do and the client can ask for. */
function capabilitiesOf(state: LightControlState, cloud: StripCloud): LightCapabilities {
  const { recipeControl, sceneQueryControl, standardControl, presetControl, segmentCompatibility } = state
  // Most controls need two things: the client method that sends the command and the light's own
  // report that it can obey. With either missing, the control isn't offered. For colour
  // temperature, `|| null` turns both false and undefined into null, while a reported kelvin range
  // passes through.
  const canSetColor = cloud.setGlobalColor !== undefined
  return {
    power: true,
    brightness: cloud.setBrightness !== undefined && standardControl?.brightness === true,
    rgb: canSetColor && standardControl?.hueSaturation === true,
    colorTemperature: (canSetColor && standardControl?.colorTemperature) || null,
    segmentRgb: state.segmentControl.available && state.supportedColorModes.includes('hueSaturation'),
    ...(segmentCompatibility && { segmentCompatibility }),
    ...(recipeControl && {
      recipe: {
        canExecute: recipeControl.canExecute,
        canRead: recipeControl.canReadRecipe,
        canDoodle: recipeControl.doodleAvailable,
        compatibility: recipeControl.compatibility,
      },
    }),
    sceneSourceGroups: sceneQueryControl?.available ? sceneQueryControl.groups : [],
    musicConfiguration: cloud.configureMusic !== undefined && state.musicControl?.available === true,
    stopColorShow: cloud.stopColorShow !== undefined && state.colorShow?.stopAvailable === true,
    ...(presetControl && { presetCatalogRevision: presetControl.catalogRevision }),
    presets: cloud.applyPreset && presetControl ? playablePresets(presetControl) : [],
    diy: false,
  }
}

function playablePresets({
  availableKeys,
  catalogRevision,
}: NonNullable<LightControlState['presetControl']>): LightPresetCapability[] {
  // A key that the light lists is dropped when this catalog revision has no definition or no
  // effect for it. `demandPreset` refuses such a key too, so the two conditions must stay in step.
  return availableKeys.flatMap((key) => {
    const preset = presetDefinition(key, catalogRevision)
    if (!preset?.effect) return []
    const { editable, direction, directions } = preset
    return [{ key, editable, defaultDirection: direction, directions }]
  })
}
