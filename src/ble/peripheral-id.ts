/** The form in which peripheral and driver ids are compared. */
export const normalizeBleId = (id: string) => id.trim().toLowerCase()
