// What people do with the schedules of their garden, on the automation tab and in the editor.

import { seeded } from '../cloud/seed'
import type { AutomationTab } from './automation-tab'
import type { Garden, Name } from './garden'
import type { NetworkKind } from './network'
import type { Phone } from './phone'
import { time } from './simulated-time'

/** Two strips and a light controller. */
export const deviceIds = [...seeded.stripIds, seeded.controllerId]
export const kinds = ['fixed-time', 'solar'] as const
type Kind = (typeof kinds)[number]

export type Step = { who: Name } & (
  | { do: 'switch'; schedule: number }
  | { do: 'create'; device: number; kind: Kind; hour: number; patience: number }
  | { do: 'edit'; schedule: number; hour: number; patience: number }
  | { do: 'delete'; schedule: number; patience: number }
  | { do: 'network'; is: NetworkKind }
  | { do: 'sleep' }
  | { do: 'wake' }
  | { do: 'restart' }
  | { do: 'look' }
  | { do: 'wait'; ms: number }
  | { do: 'reach'; device: number; isOnline: boolean }
  | { do: 'delivery'; ms: number }
)

/** Somebody with the tab open. While they work in the editor, they do nothing else. */
export class Gardener {
  tab!: AutomationTab
  isBusy = false
  readonly name: Name
  readonly phone: Phone

  constructor(name: Name, { phones }: Garden) {
    this.name = name
    this.phone = phones[name]
    this.open()
  }

  open() {
    const { phone } = this
    this.isBusy = false
    phone.begin(() => {
      this.tab = phone.code.automationTab.openAutomationTab(phone.app)
      this.tab.come()
    })
  }

  pick(place: number) {
    const schedules = this.tab.schedules()
    return schedules[place % schedules.length]
  }

  /** Works in the editor for a while. */
  edit(work: () => Promise<void>) {
    this.isBusy = true
    this.phone.begin(async () => {
      await work()
      this.isBusy = false
    })
  }
}

/** What people have done, and what the app has told them. */
export type Told = {
  /** By name, when it was saved by a press that the app called a success. */
  savedAt: Map<string, number>
  /** By name, when somebody had ended deleting it, or given up. */
  deletedAt: Map<string, number>
  deletedIds: Set<string>
  /** Who has worked on which schedule, in the order of beginning. */
  touches: Touch[]
}

type Touch = {
  scheduleId: string
  tab: AutomationTab
  /** Null for the editor. */
  isOn: boolean | null
  /** How many messages there were by then. */
  toldBefore: number
  startedAt: number
  endedAt: number
}

const seconds = (count: number) => new Promise((resolve) => setTimeout(resolve, count * 1_000))

type Editor = ReturnType<AutomationTab['openEditor']>

/** Presses a few times before giving up, with so many seconds between. Gives when that was the last time. */
async function press(editor: Editor, patience: number, button: () => Promise<void>): Promise<number> {
  let pressedAt = 0
  for (let tries = 0; tries < 3 && editor.isOpen(); tries++) {
    for (let waited = 0; !editor.view().canSave && waited < 40; waited++) await seconds(1)
    pressedAt = time.now
    await button()
    await seconds(patience)
  }
  return pressedAt
}

/** `name` is that of a new schedule. */
export async function playStep(step: Step, gardener: Gardener, { cloud }: Garden, told: Told, name: string) {
  const { phone, tab } = gardener
  const deviceId = ('device' in step && deviceIds[step.device]) || ''
  const patience = 'patience' in step ? step.patience : 0
  switch (step.do) {
    case 'wait':
      return time.pass(step.ms)
    case 'network':
      return phone.setNetwork(step.is)
    case 'sleep':
      return phone.sleep()
    case 'wake':
      return phone.wake()
    case 'restart':
      tab.leave()
      await phone.restart()
      // By the time that they have found the tab again, what was on its way has arrived.
      await time.pass(5_000)
      return gardener.open()
    case 'reach':
      if (step.isOnline) cloud.switches.offlineDeviceIds.delete(deviceId)
      else cloud.switches.offlineDeviceIds.add(deviceId)
      return
    case 'delivery':
      cloud.switches.delayMs = step.ms
      return
  }
  if (gardener.isBusy) return
  if (step.do === 'look') return phone.begin(tab.come)

  if (step.do === 'create') {
    return gardener.edit(async () => {
      const isController = deviceId === seeded.controllerId
      const kind = isController ? 'fixed-time' : step.kind
      const editor = tab.openEditor({ kind })
      const option = editor.view().options.find(({ seed: { ref } }) => isOf(phone, deviceId, ref))
      if (option) {
        editor.openTargets()
        editor.chooseTarget(option)
        editor.rename(name)
        if (kind === 'fixed-time') {
          editor.setHour(0, step.hour)
          editor.setHour(1, 23)
        }
        const pressedAt = await press(editor, patience, editor.save)
        if (!editor.isOpen()) told.savedAt.set(name, pressedAt)
      }
      editor.close()
    })
  }

  const schedule = gardener.pick(step.schedule)
  if (!schedule) return
  const isOn = step.do === 'switch' ? !tab.isOn(schedule) : null
  const touch: Touch = {
    ...{ tab, isOn, scheduleId: schedule.deliveryBinding?.scheduleId ?? schedule.id },
    ...{ toldBefore: tab.told.length, startedAt: time.now, endedAt: Number.POSITIVE_INFINITY },
  }
  told.touches.push(touch)
  if (isOn !== null) {
    return phone.begin(async () => {
      await tab.switches.change(schedule, isOn)
      touch.endedAt = time.now
    })
  }
  gardener.edit(async () => {
    const editor = tab.openEditor({ scheduleId: schedule.id })
    if (step.do === 'edit') {
      if (schedule.kind === 'fixed-time') editor.setHour(0, step.hour)
      else editor.rename(`${schedule.name}, ${step.hour}`)
      await press(editor, patience, editor.save)
    } else {
      const planName = schedule.name.split(',')[0] ?? ''
      told.deletedAt.set(planName, Number.POSITIVE_INFINITY)
      await press(editor, patience, async () => {
        editor.askToRemove()
        const buttons = () => editor.dialogs.shift()?.buttons.at(-1)?.onPress?.()
        buttons()
        while (editor.get().isBusy) await seconds(1)
        buttons()
        while (editor.get().isBusy) await seconds(1)
      })
      told.deletedAt.set(planName, time.now)
      if (!editor.isOpen()) told.deletedIds.add(touch.scheduleId)
    }
    editor.close()
    touch.endedAt = time.now
  })
}

const isOf = ({ app }: Phone, deviceId: string, ref: { kind: string; id?: string }) =>
  ref.kind === 'device' &&
  (ref.id === deviceId ||
    app.hub.getState().devices.some(({ id, cloudDeviceId }) => id === ref.id && cloudDeviceId === deviceId))
