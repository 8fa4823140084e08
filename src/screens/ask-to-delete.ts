// Before something is deleted for good, the user is asked. Where somebody else has changed it meanwhile, they are asked once
// more, about what it's now.

import { tx } from '../i18n'
import type { ShowDialog } from '../platform/dialog'
import type { Work } from './create-one-action'

type Deletion<Thing> = {
  title: string
  /** Carries out what `remove` begins, as a turn of the screen. */
  run: (work: Work) => unknown
  /** Gives null once it's gone, and what somebody else has made of it meanwhile where it's still there. */
  remove: (seen: Thing) => Promise<Thing | null>
  /** What somebody else has made of it, in a few words. */
  factsOf: (changed: Thing) => readonly string[]
  /** Only for those who are still here. */
  onDeleted: () => void
  showDialog: ShowDialog
}

export function askToDelete<Thing extends { name: string }>(
  seen: Thing,
  message: string,
  deletion: Deletion<Thing>,
): void {
  const { title, run, remove, factsOf, onDeleted, showDialog } = deletion
  const work: Work = async (isStillHere, isSameGarden) => {
    const changed = await remove(seen)
    if (!changed) return isStillHere() && onDeleted()
    // Also whoever has left the screen takes it for deleted.
    if (!isSameGarden()) return
    const content = factsOf(changed).join(' · ')
    askToDelete(changed, tx('feedback.deleteChanged', { name: changed.name, content }), deletion)
  }
  showDialog({
    title,
    message,
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('common.delete'), style: 'destructive', onPress: () => void run(work) },
    ],
  })
}
