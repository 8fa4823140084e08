// What a linkage can be about. The functions are stored in Chinese, whatever the language.

import { type MessageKey, tx } from '../../../i18n'
import type { YardChannel, YardWorkspace } from '../../../state/garden'
import { areaWord, channelModeWords, channelTypeWords } from '../../channel-words'

/**
 * Linkages store the id, and drafts find their device again by it, so it has to stay the same for
 * the same device.
 */
export type LinkageDeviceOption = {
  id: string
  name: string
  detail: string
  kind: 'light' | 'channel' | 'scene'
  /** What can happen to it. */
  triggerFunctions: readonly string[]
  /** What it can be told to do. */
  actionFunctions: readonly string[]
}

/**
 * Just the lists read below, so a caller need not have a whole workspace.
 */
type Offered = Pick<YardWorkspace, 'lightGroups' | 'lights' | 'channels' | 'scenes'>

/**
 * The order matters: openEnd falls back to the first entry. Channel and scene ids get a prefix, so
 * channel 2 becomes "channel-2", while groups and lights keep their own ids. Channels are listed
 * only when configured and allowed for automation. Scenes have an empty trigger list, which keeps
 * them out of the trigger step.
 */
export const linkageDeviceOptions = (yard: Offered): LinkageDeviceOption[] => [
  ...yard.lightGroups.map(({ id, name, memberIds }) => ({
    id,
    name,
    detail: tx('automation.groupDetail', { count: memberIds.length }),
    kind: 'light' as const,
    triggerFunctions: ['全部开启', '全部关闭', '部分开启'],
    actionFunctions: onOrOff,
  })),
  ...yard.lights.map(({ id, name, area, model }) => ({
    id,
    name,
    detail: `${areaWord(area, tx)} · ${model}`,
    kind: 'light' as const,
    triggerFunctions: [...onOrOff, '上线', '离线'],
    actionFunctions: onOrOff,
  })),
  ...yard.channels
    .filter(({ configured, automationAllowed }) => configured && automationAllowed)
    .map((channel) => ({
      id: `channel-${channel.id}`,
      name: channel.name,
      detail: [
        areaWord(channel.area, tx),
        tx(channelTypeWords[channel.type]),
        tx(channelModeWords[channel.mode]),
      ].join(' · '),
      kind: 'channel' as const,
      triggerFunctions: channelTriggers(channel.type),
      actionFunctions: channel.mode === '点动/脉冲' ? ['执行一次'] : onOrOff,
    })),
  ...yard.scenes.map(({ id, name, actionCount }) => ({
    id: `scene-${id}`,
    name,
    detail: tx('automation.sceneDetail', { count: actionCount }),
    kind: 'scene' as const,
    triggerFunctions: [],
    actionFunctions: ['执行场景'],
  })),
]

const onOrOff = ['开启', '关闭']

/**
 * Triggers depend on the channel's type, whereas its actions depend on the mode: a pulse channel
 * offers a single run and the others on and off.
 */
function channelTriggers(type: YardChannel['type']) {
  if (type === '庭院门' || type === '车库门') return ['打开', '关闭']
  return type === '灌溉' ? ['开始运行', '停止运行', '运行结束'] : onOrOff
}

/** Unknown ones are shown as they are stored. */
export function functionLabel(value: string): string {
  const key = functionKeys[value]
  return key ? tx(key) : value
}

/**
 * Keyed by the stored Chinese word. A function newly offered above needs an entry here too, or its
 * Chinese word shows in each language.
 */
const functionKeys: Partial<Record<string, MessageKey>> = {
  全部开启: 'automation.fn.allOn',
  全部关闭: 'automation.fn.allOff',
  部分开启: 'automation.fn.partialOn',
  开启: 'automation.fn.on',
  关闭: 'automation.fn.off',
  上线: 'automation.fn.online',
  离线: 'automation.fn.offline',
  打开: 'automation.fn.open',
  开始运行: 'automation.fn.startRun',
  停止运行: 'automation.fn.stopRun',
  运行结束: 'automation.fn.runEnded',
  执行一次: 'automation.fn.pulse',
  执行场景: 'automation.fn.executeScene',
}
