/** The form in which peripheral and driver ids are compared. */
export const normalizeBleId = (id: string) => id.trim().toLowerCase()

export const sameBleId = (first: string, second: string) => normalizeBleId(first) === normalizeBleId(second)
