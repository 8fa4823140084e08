// The way between the phones and the backend: answers take their time, overtake each other and get lost.

import { carryOutDueCommands } from '../cloud/devices/deliveries'
import type { openCloud } from '../cloud/server'
import { currentLife, outside } from './simulated-time'
import type { Random } from './story'

/** "losing" loses requests and answers alike, "silent" lets nobody hear that there is no way through. */
export const networkKinds = ['good', 'slow', 'losing', 'silent', 'none'] as const

/** What a cloud does that is out for hours: it never answers, or something before it has words of its own. */
export const outages = ['hanging', 'answers 401', 'answers 500', 'answers a page'] as const
type Outage = (typeof outages)[number]

/** A cloud that answers everything, but needs so long for it. */
export const tiredClouds = ['needs 1 s', 'needs 3 s', 'needs 9 s'] as const

export type NetworkKind = (typeof networkKinds)[number] | (typeof tiredClouds)[number] | Outage

const isOutage = (kind: NetworkKind): kind is Outage => outages.some((outage) => outage === kind)

function answerOf(outage: Outage): Response {
  if (outage === 'answers a page') {
    const headers = { 'content-type': 'text/html' }
    return new Response('<html>Welcome to our Wi-Fi</html>', { headers })
  }
  return Response.json({ message: 'No' }, { status: outage === 'answers 401' ? 401 : 500 })
}

/** Each way, in milliseconds. */
const travelMs: Record<Exclude<NetworkKind, Outage>, [least: number, most: number]> = {
  good: [20, 150],
  slow: [200, 4_000],
  losing: [20, 600],
  silent: [0, 0],
  none: [0, 0],
  'needs 1 s': [400, 600],
  'needs 3 s': [1_400, 1_600],
  'needs 9 s': [4_300, 4_700],
}

const lossShare = 0.3

type Cloud = ReturnType<typeof openCloud>

/** Each phone asks at an address of its own, by which its network is found. Gives the function that ends it. */
export function connectPhones(cloud: Cloud, networkOf: (host: string) => NetworkKind, random: Random) {
  const realFetch = globalThis.fetch
  const carryOut = () => carryOutDueCommands(cloud.world, Date.now())

  globalThis.fetch = (input, init = {}) => {
    const { hostname, pathname, search } = new URL(String(input))
    const phone = currentLife()
    const travel = () => {
      const network = networkOf(hostname)
      const kind = isOutage(network) ? 'silent' : network
      const isLost = kind === 'silent' || kind === 'none' || (kind === 'losing' && random.chance(lossShare))
      return { ms: random.between(...travelMs[kind]), isLost, isHeard: kind === 'none' || random.chance(0.5) }
    }

    return new Promise((resolve, reject) => {
      init.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      const arrive = (ms: number, answer: () => void) => {
        const plan = () => setTimeout(answer, ms)
        if (phone) phone.live(plan)
        else plan()
      }
      const fail = () => reject(new TypeError('fetch failed'))
      const lose = ({ ms, isHeard }: { ms: number; isHeard: boolean }) => {
        if (isHeard) arrive(ms, fail)
      }

      const network = networkOf(hostname)
      if (network === 'hanging') return
      if (isOutage(network)) return arrive(100, () => resolve(answerOf(network)))
      const there = travel()
      if (there.isLost) return lose(there)
      const reach = () => {
        const request = {
          method: init.method ?? 'GET',
          url: pathname + search,
          headers: { ...Object.fromEntries([...new Headers(init.headers)]), host: hostname },
        }
        carryOut()
        const answer = cloud.receive(request, typeof init.body === 'string' ? init.body : '')
        // Commands reach their devices also when nobody asks any more.
        const isAnyOnItsWay = cloud.world.commands.some(({ isCarriedOut }) => !isCarriedOut)
        if (isAnyOnItsWay) setTimeout(carryOut, cloud.switches.delayMs + 1)
        const back = travel()
        if (answer === 'silent') return
        if (answer === 'closed') return arrive(back.ms, fail)
        if (back.isLost) return lose(back)
        const { status, json } = answer
        const body = json === undefined ? null : JSON.stringify(json)
        const headers = { 'content-type': 'application/json', date: new Date().toUTCString() }
        arrive(back.ms, () => resolve(new Response(body, { status, headers })))
      }
      outside(() => setTimeout(reach, there.ms))
    })
  }
  return () => {
    globalThis.fetch = realFetch
  }
}
