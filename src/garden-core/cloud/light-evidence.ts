// Whether what a light reports proves that it did what it was told: the report has to be newer than the one from
// before the command, and to show what was asked for.

import type {
  ColorShowReport,
  LightCommandStatus,
  LightControlState,
  PresetReport,
  ReportedLight,
  ReportedPower,
} from '../../cloud'
import {
  type LightStripBuiltIn,
  type LightStripColor,
  lightHueToLevel,
  lightKelvinToMireds,
  lightLevelToHue,
  lightLevelToPercent,
  lightMiredsToKelvin,
  lightPercentToLevel,
  lightStripBuiltInFingerprint,
  lightStripPresetCatalogRevision,
  musicBuiltIn,
  presetColorsForRevision,
  presetDefinition,
  type StripMusicConfig,
  stripRecipeFingerprint,
  toDeviceColor,
} from '../../domain'
import type { ApplyPresetIntent, GlobalLightColor, LightIntent } from '../light-command'

/**
 * Chooses the part of the report that can show the intent and compares it with the same part of
 * `baseline`, which must have been read before the command was sent. False means only that there
 * is no proof yet, not that the light failed.
 */
export function provesIntent(
  intent: LightIntent,
  baseline: LightControlState,
  report: LightCommandStatus,
): boolean {
  switch (intent.operation) {
    case 'setPower':
      return isNewPowerReport(baseline.reportedPower, report.reportedPower, intent.on)
    case 'stopColorShow':
      return isNewStoppedReport(baseline.colorShow, report.colorShow)
    case 'setBrightness':
    case 'setGlobalColor':
      return isNewStandardLightReport(baseline.reportedLight, report.reportedLight, intent)
    case 'applyPreset': {
      // Whatever the intent says, it was sent for the catalog that the light has.
      const sent = { ...intent, catalogRevision: baseline.presetControl?.catalogRevision }
      return isNewPresetReport(baseline.presetReport, report.presetReport, sent)
    }
    case 'configureMusic': {
      // The fingerprint doesn't tell where the sound comes from, so the input source is checked
      // beside it.
      const fingerprint = configuredMusicFingerprint(intent.configuration)
      const { presetReport } = report
      return (
        presetReport?.inputSource === 'device' &&
        showsEffect(baseline.presetReport, presetReport, fingerprint)
      )
    }
    case 'applyRecipe':
      return isNewRecipeReport(baseline.recipeReport, report.recipeReport, intent)
    // No report is compared for painted segments, so callers must not wait for proof of them.
    case 'paintSegments':
      return false
  }
}

/** The one report that counts without a version of its own. */
export function isNewPowerReport(baseline: ReportedPower, report: ReportedPower, on: boolean): boolean {
  // After version 4, a report without a version passes here and 5 passes, but 4 does not. The
  // later time is required in each case.
  const isVersionNewer = report.stateVersion === null || isNewerVersion(baseline, report)
  return report.on === on && isVersionNewer && isLater(baseline.observedAt, report.observedAt)
}

export function isNewStoppedReport(
  baseline: ColorShowReport | undefined,
  report: ColorShowReport | undefined,
): boolean {
  // Without an endpoint in the baseline there is nothing to tell that both reports are about the
  // same one. `active` must be exactly false below, so a missing value doesn't count as stopped.
  if (!baseline?.endpointId || !report) return false
  return (
    report.endpointId === baseline.endpointId &&
    report.active === false &&
    isNewerVersion(baseline, report) &&
    isLater(baseline.observedAt, report.observedAt)
  )
}

export function isNewStandardLightReport(
  baseline: ReportedLight | undefined,
  report: ReportedLight | undefined,
  intent: Extract<LightIntent, { operation: 'setBrightness' | 'setGlobalColor' }>,
): boolean {
  if (!baseline || !report || !isNewerVersion(baseline, report)) return false

  const { brightness, color } =
    intent.operation === 'setGlobalColor'
      ? { brightness: intent.color.brightnessPercent, color: intent.color }
      : { brightness: intent.brightness, color: null }
  // For a change of brightness `color` is null and the spread adds nothing, so only the level is
  // compared. Blue at 50 % wants level 127, hue 169, saturation 254 and the mode.
  const wanted = { level: lightPercentToLevel(brightness), ...(color && colorAttributes(color)) }
  // Attributes carry their own times. If the level is new but the hue was last observed before the
  // command, the colour is not proven yet. Values must match exactly, which works because the
  // wanted ones are converted to the light's units first.
  return Object.entries(wanted).every(([name, value]) => {
    const attribute = name as keyof typeof wanted
    return (
      report[attribute].value === value &&
      isLater(baseline[attribute].observedAt, report[attribute].observedAt)
    )
  })
}

/**
 * Lists only what belongs to the mode, so a leftover hue can't spoil the proof of a white, nor an
 * old temperature that of a colour. The names must be those of `ReportedLight`, since they are
 * used to look up its attributes.
 */
const colorAttributes = (color: GlobalLightColor) =>
  color.mode === 'colorTemperature'
    ? { colorMode: color.mode, colorTemperatureMireds: lightKelvinToMireds(color.kelvin) }
    : {
        colorMode: color.mode,
        hue: lightHueToLevel(color.hueDegrees),
        saturation: lightPercentToLevel(color.saturationPercent),
      }

