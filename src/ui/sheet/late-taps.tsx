import { StyleSheet, View } from 'react-native'
import { createStore, useStore } from 'zustand'

/** From the tap that closes a sheet on, as long as the second half of a slow double tap may take. */
const lateMs = 500

const late = createStore(() => ({ isAwaited: false }))
let timer: ReturnType<typeof setTimeout> | undefined

/** A sheet is closing: what comes into sight under the finger isn't what it meant. */
export function awaitLateTap() {
  clearTimeout(timer)
  late.setState({ isAwaited: true })
  timer = setTimeout(() => late.setState({ isAwaited: false }), lateMs)
}

/** Lies above everything that a sheet may have covered. */
export const LateTapCatcher = () =>
  useStore(late, ({ isAwaited }) => isAwaited) && <View style={styles.all} />

const styles = StyleSheet.create({ all: { ...StyleSheet.absoluteFill } })
