/**
 * English wording for taking a garden back after handover: the question, the busy, done and failed
 * states, and the prompt to type the garden's name. That prompt asks for the name used at
 * handover, so a later rename doesn't change what must be typed.
 */
export const delivery = {
  revoke: 'Take the garden back',
  revokeTitle: 'Take the garden back?',
  revokeFailed: "Couldn't take the garden back",
  revoking: 'Taking it back…',
  confirmRevoke: 'Take back',
  revoked: 'The garden is yours again',
  typeName: 'Type the name the garden had at handover',
  rolesOnly: 'Only the roles are restored. Other changes stay.',
}
