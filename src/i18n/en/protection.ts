/**
 * English wording for a garden protected after handover. The 24 hours are written into the
 * sentence, so a different undo period needs a new text.
 */
export const protection = {
  active: 'Protected',
  alertTitle: 'Protected after handover',
  cannotMembers: "Members can't be changed while the garden is protected.",
  cannotDeliver: "This garden can't be handed over again while it is protected.",
  immediate: 'Takes effect at once. You can undo it within 24 hours.',
}
