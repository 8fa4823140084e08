// The light strip's codec beside matter.js's, on equal payloads.

import {
  TlvArray,
  TlvBoolean,
  TlvByteString,
  TlvField,
  TlvObject,
  TlvString,
  TlvUInt8,
  TlvUInt16,
  TlvUInt32,
} from '@matter/types'
import { tlv } from '../src/light-protocol/qel/tlv'
import { decodeTlv, encodeTlv } from '../src/light-protocol/qel/tlv-bytes'
import { tellGoal } from './goals'

const attribute = TlvObject({
  endpoint: TlvField(0, TlvUInt8),
  cluster: TlvField(1, TlvUInt32),
  item: TlvField(2, TlvUInt32),
  on: TlvField(3, TlvBoolean),
})
const unit = TlvObject({
  effect: TlvField(0, TlvUInt8),
  colors: TlvField(1, TlvByteString),
  speed: TlvField(2, TlvUInt16),
})
const recipe = TlvObject({
  loop: TlvField(0, TlvUInt8),
  units: TlvField(1, TlvArray(unit)),
  name: TlvField(2, TlvString),
})

const attributeValue = { endpoint: 1, cluster: 6, item: 0xfffc, on: true }
const colors = new Uint8Array(24).fill(7)
const units = Array.from({ length: 12 }, (_, effect) => ({ effect, colors, speed: 300 + effect }))
const recipeValue = { loop: 1, units, name: 'Path strip' }

const attributeNode = () =>
  tlv.struct([tlv.uint(1, 0), tlv.uint(6, 1), tlv.uint(0xfffc, 2), tlv.bool(true, 3)])
const recipeNode = () =>
  tlv.struct([
    tlv.uint(1, 0),
    tlv.array(
      units.map(({ effect, speed }) =>
        tlv.struct([tlv.uint(effect, 0), tlv.bytes(colors, 1), tlv.uint(speed, 2)]),
      ),
      1,
    ),
    tlv.utf8('Path strip', 2),
  ])

function main() {
  console.log("The light strip's codec beside matter.js's")
  tell('attribute', 100_000, {
    encode: [() => encodeTlv(attributeNode()), () => attribute.encode(attributeValue)],
    decode: [() => decodeTlv(encodedAttribute), () => attribute.decode(encodedAttribute)],
  })
  tell('recipe', 10_000, {
    encode: [() => encodeTlv(recipeNode()), () => recipe.encode(recipeValue)],
    decode: [() => decodeTlv(encodedRecipe), () => recipe.decode(encodedRecipe)],
  })
}

const encodedAttribute = encodeTlv(attributeNode())
const encodedRecipe = encodeTlv(recipeNode())

type Work = () => unknown

function tell(what: string, times: number, pairs: Record<string, [ours: Work, theirs: Work]>) {
  for (const [direction, [ours, theirs]] of Object.entries(pairs)) {
    const speed = bestMs(theirs, times) / bestMs(ours, times)
    tellGoal(`${direction} ${what}`, `${speed.toFixed(1)} times as fast`, {
      goal: 'at least 3',
      isMet: speed >= 3,
    })
  }
}

function bestMs(work: Work, times: number): number {
  let best = Number.POSITIVE_INFINITY
  for (let round = 0; round < 7; round++) {
    const startedAt = performance.now()
    for (let index = 0; index < times; index++) work()
    best = Math.min(best, performance.now() - startedAt)
  }
  return best
}

main()