export function isNewPresetReport(
  baseline: PresetReport | null | undefined,
  report: PresetReport | null | undefined,
  intent: ApplyPresetIntent,
): boolean {
  return showsEffect(baseline, report, presetIntentFingerprint(intent))
}

/**
 * Shared by presets and music, which are reported in the same form. The fingerprint may be null
 * for a preset without a built-in effect; it has to be refused early, or it would equal the null
 * of a report that has none.
 */
function showsEffect(
  baseline: PresetReport | null | undefined,
  report: PresetReport | null | undefined,
  fingerprint: string | null,
): boolean {
  if (!baseline || !report || fingerprint === null) return false
  // The four are observed separately, and all must be later than before. A new target with a loop
  // from before the command could still describe the previous effect.
  const aspects = ['active', 'loop', 'sequence', 'target'] as const
  return (
    report.active === true &&
    report.endpointId === baseline.endpointId &&
    report.profileRevision === baseline.profileRevision &&
    report.fingerprint === fingerprint &&
    isNewerVersion(baseline, report) &&
    aspects.every((aspect) => isLater(baseline.observedAt[aspect], report.observedAt[aspect]))
  )
}

/**
 * Unlike for presets, the profile revision is compared with the one the recipe was made for, not
 * with that of the baseline.
 */
function isNewRecipeReport(
  baseline: LightControlState['recipeReport'],
  report: LightControlState['recipeReport'],
  { recipe, compatibility }: Extract<LightIntent, { operation: 'applyRecipe' }>,
): boolean {
  if (!baseline || !report) return false
  return (
    report.active === true &&
    report.endpointId === baseline.endpointId &&
    report.profileRevision === compatibility.profileRevision &&
    report.fingerprint === stripRecipeFingerprint(recipe) &&
    isLater(baseline.observedAt, report.observedAt) &&
    isNewerVersion(baseline, report)
  )
}

type Versioned = { stateVersion: number | null }

/**
 * A baseline without a version lets any report pass, even one without a version, and leaves the
 * decision to the time. After version 4, 5 passes while 4 and null fail.
 */
const isNewerVersion = (baseline: Versioned, report: Versioned) =>
  baseline.stateVersion === null ||
  (report.stateVersion !== null && report.stateVersion > baseline.stateVersion)

/** A time that is missing or unreadable is never later. */
const isLater = (baseline: string | null, report: string | null) =>
  Date.parse(report ?? '') > Date.parse(baseline ?? '')

/** What a light reports while it plays the preset; null for one that is no built-in effect. */
export function presetIntentFingerprint(intent: ApplyPresetIntent): string | null {
  const { key, speed, intensity, direction, customColor = null, sensitivity } = intent
  // The catalog decides both the effect and the colours, so the same revision has to go into both
  // lookups. `provesIntent` passes the light's own; the default steps in where that is undefined.
  const catalogRevision = intent.catalogRevision ?? lightStripPresetCatalogRevision
  const { effect = null, variant = null } = presetDefinition(key, catalogRevision) ?? {}
  // Covers an unknown key as well as a preset that lacks an effect or a variant.
  if (effect === null || variant === null) return null

  const colors = presetColorsForRevision(key, customColor, catalogRevision).map(toDeviceColor)
  return lightStripBuiltInFingerprint({
    payloadVersion: 1,
    effect,
    speed,
    intensity,
    direction,
    variant,
    paletteId: 0,
    colors,
    sensitivity,
  })
}

/**
 * Gives the same kind of text as for presets, with the colours converted the same way, so that
 * `showsEffect` can compare either.
 */
export function configuredMusicFingerprint(configuration: StripMusicConfig): string {
  const parameters: LightStripBuiltIn = musicBuiltIn(configuration)
  return lightStripBuiltInFingerprint({ ...parameters, colors: parameters.colors.map(toDeviceColor) })
}

/** Not rounded. */
export function reportedGlobalColor(light: ReportedLight | null | undefined): LightStripColor | null {
  // Only a missing level ends it here; level 0 is a value like others and gives a colour with its
  // brightness.
  if (!light || light.level.value === null) return null
  const brightnessPercent = lightLevelToPercent(light.level.value)
  const { colorMode, hue, saturation, colorTemperatureMireds } = light
  // The mode decides which values are read. If those are missing, the result is null, even when
  // the values of the other mode are there.
  if (colorMode.value === 'hueSaturation' && hue.value !== null && saturation.value !== null) {
    return {
      mode: colorMode.value,
      hueDegrees: lightLevelToHue(hue.value),
      saturationPercent: lightLevelToPercent(saturation.value),
      brightnessPercent,
    }
  }
  if (colorMode.value === 'colorTemperature' && colorTemperatureMireds.value !== null) {
    // Kelvin is the exception and is rounded: 370 mireds give 2702.7, so 2703. Hue and percentages
    // are passed on as converted.
    const kelvin = Math.round(lightMiredsToKelvin(colorTemperatureMireds.value))
    return { mode: colorMode.value, kelvin, brightnessPercent }
  }
  return null
}
