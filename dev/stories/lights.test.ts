import { stripPower } from '../../src/state/devices/strips'
import { inGarden, type Name, names } from './garden'
import { type NetworkKind, networkKinds } from './network'
import { time } from './simulated-time'
import { tellStories } from './story'

type Step =
  | { do: 'switch'; who: Name; strip: number; on: boolean }
  | { do: 'network'; who: Name; is: NetworkKind }
  | { do: 'wait'; ms: number }

tellStories<Step>('lights', {
  nextStep(random) {
    const who = random.oneOf(names)
    if (random.chance(0.5)) return { do: 'switch', who, strip: random.between(0, 1), on: random.chance(0.5) }
    if (random.chance(0.4)) return { do: 'network', who, is: random.oneOf(networkKinds) }
    return { do: 'wait', ms: random.oneOf([10, 300, 2_000, 15_000]) }
  },

  play: (steps, random) =>
    inGarden(random, async ({ phones, strips }) => {
      for (const step of steps) {
        if (step.do === 'wait') await time.pass(step.ms)
        else if (step.do === 'network') phones[step.who].setNetwork(step.is)
        else {
          const { hub } = phones[step.who].app
          const strip = strips[step.strip]
          const deviceId = hub
            .getState()
            .devices.find(({ cloudDeviceId }) => cloudDeviceId === strip?.deviceId)?.id
          if (!deviceId) return `${step.who} has no ${strip?.name}`
          phones[step.who].begin(() =>
            hub.getState().execute({ deviceId }, 'light.power.set', { on: step.on }),
          )
          await time.pass(1)
        }
      }
      for (const name of names) phones[name].setNetwork('good')
      await time.pass(180_000)
      for (const name of names) await phones[name].visit()
      for (const name of names) {
        const { hub, runtimeStore } = phones[name].app
        for (const strip of strips) {
          const id =
            hub.getState().devices.find(({ cloudDeviceId }) => cloudDeviceId === strip.deviceId)?.id ?? ''
          const shown = stripPower(hub.getState(), runtimeStore.getState(), id)
          const isOn = strip.strip.state.isOn
          if (shown !== isOn) return `${name} sees ${strip.name} as ${shown}, it is ${isOn}`
        }
      }
      return null
    }),
})
