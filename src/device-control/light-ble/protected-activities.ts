// A strip keeps its link while it follows music that the phone hears, while it shows a new length as a preview, and while it
// joins a Wi-Fi network.

import type { LinkImportance } from '../../ble'
import type { PlainRecord } from '../../domain'
import { type Command, type CommandAction, type LinkedDevice, type LinkProtections, traitsOf } from '../core'
import type { LightStripSessionController } from './session/light-strip-session-controller'

/** Of a preview and of an attempt to join a network, when the strip doesn't tell. */
const usualSeconds = 120

/**
 * A strip joins a network also without its phone. Put away, that would keep the strip from everybody else: no timer runs in a
 * hidden app. A length can be saved only over the link on which it's tried out.
 */
export const importanceOf = (activity: string): LinkImportance =>
  activity === 'wifi-provisioning' ? 'page' : 'press'

/** To be called before the request: the preview runs even if its answer is lost. */
export const protectPreview = (links: LinkProtections, strip: LinkedDevice) =>
  links.hold(strip, 'topology', usualSeconds * 1000)

export function followCommand(
  links: LinkProtections,
  strip: LinkedDevice,
  command: Command,
  result: PlainRecord = {},
) {
  const { action, parameters } = command
  const { activity } = traitsOf(action)
  const isHeardByPhone = action === 'light.music.configure' && parameters.source === 'phone-microphone'
  if (isHeardByPhone && parameters.enabled) links.hold(strip, 'music')

  if (action === 'light.topology.preview') {
    links.hold(strip, 'topology', remainingMs(result.previewRemainingSeconds) + 5000)
  } else if (activity === 'topology') {
    links.release(strip, 'topology')
  }

  if (activity === 'wifi-provisioning') followProvisioning(links, strip, result)
}

/** Another show, one colour or darkness takes the music's place, whoever asks for it. */
export function followMusic(
  links: LinkProtections,
  strip: LinkedDevice,
  { snapshot }: Pick<LightStripSessionController, 'snapshot'>,
) {
  const { active, config } = snapshot?.musicState ?? {}
  if (!active || config?.inputSource !== 'phone') links.release(strip, 'music')
}

export function followRefusal(links: LinkProtections, strip: LinkedDevice, action: CommandAction) {
  const { activity } = traitsOf(action)
  if (activity === 'music' || activity === 'topology') links.release(strip, activity)
  if (action === 'light.wifi.provisioning.cancel') links.release(strip, 'wifi-provisioning')
}

/** Takes the strip's provisioning state. */
export function followProvisioning(
  links: LinkProtections,
  strip: LinkedDevice,
  { hasCandidate, remainingSeconds }: PlainRecord,
) {
  if (hasCandidate) links.hold(strip, 'wifi-provisioning', remainingMs(remainingSeconds) + 15_000)
  else links.release(strip, 'wifi-provisioning')
}

const remainingMs = (seconds: unknown) =>
  Math.max(1, typeof seconds === 'number' ? seconds : usualSeconds) * 1000
