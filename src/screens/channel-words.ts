// The yard stores Chinese words for its channels, whatever the language. Here is how they read in the others.

import type { MessageKey } from '../i18n'
import { noArea, type YardChannel } from '../state/garden'

type Words<Value extends string> = Record<Value, MessageKey>

export const channelTypeWords: Words<YardChannel['type']> = {
  庭院门: 'channelTypes.gate',
  喷泉: 'channelTypes.fountain',
  灌溉: 'channelTypes.irrigation',
  车库门: 'channelTypes.garage',
  电磁阀: 'channelTypes.valve',
  其他: 'channelTypes.other',
}

export const channelModeWords: Words<YardChannel['mode']> = {
  保持: 'management.hold',
  '点动/脉冲': 'management.pulseMode',
}

export const channelPolarityWords: Words<YardChannel['polarity']> = {
  常开: 'management.normallyOpen',
  常闭: 'management.normallyClosed',
}

/** For a choice between all of them, in their order. */
export const optionsOf = <Value extends string>(words: Words<Value>, t: (key: MessageKey) => string) =>
  (Object.keys(words) as Value[]).map((value) => ({ value, label: t(words[value]) }))

export const areaWord = (area: string, t: (key: MessageKey) => string) =>
  area === noArea ? t('areas.unassigned') : area

export const configuredCount = (channels: readonly YardChannel[]) =>
  channels.filter(({ configured }) => configured).length
