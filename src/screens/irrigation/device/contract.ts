// What the tabs and settings pages of one controller see, and what they can ask for. They take single values:
// `useTidroDevice((device) => device.programs)`.

import type { LocalDevice, TidroProgramTag } from '../../../domain'
import type {
  TidroBatteryReminder,
  TidroProgram,
  TidroProgramSlot,
  TidroRecord,
  TidroRecordCursor,
  TidroSettingsChanges,
  TidroSite,
} from '../../../irrigation'
import type { TidroView } from '../tidro'

export type TidroDevice = TidroView & TidroDeviceValues & TidroDeviceCommands

export type TidroDeviceValues = {
  deviceId: string
  /** The phone's copy hasn't been read yet. */
  loading: boolean
  /** Why it couldn't be read the last time. */
  localError: string | null
  sites: readonly TidroSite[]
  /** As the user last left them. */
  programs: readonly TidroProgram[]
  /** As the controller last confirmed them; those that it never had are missing. */
  confirmedPrograms: readonly TidroProgram[]
  selectedSlot: TidroProgramSlot
  /** Newest first. */
  records: readonly TidroRecord[]
  /** Where the next page of records begins; null after the last one. */
  cursor: TidroRecordCursor | null
  showDisabledSites: boolean
  batteryReminder: TidroBatteryReminder

  connecting: boolean
  /** The controller isn't there. Nobody is told so while the screen first tries to reach it. */
  isOutOfReach: boolean
  /** The controller wants a PIN that this phone doesn't have. */
  asksForPin: boolean
  /** The PIN that the user gave last wasn't the controller's. */
  refusedPin: boolean
  /** The screen is in view. */
  isFocused: boolean
  /** Settings, name, PIN, battery reminder or removal: one of them at a time. */
  busy: boolean
  refreshing: boolean
  loadingMore: boolean
  /** Zones with a command under way. */
  busyZones: ReadonlySet<number>
  /** Those of them that are being opened. */
  openingZones: ReadonlySet<number>
  /** Sites that are being switched on or off. */
  busySites: ReadonlySet<number>
  /** The user has asked what the valves do. */
  readingValves: boolean
  /** The selected zones are being opened. */
  batchBusy: boolean
  selectedZones: ReadonlySet<number>
  /** When a zone was last closed by hand here; null until then. */
  closedByHandAt: number | null
  /** Epoch milliseconds; goes on every second while a valve is open. */
  now: number
}

/** Where the app shows the controller. */
export type TidroPlace = Partial<Pick<LocalDevice, 'areaId' | 'homeVisible'>>

/** None of them fails: each tells the user itself what became of it. True: it is done. */
export type TidroDeviceCommands = {
  /** One at a time, but an opening can be taken back while it is under way. */
  onZoneCommand(site: TidroSite, action: 'open' | 'close'): Promise<boolean>
  /** The same by the zone's own button, which doesn't open what has only just closed under the finger. */
  onZonePress(site: TidroSite, action: 'open' | 'close'): Promise<boolean>
  /** Opens the selected zones. */
  onOpen(): Promise<void>
  /** Closes every zone that is open, may be, or is being opened. */
  onClose(): Promise<void>
  /** Asks the controller which zones are open. */
  onReadValves(): Promise<void>
  onSelectionChange(siteNumbers: ReadonlySet<number>): void
  onDurationChange(site: TidroSite, seconds: number): Promise<void>
  onSetDisabled(site: TidroSite, disabled: boolean): Promise<boolean>
  /** Those that would still get their turn after a stop: all of them, or none. */
  onDisableComing(sites: readonly TidroSite[]): Promise<boolean>
  onShowDisabledChange(value: boolean): Promise<void>

  onSelectSlot(slot: TidroProgramSlot): Promise<void>
  /** Selects the program, or says why switching it off stops no water. */
  onSwitchProgram(slot: TidroProgramSlot, isOn: boolean): Promise<void>
  /** Plans the program with the season adjustment; the controller gets it from the preview. */
  onFollowSeason(slot: TidroProgramSlot): Promise<boolean>
  /** Reads the controller's program, and asks before it takes the place of another one that only this phone has. */
  onReadback(askToReplace: (tag: TidroProgramTag, replace: () => Promise<void>) => void): Promise<void>
  onSaveBackup(): Promise<void>

  onRefresh(): Promise<void>
  onLoadMore(): Promise<void>
  onClearLocal(): Promise<void>

  /** Without a PIN the one that the phone keeps is used. */
  onConnect(pin?: string): Promise<void>
  onClosePinSheet(): void
  onReadSettings(): Promise<void>
  onWriteSettings(changes: TidroSettingsChanges): Promise<boolean>
  onRename(displayName: string): Promise<boolean>
  onPlace(place: TidroPlace): Promise<boolean>
  onUpdatePin(pin: string): Promise<boolean>
  onSaveBatteryReminder(reminder: TidroBatteryReminder): Promise<boolean>
  onRemove(): Promise<void>
}
