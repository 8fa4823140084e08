/** A change that the devices haven't confirmed yet, as the sheet of updates tells it. */
export type DeviceUpdateItem = {
  /** Unique in one list. */
  id: string
  title: string
  /** A word or two. */
  status: string
  /** One line or several. */
  message: string
  /** What the action reaches beyond the thing itself. */
  scope?: string
  /** It only takes time: nothing is asked of the user. */
  pending: boolean
  action?: DeviceUpdateAction
  /** Reads the state again and changes nothing. */
  refreshAction?: DeviceUpdateAction
}

export type DeviceUpdateAction = { label: string; disabled: boolean; onPress: () => void }
