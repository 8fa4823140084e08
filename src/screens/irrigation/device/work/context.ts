// What every piece of work on one controller is given.

import type { CommandParameters, CommandReceipt, IrrigationAction } from '../../../../device-control'
import type { DeviceHub } from '../../../../device-hub'
import { type MessageKey, tx } from '../../../../i18n'
import type { TidroRepository, TidroSettingsField } from '../../../../irrigation'
import type { Readable } from '../../../../state/active-workspace'
import type { ReportError } from '../../../../state/error-feedback'
import { isSilence } from '../../../../state/silent-strip'
import type { ToastState } from '../../../../state/toast'
import { isSame } from '../../../merge-edits'
import { runtimeZoneIsOpen, zoneIsUncertain } from '../../rules'
import {
  friendlyError,
  receiptMessage,
  receiptSucceeded,
  type TidroSources,
  withKnownWater,
} from '../../tidro'
import type { TidroDevice } from '../contract'

export type TidroDeviceDependencies = Omit<TidroSources, 'hub'> & {
  deviceId: string
  hub: Readable<DeviceHub>
  repository: TidroRepository
  notify: ToastState['notify']
  reportError: ReportError
  /** Back to the root of the stack: the controller is gone. */
  leave(): void
}

export type KnownSites = Pick<TidroDevice, 'sites' | 'snapshot'>

export type DeviceWork = {
  deviceId: string
  get(): TidroDevice
  /** Straight from the link: work goes on after the page is left, which then hears nothing more. */
  known(): KnownSites
  set(values: Partial<TidroDevice>): void
  hub(): DeviceHub
  repository: TidroRepository
  notify: ToastState['notify']
  /** The message's `{{error}}` says why. */
  fail(error: unknown, key: MessageKey, values?: Record<string, string | number>): void
  /** Says what has to happen first. */
  advise(key: MessageKey): void
  /** Shows why a command wasn't confirmed. */
  refuse(receipt: CommandReceipt): void
  execute<Action extends IrrigationAction>(
    action: Action,
    parameters: CommandParameters[Action],
    zone?: number,
  ): Promise<CommandReceipt>
  /** Reads the phone's copy again. */
  reload(): Promise<void>
  /** The phone's copy has changed: what is being read of it is out of date. */
  touch(): void
  leave(): void
}

type Belongings = { accountId: string; yardId: string }

export function createWork(
  { deviceId, hub, account, repository, notify, reportError, leave }: TidroDeviceDependencies,
  store: Pick<DeviceWork, 'get' | 'set' | 'reload' | 'touch'>,
): DeviceWork {
  let home: Belongings | null = null

  /** Nobody in another garden wants to hear what became of this one's valves. */
  function isAtHome() {
    const { accountId, activeYard } = account.getState()
    return home === null || (home.accountId === accountId && home.yardId === activeYard?.id)
  }

  function whyUnconfirmed(receipt: CommandReceipt): string {
    const name = store.get().device?.displayName ?? ''
    return isSilent(receipt) ? tx('controllerCloud.noResponse', { name }) : receiptMessage(receipt)
  }

  const work: DeviceWork = {
    ...store,
    deviceId,
    known() {
      const { sites, snapshot } = store.get()
      const newest = hub.getState().getTidroSession(deviceId)?.getSnapshot()
      return { sites, snapshot: newest ? withKnownWater(newest) : snapshot }
    },
    hub: hub.getState,
    repository,
    leave,
    notify(text, options) {
      if (isAtHome()) notify(text, options)
    },
    fail(error, key, values) {
      const reason =
        error instanceof UnconfirmedCommand ? whyUnconfirmed(error.receipt) : friendlyError(error)
      const message = tx(key, { ...values, error: reason })
      if (isAtHome()) reportError(error, { message, aboutDevice: store.get().device?.displayName })
    },
    advise: (key) => work.notify(tx(key), { variant: 'info' }),
    refuse: (receipt) => work.notify(whyUnconfirmed(receipt), { variant: 'error' }),
    async execute(action, parameters, zone) {
      const target = zone === undefined ? { deviceId } : { deviceId, endpointId: `zone:${zone}` }
      home = store.get().device ?? home
      const receipt = await hub.getState().execute(target, action, parameters)
      if (receipt.status !== 'ambiguous') return receipt
      // A question without an answer has changed nothing.
      if (action.endsWith('.read')) return { ...receipt, status: 'failed' }
      const { snapshot } = work.known()
      if (!isSeenDone(snapshot, action, parameters)) return receipt
      return { ...receipt, status: 'confirmed', result: { settings: snapshot?.settings } }
    },
  }
  return work
}

/** After a lost answer the controller is asked for its valves, and on a new link for its settings, too. */
function isSeenDone(
  snapshot: KnownSites['snapshot'],
  action: IrrigationAction,
  parameters: CommandParameters[IrrigationAction],
): boolean {
  if (snapshot?.state !== 'ready') return false
  if ('zone' in parameters) {
    const isOpen = runtimeZoneIsOpen(snapshot.runtime, parameters.zone)
    return !zoneIsUncertain(snapshot, parameters.zone) && isOpen === (action === 'irrigation.zone.open')
  }
  if (!('patch' in parameters)) return false
  const { freshSettings, settings } = snapshot
  const wanted = Object.entries(parameters.patch) as [TidroSettingsField, unknown][]
  return wanted.every(([field, value]) => freshSettings.includes(field) && isSame(settings?.[field], value))
}

/** The controller has done nothing, because it heard nothing or couldn't be asked what has to be known before. */
const isSilent = ({ status, errorMessage }: CommandReceipt) =>
  status === 'failed' && (isSilence(errorMessage) || errorMessage === 'tidro_command_not_sent')

/** For work that a refusal ends like any other failure. */
export function assertConfirmed(receipt: CommandReceipt): CommandReceipt {
  if (receiptSucceeded(receipt)) return receipt
  throw new UnconfirmedCommand(receipt)
}

class UnconfirmedCommand extends Error {
  override readonly name = 'UnconfirmedCommand'
  readonly receipt: CommandReceipt

  constructor(receipt: CommandReceipt) {
    super(receipt.errorCode || receipt.errorMessage || receipt.status)
    this.receipt = receipt
  }
}

/** False, and the user knows why, unless a member may change things and the controller is there. */
export const mayChange = (work: DeviceWork): boolean => mayEdit(work) && isReachable(work)

export function isReachable({ get, advise }: DeviceWork): boolean {
  if (!get().connected) advise('tidro.connectFirst')
  return get().connected
}

export function mayEdit({ get, advise }: DeviceWork): boolean {
  if (!get().canEdit) advise('home.guestViewOnly')
  return get().canEdit
}
