import { tx } from '../i18n'
import type { ToastState } from '../state/toast'

/** Guests look at everything. Those who tap a control all the same are told why nothing happens. */
export const refuseGuest = (notify: ToastState['notify']) =>
  notify(tx('home.guestViewOnly'), { variant: 'info' })
