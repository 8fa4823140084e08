// The protocol's enumerations are tables from name to code.

export function findCodeName<Name extends string>(
  codes: Readonly<Record<Name, number>>,
  code: number,
): Name | null {
  // Where two names share a code, the first in the table's key order is given.
  for (const name in codes) if (codes[name] === code) return name
  return null
}

export function codeName<Name extends string>(
  codes: Readonly<Record<Name, number>>,
  code: number,
  what: string,
): Name {
  const name = findCodeName(codes, code)
  // For codes that must be known; `findCodeName` leaves the unknown to its caller.
  if (name === null) throw new RangeError(`Unknown ${what}: ${code}`)
  return name
}

export function nameCode<Name extends string>(
  codes: Readonly<Record<Name, number>>,
  name: Name,
  what: string,
): number {
  // Own keys only, so an inherited name such as 'toString' is refused.
  if (!Object.hasOwn(codes, name)) throw new RangeError(`Unknown ${what}: ${name}`)
  return codes[name]
}
