/**
 * Waits on a plain timer; zero or less sets none.
 */
export const delay = async (ms: number) => {
  if (ms > 0) await new Promise((resolve) => setTimeout(resolve, ms))
}
