/*
 * Supplies the Chinese name shown for a user without further detail.
 */
import type { Catalog } from '../message-key'

export const me: Catalog['me'] = {
  corvaneUser: 'Tidro Rudidev 用户',
}
