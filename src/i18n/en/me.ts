/**
 * Holds a single English label for a user, with no placeholder to fill.
 */
export const me = {
  corvaneUser: 'Tidro Rudidev user',
}
