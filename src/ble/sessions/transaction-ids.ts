/** Gives each operation the id under which the phone can cancel it. */
export type NextTransactionId = (generation: number, label: string) => string

export function createTransactionIds(): NextTransactionId {
  let sequence = 0
  return (generation, label) => {
    sequence += 1
    return `garden-ble-${generation}-${sequence}-${label.replace(/[^\w-]/g, '').slice(0, 24) || 'op'}`
  }
}
