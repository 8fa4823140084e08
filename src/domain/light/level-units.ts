// The units of a light, both ways. It counts brightness, saturation and hue in levels of 0 to 254, the hues of
// its effects in finer codes, and colour temperature in mireds. The way there rounds, the way back doesn't.

export const lightPercentToLevel = (percent: number) => Math.round((percent * 254) / 100)
export const lightLevelToPercent = (level: number) => (level * 100) / 254

/** A share runs from 0 to 1. */
export const lightShareToLevel = (share: number) => Math.round(share * 254)
export const lightLevelToShare = (level: number) => level / 254

export const lightHueToLevel = (hueDegrees: number) => Math.round((hueDegrees * 254) / 360)
export const lightLevelToHue = (level: number) => (level * 360) / 254

export const maxHueCode = 65_535
export const lightHueToCode = (hueDegrees: number) => Math.round((hueDegrees * maxHueCode) / 360)
export const lightCodeToHue = (code: number) => (code * 360) / maxHueCode

export const lightKelvinToMireds = (kelvin: number) => Math.round(1_000_000 / kelvin)
export const lightMiredsToKelvin = (mireds: number) => 1_000_000 / mireds
