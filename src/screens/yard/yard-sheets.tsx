// What the garden's hub asks about before it happens. Both change which garden is open or whose it is, so the sheets keep
// the one that they were opened for.

import { ArrowCounterClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowCounterClockwise'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useTx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useGarden } from '../../state/garden'
import { useToast } from '../../state/toast'
import { IrrigationGoesOn } from '../irrigation-goes-on'
import { useOneAction, useRunning } from '../one-action'
import { useStillHere } from '../still-here'
import { TypedNameSheet } from './typed-name-sheet'

type SheetProps = { visible: boolean; id: string; name: string; onClose: () => void }

/**
 * `onDeleted` is for what follows a removal, such as leaving the screen. Closing the sheet without
 * removing anything calls `onClose` alone.
 */
type DeleteYardSheetProps = SheetProps & { hasIrrigation: boolean; onDeleted: () => void }

export function DeleteYardSheet(props: DeleteYardSheetProps) {
  const { visible, id, name, hasIrrigation, onClose, onDeleted } = props
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const removeYard = useCorvane((account) => account.removeYard)
  // The check is tied to the account, because removing the garden can itself change which one is
  // open, and the sheet still has to report and close after that.
  const action = useOneAction(useStillHere('account'))

  function remove() {
    const work = async (isStillHere: () => boolean) => {
      // A rejection ends `work` here, so the sheet isn't closed and `onDeleted` isn't called.
      await removeYard(id)
      // The user may have gone elsewhere during the request. The garden is removed all the same,
      // but a late answer must not close or move anything on another screen.
      if (!isStillHere()) return
      notify(t('yards.deleted'))
      // Closes first, then hands over to the caller, whose `onDeleted` can rely on the sheet
      // having been told to go.
      onClose()
      onDeleted()
    }
    action.run(true, work, { fallbackMessage: t('yards.deleteFailed'), isMissedElsewhere: true })
  }

  return (
    <TypedNameSheet
      visible={visible}
      title={t('yards.deleteYard')}
      subtitle={t('yards.deleteImpact')}
      icon={TrashIcon}
      question={t('yards.confirmDeleteNamed', { name })}
      body={t('yards.confirmDeleteHint')}
      label={t('yards.name')}
      name={name}
      asksAtOnce
      action={t('yards.confirmDelete')}
      runningAction={t('yards.deleting')}
      isRunning={useRunning(action, Boolean)}
      onConfirm={remove}
      onClose={onClose}
    >
      {hasIrrigation && <IrrigationGoesOn />}
    </TypedNameSheet>
  )
}

/** `id` is the handover's, `name` the garden's at that time. */
export function RevokeHandoverSheet({ visible, id, name, onClose }: SheetProps) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const revokeOwnership = useGarden((garden) => garden.revokeOwnership)
  // Gets no account check, unlike the removal above, and leaves the question of still being here
  // to what `useOneAction` does by itself.
  const action = useOneAction()

  function revoke() {
    // Same order as for a removal: wait for the answer, ask whether the user is still here, and
    // only then report and close. Nothing has to follow, since the garden itself stays.
    const work = async (isStillHere: () => boolean) => {
      await revokeOwnership(id, name)
      if (!isStillHere()) return
      notify(t('delivery.revoked'))
      onClose()
    }
    action.run(true, work, { fallbackMessage: t('delivery.revokeFailed'), isMissedElsewhere: true })
  }

  return (
    <TypedNameSheet
      visible={visible}
      title={t('delivery.revokeTitle')}
      icon={ArrowCounterClockwiseIcon}
      kind="primary"
      question={name}
      body={t('delivery.rolesOnly')}
      label={t('delivery.typeName')}
      name={name}
      action={t('delivery.confirmRevoke')}
      runningAction={t('delivery.revoking')}
      isRunning={useRunning(action, Boolean)}
      onConfirm={revoke}
      onClose={onClose}
    />
  )
}
