import { useState } from 'react'
import { Keyboard } from 'react-native'
import { createIdempotentRequestTracker, getCorvaneClient } from '../../cloud'
import { useTx } from '../../i18n'
import { SHOW_DEMO_GARDENS } from '../../platform/build-flags'
import { useCorvaneStore } from '../../state/account'
import { useGarden, useGardenStore } from '../../state/garden'
import { useToast } from '../../state/toast'
import { useErrorFeedback } from '../../ui'
import { useRunning } from '../one-action'
import { useUnsavedWork } from '../unsaved-work'
import { useSharedFields } from '../use-shared-fields'
import { commonTimezones } from './time-zones'
import { useYardFormScope } from './use-yard-form-scope'
import { createCloudYardUpdateInput, isProfileComplete, profileOf, type YardProfile } from './yard-input'

/** The open garden's name, address and time zone while somebody changes them. */
export function useYardProfile(goBack: () => void) {
  const t = useTx()
  const report = useErrorFeedback()
  const notify = useToast((toasts) => toasts.notify)
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const yard = useGarden(({ activeYard }) => activeYard)
  const stored: YardProfile = { name: yard.name, address: yard.location, timeZone: yard.timezone }
  const isInCloud = !SHOW_DEMO_GARDENS || account.getState().authStatus !== 'unconfigured'
  const [requests] = useState(() => createIdempotentRequestTracker())

  const fields = useSharedFields<YardProfile>({
    stored,
    readNewest: async () => (isInCloud ? profileOf(await getCorvaneClient().yards.get(yard.id)) : stored),
    words: {
      name: [t('yards.name')],
      address: [t('yards.address')],
      timeZone: [
        t('yards.timezone'),
        (zone) => commonTimezones(t).find(({ value }) => value === zone)?.label ?? zone,
      ],
    },
    canSave: isProfileComplete,
    // What is sent from here on changes another state of the garden, so it's another request.
    onNews: requests.clear,
  })
  const action = useYardFormScope(account.getState().accountId, yard.id)
  const isSaving = useRunning(action, Boolean)
  const leaveSettled = useUnsavedWork(fields.isChanged && !isSaving)

  async function send(profile: YardProfile) {
    const { accountId, updateYard } = account.getState()
    if (isInCloud) {
      await updateYard(yard.id, createCloudYardUpdateInput(requests, profile, accountId, yard.id))
      requests.clear()
    } else {
      const { name, address: location, timeZone: timezone } = profile
      garden.getState().updateYard({ name, location, timezone })
    }
  }

  function save() {
    const { accountId, authStatus } = account.getState()
    if (isInCloud && (authStatus !== 'signed-in' || !accountId)) return report(new Error('unauthenticated'))
    Keyboard.dismiss()
    const work = async (isStillHere: () => boolean) => {
      const isSaved = await fields.save(send)
      if (!isSaved || !isStillHere()) return
      notify(t('yards.profileSaved'))
      leaveSettled(goBack)
    }
    action.run(true, work, { fallbackMessage: t('yards.saveFailed'), isMissedElsewhere: true })
  }

  return { yard, fields, isSaving, save }
}
