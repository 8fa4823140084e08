// The strip counts brightness, saturation and hue in levels of 0 to 254, and colour temperature in mireds.

export const lightPercentToLevel = (percent: number) => Math.round((percent * 254) / 100)

export const lightHueToLevel = (hueDegrees: number) => Math.round((hueDegrees * 254) / 360)

export const lightKelvinToMireds = (kelvin: number) => Math.round(1_000_000 / kelvin)
