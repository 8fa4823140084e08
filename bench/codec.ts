// The light strip's codec beside matter.js's. Both get the same bytes and the same tree of values, and neither asks
// whether a value is what the light expects there.

import { deepStrictEqual } from 'node:assert'
import { TlvAny } from '@matter/types'
import { type TlvNode, tlv } from '../src/light-protocol/qel/tlv'
import { decodeTlv, encodeTlv } from '../src/light-protocol/qel/tlv-bytes'
import { tellGoal } from './goals'

const colors = new Uint8Array(24).fill(7)

const payloads: Record<string, TlvNode> = {
  'a switch': tlv.struct([tlv.uint(1, 0), tlv.uint(6, 1), tlv.uint(0xfffc, 2), tlv.bool(true, 3)]),
  'a name': tlv.struct([tlv.uint(1, 0), tlv.utf8('Luces del jardín, junto a la piscina', 1)]),
  'a row of numbers': tlv.array(Array.from({ length: 60 }, (_, index) => tlv.uint(index ** 5))),
  'a recipe': tlv.struct([
    tlv.uint(1, 0),
    tlv.array(
      Array.from({ length: 12 }, (_, effect) =>
        tlv.struct([tlv.uint(effect, 0), tlv.bytes(colors, 1), tlv.uint(300 + effect, 2)]),
      ),
      1,
    ),
    tlv.utf8('Path strip', 2),
  ]),
  'a picture': tlv.struct([tlv.uint(1, 0), tlv.bytes(new Uint8Array(2000).fill(7), 1)]),
}

function main() {
  console.log("The light strip's codec beside matter.js's")
  for (const [name, node] of Object.entries(payloads)) {
    const bytes = encodeTlv(node)
    const stream = TlvAny.decode(bytes)
    deepStrictEqual(TlvAny.encode(stream), bytes)
    deepStrictEqual(decodeTlv(bytes), node)
    tell(`write ${name}`, [() => encodeTlv(node), () => TlvAny.encode(stream)])
    tell(`read ${name}`, [() => decodeTlv(bytes), () => TlvAny.decode(bytes)])
  }
}

type Work = () => unknown

function tell(what: string, [ours, theirs]: [ours: Work, theirs: Work]) {
  // In turn and in short rounds: the best of many is undisturbed also on a busy machine.
  let [ourBest, theirBest] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (let round = 0; round < 60; round++) {
    ourBest = Math.min(ourBest, measureMs(ours))
    theirBest = Math.min(theirBest, measureMs(theirs))
  }
  const speed = theirBest / ourBest
  tellGoal(what, `${speed.toFixed(1)} times as fast`, { goal: 'at least 3', isMet: speed >= 3 })
}

function measureMs(work: Work): number {
  const startedAt = performance.now()
  for (let index = 0; index < 1000; index++) work()
  return performance.now() - startedAt
}

main()
