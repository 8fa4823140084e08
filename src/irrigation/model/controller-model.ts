// What each model of irrigation controller can do.

export type TidroModel = 'RQ161TN' | 'RQ162TN' | 'RQ164TN' | 'RQ168TN'

/** Each channel drives one valve, which waters one site. Sites are numbered from 1. */
export type TidroChannelCount = 1 | 2 | 4 | 8

export type TidroModelCapabilities = {
  model: TidroModel
  channelCount: TidroChannelCount
  /** All irrigation can be paused. */
  supportsStandby: boolean
  /** Site 1 can be the master valve, which opens with every other site. */
  supportsSite1Mode: boolean
  supportsRainSensor: boolean
  /** A soil moisture can be set at which irrigation stops. */
  supportsSoilSensorSetting: boolean
  /** The soil moisture is reported. */
  supportsSoilSensorState: boolean
  supportsProgramReadback: boolean
  /** The sites of a program run one after another instead of all together. */
  usesRotationProgram: boolean
  /** The bytes that one watering record takes. */
  recordSize: number
}

/** What a controller's advertised name tells. */
export type AdvertisedTidroDevice = {
  model: TidroModel
  channelCount: TidroChannelCount
  /** Such as "01.02"; empty when the name carries none. */
  firmwareVersion: string
  /** In upper case, such as "RQ164TN-01.02". */
  advertisedName: string
}

const fewSites = {
  supportsStandby: true,
  supportsSite1Mode: true,
  supportsRainSensor: true,
  supportsSoilSensorSetting: true,
  supportsSoilSensorState: true,
  supportsProgramReadback: true,
  usesRotationProgram: false,
  recordSize: 7,
}

export const DEVICE_CAPABILITIES: Readonly<Record<TidroModel, Readonly<TidroModelCapabilities>>> = {
  RQ161TN: { ...fewSites, model: 'RQ161TN', channelCount: 1, supportsSite1Mode: false },
  RQ162TN: { ...fewSites, model: 'RQ162TN', channelCount: 2 },
  RQ164TN: { ...fewSites, model: 'RQ164TN', channelCount: 4 },
  RQ168TN: {
    model: 'RQ168TN',
    channelCount: 8,
    supportsStandby: false,
    supportsSite1Mode: false,
    supportsRainSensor: false,
    supportsSoilSensorSetting: false,
    supportsSoilSensorState: false,
    supportsProgramReadback: false,
    usesRotationProgram: true,
    recordSize: 9,
  },
}

export const isTidroModel = (text: string): text is TidroModel => Object.hasOwn(DEVICE_CAPABILITIES, text)
