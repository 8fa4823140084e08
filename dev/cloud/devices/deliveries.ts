// Whatever goes to a device takes time and may fail: a command, a configuration, a schedule. Nothing runs in the
// background; every request first looks what has arrived since the last one.

import { randomUUID } from 'node:crypto'
import type { PlainRecord } from '../../../src/domain'
import type { Call } from '../call'
import type { Outcome } from '../switches'
import type { World } from '../world'
import { type BoundDevice, type DeviceChange, findDevice, isOnline, isoTime } from './devices'

export type Delivery = { settlesAt: number; outcome: Outcome }

export type DeviceCommand = Delivery & {
  id: string
  yardId: string
  deviceId: string
  changes: DeviceChange[]
  isCarriedOut: boolean
  /** Present where the device was asked for something instead of told. */
  question?: PlainRecord
}

/** What goes to an offline device fails. */
export function startDelivery(call: Call, devices: BoundDevice[]): Delivery {
  const { now, switches } = call
  const areOnline = devices.every((device) => isOnline(call, device))
  const areAlive = devices.every(({ binding }) => !switches.deadDeviceIds.has(binding.deviceId))
  return {
    settlesAt: areAlive ? now + switches.delayMs : Number.MAX_SAFE_INTEGER,
    outcome: areOnline ? switches.outcome : 'failed',
  }
}

export function stateOf({ settlesAt, outcome }: Delivery, now: number): Outcome | 'pending' {
  return now < settlesAt ? 'pending' : outcome
}

/** As schedules and settings report it. */
export function syncStatus(delivery: Delivery, now: number): 'pending' | 'in_sync' | 'blocked' {
  const state = stateOf(delivery, now)
  if (state === 'pending') return state
  return state === 'succeeded' ? 'in_sync' : 'blocked'
}

/** A controller passes on what is for its lamps. */
export function sendCommand(call: Call, device: BoundDevice, changes: DeviceChange[]): DeviceCommand {
  const { yardId, deviceId } = device.binding
  const changed = changes.map((change) => findDevice(call, yardId, change.deviceId))
  const delivery = startDelivery(call, [device, ...changed])
  const command = { ...delivery, id: randomUUID(), yardId, deviceId, changes, isCarriedOut: false }
  call.world.commands.push(command)
  return command
}

export function carryOutDueCommands({ commands, devices }: World, now: number) {
  for (const command of commands) {
    if (command.isCarriedOut || now < command.settlesAt) continue
    command.isCarriedOut = true
    if (command.outcome !== 'succeeded') continue
    for (const { deviceId, state } of command.changes) {
      const device = devices.find(({ binding }) => binding?.deviceId === deviceId)
      if (!device) continue
      Object.assign(device.state, state)
      device.stateVersion += 1
      device.observedAt = isoTime(command.settlesAt)
    }
  }
}
