/*
 * Holds a single Spanish label for a user, without placeholders.
 */
import type { Catalog } from '../message-key'

export const me: Catalog['me'] = {
  corvaneUser: 'Usuario de Tidro Rudidev',
}
