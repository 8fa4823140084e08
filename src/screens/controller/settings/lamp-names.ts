type Named = { name: string }

/** Lamps of one model all come with its name: a number tells them apart, also from those that are known already. */
export function withNamesOfTheirOwn<Lamp extends Named>(
  lamps: readonly Lamp[],
  known: readonly Named[],
): Lamp[] {
  const taken = new Set(known.map(({ name }) => name))
  return lamps.map((lamp) => {
    const model = lamp.name.trim()
    let name = model
    for (let number = 2; taken.has(name); number += 1) name = `${model} ${number}`
    taken.add(name)
    return { ...lamp, name }
  })
}
