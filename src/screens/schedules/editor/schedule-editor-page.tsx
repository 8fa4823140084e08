/*
 * Fades a full-screen layer in over whatever lies beneath it. An inactive layer stays mounted, so
 * its children keep their state, but it takes no touches.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { Animated, StyleSheet } from 'react-native'
import { animatesNatively } from '../../../platform/views/animation'
import { Page } from '../../../platform/views/page'
import { covered, darkColors } from '../../../ui'

/** Lies over the whole editor. Only the top one can be touched or heard. */
export function ScheduleEditorPage({ active = true, children }: { active?: boolean; children: ReactNode }) {
  // The initializer runs once per mount, so a later render goes on with the same value and doesn't
  // start the fade anew.
  const [opacity] = useState(() => new Animated.Value(0))
  useEffect(() => {
    const arrival = Animated.timing(opacity, {
      toValue: 1,
      duration: 160,
      useNativeDriver: animatesNatively,
    })
    arrival.start()
    // A layer closed within the 160 ms stops its fade.
    return () => arrival.stop()
  }, [opacity])

  return (
    <Animated.View
      {...covered(!active)}
      style={[styles.page, { opacity, pointerEvents: active ? 'auto' : 'none' }]}
    >
      <Page isInFront={active} style={styles.content}>
        {children}
      </Page>
    </Animated.View>
  )
}

const styles = StyleSheet.create({
  content: { flex: 1 },
  page: { ...StyleSheet.absoluteFill, backgroundColor: darkColors.ink950 },
})
