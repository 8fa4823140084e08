// The order in which a scene or a light group runs: devices side by side, but each device's commands one after
// another, as they were given.

import type { Command } from './commands'
import type { CommandTarget } from './device-command'

export type RequestedCommand = Command & { target: CommandTarget }

/** The lower number runs first. */
export type CommandPriority = (command: RequestedCommand) => number

type CommandLane = {
  deviceId: string
  priority: number
  items: { position: number; command: RequestedCommand }[]
}

/** One priority ends before the next begins. The results come in the order of the commands. */
export async function runInLanes<Result>(
  commands: readonly RequestedCommand[],
  run: (command: RequestedCommand) => Promise<Result>,
  { concurrency, priority }: { concurrency: number; priority: CommandPriority },
): Promise<Result[]> {
  const results: Result[] = []
  const lanes = formLanes(commands, priority)
  const priorities = new Set(lanes.map((lane) => lane.priority))

  for (const current of [...priorities].sort((a, b) => a - b)) {
    const sameLanes = lanes.filter((lane) => lane.priority === current)
    // All workers draw from this one iterator, so each lane is run once.
    const waitingLanes = sameLanes.values()
    const work = async () => {
      for (const { items } of waitingLanes) {
        for (const { position, command } of items) results[position] = await run(command)
      }
    }
    await Promise.all(Array.from({ length: Math.min(concurrency, sameLanes.length) }, work))
  }
  return results
}

function formLanes(commands: readonly RequestedCommand[], priority: CommandPriority): CommandLane[] {
  const lanes = new Map<string, CommandLane>()
  for (const [position, command] of commands.entries()) {
    const { deviceId } = command.target
    const lane = lanes.get(deviceId) ?? { deviceId, priority: finitePriority(priority(command)), items: [] }
    lane.items.push({ position, command })
    lanes.set(deviceId, lane)
  }
  return [...lanes.values()]
}

const finitePriority = (priority: number) => (Number.isFinite(priority) ? priority : 0)
