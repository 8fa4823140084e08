// What each command for a light strip means to the cloud.

import { type CloudStripAction, type DeviceCommand, supportedLightCctRange } from '../../../device-control'
import { isNumberWithin, lightStripAbiRevision } from '../../../domain'
import { cloudMusicConfiguration, controllerMicrophone } from './music-configuration'
import { applyScene, presetKeyForSceneCommand } from './scene-sender'
import { cloudHueSaturationColor, paintSegments, supportsCloudColorMode } from './segment-sender'
import {
  demand,
  type LightCloudDispatch,
  readControlState,
  type StripCommandRun,
  type StripSender,
  unavailable,
  write,
} from './strip-command'
import { dispatchStrip, executionOnly } from './strip-intent-sender'

/**
 * The command's type allows more actions than the cloud takes, so the action is checked at run
 * time. Being async, this turns the throw into a rejected promise.
 */
export async function dispatch(run: StripCommandRun): Promise<LightCloudDispatch> {
  const { command } = run
  if (!isCloudCommand(command)) throw unavailable('light_cloud_action_unsupported')
  // Narrowing `command` doesn't narrow `run`, so a new run is built around the narrowed one.
  return send({ ...run, command })
}

/**
 * The type parameter ties the run to the sender of the same action. With a plain union the
 * compiler couldn't match the two.
 */
const send = <Action extends CloudStripAction>(run: StripCommandRun<Action>) =>
  senders[run.command.action](run)

/**
 * `Object.hasOwn` keeps out inherited names such as `toString`, which `in` would accept.
 */
export const isCloudAction = (action: unknown): action is CloudStripAction =>
  typeof action === 'string' && Object.hasOwn(senders, action)

const isCloudCommand = (command: DeviceCommand): command is DeviceCommand<CloudStripAction> =>
  isCloudAction(command.action)

/** What can be told without asking the cloud; null when nothing stands in the way. */
export function cloudActionUnavailableReason(command: DeviceCommand): string | null {
  // Scenes and music can be judged from the command alone. Null is no promise: the senders still
  // check ranges and what the strip reports.
  switch (command.action) {
    case 'light.scene.apply':
    case 'light.scene.parameters.set':
      return presetKeyForSceneCommand(command) === null ? 'light_cloud_preset_unsupported' : null
    case 'light.music.configure': {
      const { enabled, source } = command.parameters
      // A missing `enabled` counts as on. Only an explicit false skips the source, because
      // stopping needs none; `configureMusic` decides the same way.
      return enabled !== false && source !== controllerMicrophone
        ? 'light_cloud_music_source_unsupported'
        : null
    }
    default:
      return null
  }
}

const setPower: StripSender<'light.power.set'> = async (run) => {
  const { light, command } = run
  const { on } = command.parameters
  // Also narrows `on` to a boolean for the callback below.
  demand(typeof on === 'boolean', 'light_power_invalid')
  return write(run, (strip) => light.setPower({ ...strip, on }), { desiredPower: on })
}

const setBrightness: StripSender<'light.brightness.set'> = async (run) => {
  const { light, binding, command } = run
  const { brightness } = command.parameters
  // Checked before the state is read, so a bad number fails without that step.
  demand(isNumberWithin(brightness, 0, 100), 'light_brightness_invalid')
  const { standardControl } = await readControlState(light, binding, command)
  demand(standardControl?.brightness === true, 'light_cloud_brightness_unsupported')
  // 49.6 goes out as 50. Rounding can't leave the range, as both limits are whole numbers.
  return write(run, (strip) => light.setBrightness({ ...strip, brightness: Math.round(brightness) }))
}

const setGlobalColor: StripSender<'light.color.setGlobal'> = async (run) => {
  const { light, binding, command } = run
  // Null and undefined both leave the colour's own brightness in place, while 0 is a real setting
  // and replaces it.
  const brightness = command.parameters.brightnessPercent ?? null
  demand(brightness === null || isNumberWithin(brightness, 0, 100), 'light_brightness_invalid')
  const color = cloudHueSaturationColor(command.parameters.color)
  if (brightness !== null) color.brightnessPercent = Math.round(brightness)

  const state = await readControlState(light, binding, command)
  // Both reports must agree: a strip whose supported modes list only `colorTemperature` is refused
  // here.
  demand(
    state.standardControl?.hueSaturation === true && supportsCloudColorMode(state, 'hueSaturation'),
    'light_cloud_color_mode_unsupported',
  )
  return write(run, (strip) => light.setGlobalColor({ ...strip, color }))
}

const setColorTemperature: StripSender<'light.color.setTemperature'> = async (run) => {
  const { light, binding, command } = run
  const { kelvin, brightnessPercent } = command.parameters
  const state = await readControlState(light, binding, command)
  const range = supportedLightCctRange(state.standardControl?.colorTemperature)
  const unsupported = 'light_cloud_color_temperature_unsupported'
  // Must come before the next check, which reads the limits from `range`. All three checks give
  // the same code.
  demand(range !== null && supportsCloudColorMode(state, 'colorTemperature'), unsupported)
  demand(isNumberWithin(kelvin, range.minimumKelvin, range.maximumKelvin), unsupported)
  demand(isNumberWithin(brightnessPercent, 0, 100), unsupported)

  const color = {
    mode: 'colorTemperature' as const,
    kelvin: Math.round(kelvin),
    brightnessPercent: Math.round(brightnessPercent),
  }
  // White light takes the same call as a hue; `mode` tells them apart.
  return write(run, (strip) => light.setGlobalColor({ ...strip, color }))
}

/**
 * Serves both the stop command and music that is switched off, so its run isn't bound to one
 * action. A missing `colorShow` counts as unable to stop.
 */
const stopEffect = async (run: StripCommandRun) => {
  const { light, binding, command } = run
  const { colorShow } = await readControlState(light, binding, command)
  demand(colorShow?.stopAvailable === true, 'light_cloud_stop_unsupported')
  return write(run, (strip) => light.stopColorShow(strip))
}

const configureMusic: StripSender<'light.music.configure'> = async (run) => {
  const { light, binding, command } = run
  // Comes first, so switching off needs neither a source nor music support, only that the strip
  // can stop.
  if (command.parameters.enabled === false) return stopEffect(run)

  demand(command.parameters.source === controllerMicrophone, 'light_cloud_music_source_unsupported')
  const { musicControl } = await readControlState(light, binding, command)
  // The revision must match exactly: a strip that reports music as available under another one is
  // refused.
  demand(
    musicControl?.available === true && musicControl.abiRevision === lightStripAbiRevision,
    'light_cloud_music_preset_unsupported',
  )
  // Throws on invalid settings, so it has to run before `write`.
  const configuration = cloudMusicConfiguration(command.parameters)
  return write(run, (strip) => light.configureMusic({ ...strip, configuration }), {
    resultMetadata: { musicConfigured: true, ...executionOnly },
  })
}

/**
 * The type demands a sender for every cloud action, and `isCloudAction` reads these keys, so an
 * entry here is also what lets an action through. Both scene actions share `applyScene`.
 */
const senders: { [Action in CloudStripAction]: StripSender<Action> } = {
  'light.strip.execute': dispatchStrip,
  'light.scene.parameters.set': applyScene,
  'light.power.set': setPower,
  'light.brightness.set': setBrightness,
  'light.color.setGlobal': setGlobalColor,
  'light.color.setTemperature': setColorTemperature,
  'light.color.paintSegments': paintSegments,
  'light.scene.apply': applyScene,
  'light.effect.stop': stopEffect,
  'light.music.configure': configureMusic,
}
