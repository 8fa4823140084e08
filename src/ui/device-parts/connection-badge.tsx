/*
 * Shows in a pill whether a device is connected, followed by an icon for each route. The routes
 * come first: with at least one of them the device counts as connected, whatever its Bluetooth
 * session does. Only without routes does `connectionStatus` decide from the session. The resulting
 * status picks the word, the colours and the dot together, so they can't disagree. Nothing is kept
 * between renders.
 */
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { NetworkIcon } from 'phosphor-react-native/src/icons/Network'
import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { StyleSheet, View } from 'react-native'
import type { BleSessionState } from '../../ble'
import { useTx } from '../../i18n'
import type { Icon } from '../icons'
import { StatusDot } from '../status-dot'
import { Text } from '../text'
import { darkColors, radii } from '../theme'

/** Bluetooth, the local network, or the cloud. */
export type ConnectionRoute = 'ble' | 'lan' | 'wifi'

/**
 * A route is also the React key of its icon, so `connectedRoutes` may name each only once.
 */
type DeviceConnectionBadgeProps = {
  /** The device's Bluetooth session. */
  state?: BleSessionState | null
  /** The ways over which the device can be reached now. */
  connectedRoutes?: readonly ConnectionRoute[]
  /**
   * Takes away the pill's border but leaves its background.
   */
  borderless?: boolean
}

/** Phones read it with the card or row that holds it. Anywhere else the view around it has to be `accessible`. */
export function DeviceConnectionBadge(props: DeviceConnectionBadgeProps) {
  const { state = null, connectedRoutes = [], borderless = false } = props
  const t = useTx()
  // A session that is `reconnecting` beside the route `lan` gives `connected`, but `connecting`
  // when the list is empty. A `ready` session without routes is connected, too, and then no icon
  // is drawn.
  const status = connectedRoutes.length > 0 ? 'connected' : connectionStatus(state)
  const isConnected = status === 'connected'

  return (
    // No part that holds others has a label: it would be read out in place of what they say.
    <View style={styles.badge}>
      <View style={[styles.pill, isConnected && styles.activePill, borderless && styles.borderless]}>
        <StatusDot active={isConnected} size={6} />
        <Text kind="badge" color={isConnected ? 'amberText' : 'mutedStrong'} style={styles.shrinking}>
          {t(`connection.${status}`)}
        </Text>
      </View>
      {connectedRoutes.length > 0 && (
        <View style={styles.routes}>
          {connectedRoutes.map((route) => (
            <ConnectionRouteIcon key={route} route={route} />
          ))}
        </View>
      )}
    </View>
  )
}

/**
 * Folds the session's many states into three words, each of which is the end of a `connection.`
 * text key. Null and every state without a case count as disconnected, so a new state on the way
 * to a connection needs a case here.
 */
function connectionStatus(state: BleSessionState | null) {
  switch (state) {
    case 'ready':
      return 'connected'
    case 'connecting':
    case 'discovering':
    case 'authenticating':
    case 'negotiating':
    case 'initializing':
    case 'reconnecting':
      return 'connecting'
    default:
      return 'disconnected'
  }
}

/**
 * The icon has no words beside it, so its label is all that a screen reader can tell of the route.
 */
function ConnectionRouteIcon({ route }: { route: ConnectionRoute }) {
  const t = useTx()
  const RouteIcon = routeIcons[route]
  return (
    <View role="img" aria-label={t(`connection.${route}`)} style={styles.route}>
      <RouteIcon size={13} weight="bold" color={darkColors.amberText} />
    </View>
  )
}

/**
 * The `Record` type makes the compiler demand an icon for each route added to `ConnectionRoute`.
 */
const routeIcons: Record<ConnectionRoute, Icon> = { ble: BluetoothIcon, lan: NetworkIcon, wifi: WifiHighIcon }

const styles = StyleSheet.create({
  badge: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', alignSelf: 'flex-start', gap: 6 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 25,
    paddingHorizontal: 9,
    borderWidth: 1,
    borderColor: darkColors.line,
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  activePill: { borderColor: 'rgba(222,179,101,0.35)', backgroundColor: darkColors.amberSoft },
  borderless: { borderWidth: 0 },
  shrinking: { flexShrink: 1 },
  routes: { flexDirection: 'row', gap: 3 },
  route: {
    width: 17,
    height: 17,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 5,
    backgroundColor: 'rgba(222,179,101,0.12)',
  },
})
