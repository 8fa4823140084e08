/*
 * Supplies one Chinese hint on what installing covers.
 */
import type { Catalog } from '../message-key'

export const members: Catalog['members'] = {
  installHint: '配网、升级固件和设置灯带长度',
}
