/*
 * Asks for a name and adds an area to the open garden. The typed text is trimmed and checked in
 * create, then handed to the function from useAreaCreation, which picks the cloud or the local
 * garden by sign-in state. One action runs the work and tells the button when it is busy.
 */
import { useState } from 'react'
import { Keyboard } from 'react-native'
import { useTx } from '../../i18n'
import { useCorvaneStore } from '../../state/account'
import { useGarden, useGardenStore, useMayControl } from '../../state/garden'
import { useToast } from '../../state/toast'
import { BottomSheet, Field, PrimaryButton, stillMissing, ViewOnlyNotice } from '../../ui'
import { useOneAction, useRunning } from '../one-action'

type NewAreaSheetProps = { visible: boolean; onClose: () => void }

export function NewAreaSheet({ visible, onClose }: NewAreaSheetProps) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const areas = useGarden((garden) => garden.activeYard.areas)
  const mayControl = useMayControl()
  const createArea = useAreaCreation()
  const action = useOneAction()
  const isCreating = useRunning(action, Boolean)
  const [typed, setTyped] = useState('')
  const name = typed.trim()

  function create() {
    // The keyboard's done key calls this as well, so the button's disabled state alone wouldn't
    // stop an empty name or a user who may not control.
    if (!name || !mayControl) return
    // The comparison is exact after trimming: with Patio in the list, ' Patio ' is refused but
    // 'patio' goes through.
    if (areas.includes(name)) return notify(t('yards.areaExists'), { variant: 'warning' })
    const work = async (isStillHere: () => boolean) => {
      // If this throws, nothing below runs, so the sheet keeps the typed name for another try.
      await createArea(name)
      if (!isStillHere()) return
      notify(t('yards.areaCreated'))
      setTyped('')
      onClose()
    }
    Keyboard.dismiss()
    action.run(true, work, { fallbackMessage: t('yards.areaCreateFailed'), isMissedElsewhere: true })
  }

  return (
    <BottomSheet
      visible={visible}
      title={t('yards.newArea')}
      subtitle={t('yards.areaHint')}
      onClose={onClose}
    >
      {!mayControl && <ViewOnlyNotice title={t('yards.guestReadonly')} />}
      <Field
        label={t('yards.areaName')}
        placeholder={t('yards.areaPlaceholder')}
        maxLength={100}
        returnKeyType="done"
        value={typed}
        onChangeText={setTyped}
        onSubmitEditing={create}
      />
      <PrimaryButton
        label={t(isCreating ? 'common.saving' : 'yards.createArea')}
        isRunning={isCreating}
        disabled={!mayControl}
        whyNot={mayControl && stillMissing(!name && t('yards.areaName'))}
        onPress={create}
      />
    </BottomSheet>
  )
}

function useAreaCreation() {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  return async (name: string) => {
    // Both stores are read when the area is created, not when the sheet is rendered, so the garden
    // open at that moment gets it.
    const { authStatus, createArea } = account.getState()
    const { activeYard, updateYard } = garden.getState()
    if (authStatus === 'signed-in') await createArea(activeYard.id, name)
    else updateYard({ areas: [...activeYard.areas, name] })
  }
}
