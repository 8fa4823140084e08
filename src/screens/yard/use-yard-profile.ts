/*
 * Drives the form for a garden's name, address and time zone: it joins the stored profile, the
 * shared field editing, the guard for unsaved changes and the save action. Fields are read from
 * and sent to the cloud, or to the local garden store when a demo build has no account configured.
 * The screen gets the garden, the fields, the saving state and save.
 */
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
import { sharedYardProfile, type YardProfile } from './yard-input'

/** The open garden's name, address and time zone while somebody changes them. */
export function useYardProfile(goBack: () => void) {
  const t = useTx()
  const report = useErrorFeedback()
  const notify = useToast((toasts) => toasts.notify)
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const yard = useGarden(({ activeYard }) => activeYard)
  // The form's names differ from the garden's: address is its location and timeZone its timezone.
  // The local send below maps them back.
  const stored: YardProfile = { name: yard.name, address: yard.location, timeZone: yard.timezone }
  // False only when demo gardens are shown and the account is 'unconfigured'; a build without demo
  // gardens counts as in the cloud.
  const isInCloud = !SHOW_DEMO_GARDENS || account.getState().authStatus !== 'unconfigured'
  // Kept in state so that one tracker serves all renders of the form.
  const [requests] = useState(() => createIdempotentRequestTracker())

  const fields = useSharedFields<YardProfile>({
    ...sharedYardProfile({
      ...{ yardId: yard.id, stored, requests },
      account: account.getState(),
      client: getCorvaneClient,
    }),
    ...(!isInCloud && {
      // Spread after the cloud's versions, so these two replace them. In the cloud the spread
      // value is false and adds nothing.
      readNewest: async () => stored,
      send: async ({ name, address: location, timeZone: timezone }) =>
        garden.getState().updateYard({ name, location, timezone }),
    }),
    words: {
      name: [t('yards.name')],
      address: [t('yards.address')],
      timeZone: [
        t('yards.timezone'),
        (zone) => commonTimezones(t).find(({ value }) => value === zone)?.label ?? zone,
      ],
    },
  })
  const action = useYardFormScope(account.getState().accountId, yard.id)
  const isSaving = useRunning(action, Boolean)
  // A running save lifts the guard, since its changes are already on their way.
  const leaveSettled = useUnsavedWork(fields.isChanged && !isSaving)

  function save() {
    // Read at the moment of saving, because the user may have signed out since the last render.
    const { accountId, authStatus } = account.getState()
    if (isInCloud && (authStatus !== 'signed-in' || !accountId)) return report(new Error('unauthenticated'))
    Keyboard.dismiss()
    const work = async (isStillHere: () => boolean) => {
      const isSaved = await fields.save()
      // When the save doesn't go through or the user has moved on, there is no success message and
      // no going back.
      if (!isSaved || !isStillHere()) return
      notify(t('yards.profileSaved'))
      leaveSettled(goBack)
    }
    action.run(true, work, { fallbackMessage: t('yards.saveFailed'), isMissedElsewhere: true })
  }

  return { yard, fields, isSaving, save }
}
