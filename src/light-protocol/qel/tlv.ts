// Matter TLV values as the light's data model uses them: each a kind, perhaps a context tag, and a value or
// children.

import { assertIntegerInRange } from '../bytes'

type Tagged = { tag: number | null }

type TlvContainer = Tagged & { kind: 'struct' | 'array'; children: readonly TlvNode[] }
export type TlvNode =
  | TlvContainer
  | (Tagged & { kind: 'uint' | 'int'; value: number })
  | (Tagged & { kind: 'bool'; value: boolean })
  | (Tagged & { kind: 'utf8'; value: string })
  | (Tagged & { kind: 'bytes'; value: Uint8Array })
  | (Tagged & { kind: 'null' })

/** What a light tells about an attribute or a command: its value, or the status with which it refuses. */
export type QelValue = TlvNode | { kind: 'status'; value: number }

type MaybeValue = QelValue | null | undefined

export class QelStatusError extends Error {
  override name = 'QelStatusError'
  readonly status: number

  constructor(status: number) {
    super(`qel_status_error:${status}`)
    this.status = status
  }
}

/** Members of a struct have a tag, elements of an array have none. */
export const tlv = {
  struct: (children: readonly TlvNode[], tag: number | null = null): TlvNode => ({
    kind: 'struct',
    tag,
    children,
  }),
  array: (children: readonly TlvNode[], tag: number | null = null): TlvNode => ({
    kind: 'array',
    tag,
    children,
  }),
  uint(value: number, tag: number | null = null): TlvNode {
    assertIntegerInRange('uint', value, 0, Number.MAX_SAFE_INTEGER)
    return { kind: 'uint', tag, value }
  },
  int(value: number, tag: number | null = null): TlvNode {
    assertIntegerInRange('int', value, Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER)
    return { kind: 'int', tag, value }
  },
  bool: (value: boolean, tag: number | null = null): TlvNode => ({ kind: 'bool', tag, value }),
  utf8: (value: string, tag: number | null = null): TlvNode => ({ kind: 'utf8', tag, value }),
  bytes: (value: Uint8Array, tag: number | null = null): TlvNode => ({ kind: 'bytes', tag, value }),
  null: (tag: number | null = null): TlvNode => ({ kind: 'null', tag }),
} as const

/** The member of a struct with that tag, or null. */
export function field(node: MaybeValue, tag: number): TlvNode | null {
  if (node?.kind !== 'struct') return null
  return node.children.find((child) => child.tag === tag) ?? null
}

export function children(node: MaybeValue, kind: TlvContainer['kind']): readonly TlvNode[] {
  if ((node?.kind === 'struct' || node?.kind === 'array') && node.kind === kind) return node.children
  return refuse(node, kind)
}

export function uint(node: MaybeValue): number {
  return node?.kind === 'uint' ? node.value : refuse(node, 'uint')
}

export function signed(node: MaybeValue): number {
  return node?.kind === 'int' ? node.value : refuse(node, 'int')
}

export function boolean(node: MaybeValue): boolean {
  return node?.kind === 'bool' ? node.value : refuse(node, 'bool')
}

export function octets(node: MaybeValue): Uint8Array {
  return node?.kind === 'bytes' ? node.value : refuse(node, 'bytes')
}

function refuse(node: MaybeValue, expected: TlvNode['kind']): never {
  if (node?.kind === 'status') throw new QelStatusError(node.value)
  throw new Error(`qel_value_invalid:${expected}`)
}
