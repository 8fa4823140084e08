import { tx } from '../i18n'
import type { ShowDialog } from '../platform/dialog'

/** Before somebody leaves behind what they made and didn't save. */
export const askToDiscard = (showDialog: ShowDialog, onDiscard: () => void) =>
  showDialog({
    title: tx('common.discardTitle'),
    buttons: [
      { text: tx('common.keepEditing'), style: 'cancel' },
      { text: tx('common.discard'), style: 'destructive', onPress: onDiscard },
    ],
  })
