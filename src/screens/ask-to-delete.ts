import { tx } from '../i18n'
import { showDialog } from '../platform/dialog'

type Question = { title: string; message: string; onDelete: () => void }

/** Before something is deleted for good. */
export const askToDelete = ({ title, message, onDelete }: Question) =>
  showDialog({
    title,
    message,
    buttons: [
      { text: tx('common.cancel'), style: 'cancel' },
      { text: tx('common.delete'), style: 'destructive', onPress: onDelete },
    ],
  })

/** What the question says once more, where somebody else has changed it meanwhile. `facts` are of what it's now. */
export const changedMeanwhile = (name: string, facts: readonly string[]) =>
  tx('feedback.deleteChanged', { name, content: facts.join(' · ') })
