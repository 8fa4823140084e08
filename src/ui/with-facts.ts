/** For an element whose label says what a press does: screen readers get it in place of the texts, so it tells them too. */
export const withFacts = (label: string, ...facts: readonly (string | null | undefined | false)[]) =>
  [label, ...facts].filter(Boolean).join(', ')
