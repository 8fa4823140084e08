/** What moves by itself does so in rounds, everything on a screen together. */
export const round = {
  ms: 1600,
  /** Where it stands for those who want less movement, from 0 to 1: every effect gives light there. */
  stillAt: 0.4,
}
