/*
 * Draws a translucent wave that sways while `running` is set, and nothing otherwise. A repeating
 * timer moves a step to and fro, the step shifts the phase of the path, and the measured width
 * fits the path to its box. With reduced motion no timer is started, and the wave stands still at
 * the step it has reached.
 */
import { useEffect, useState } from 'react'
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native'
import { Path, Svg } from 'react-native-svg'
import { buildValveWaterWavePath } from '../../../irrigation'
import { repeatWhileSeen } from '../../../platform/repeat'
import { useReducedMotion } from '../../../platform/views/reduced-motion'
import { darkColors, radii } from '../../../ui'

const height = 28
const stepMs = 400
/**
 * Steps 0 to 8 give phases from 0.3 to 0.7. At one step in 400 ms, one way takes 3.2 seconds.
 */
const lastStep = 8

type WaveState = { step: number; direction: 1 | -1 }

/** Water that runs: along the lower edge of its card, or in a box of its own. */
export function ValveWaterWave({ running, background = false }: { running: boolean; background?: boolean }) {
  // Starts midway, at phase 0.3 + 0.05 * 4 = 0.5, and moves towards step 0 first.
  const [{ step }, setWave] = useState<WaveState>({ step: 4, direction: -1 })
  const [width, setWidth] = useState(44)
  const isStill = useReducedMotion()

  useEffect(() => {
    // What is returned goes to React as the cleanup, which ends the repetition when the wave stops
    // or is removed. `nextWave` gets the current state from React, so the effect needn't start
    // again at each step.
    if (running && !isStill) return repeatWhileSeen(stepMs, () => setWave(nextWave))
  }, [running, isStill])

  // This has to stay below the hooks, which must run in every drawing.
  if (!running) return null

  // The width of 44 holds until the first layout. Rounding keeps fractions out of the path, and a
  // layout of width 0 still gives 1.
  const measure = ({ nativeEvent }: LayoutChangeEvent) =>
    setWidth(Math.max(1, Math.round(nativeEvent.layout.width)))
  const path = buildValveWaterWavePath({ width, height, moveYOffset: 9, phase: 0.3 + 0.05 * step })

  return (
    <View aria-hidden onLayout={measure} style={background ? styles.background : styles.box}>
      <Svg width={width} height={height} viewBox={`0 0 ${width} ${height}`}>
        <Path d={path} fill={darkColors.success} fillOpacity={0.34} />
      </Svg>
    </View>
  )
}

/** To and fro between the first and the last step. */
function nextWave({ step, direction }: WaveState): WaveState {
  // The direction turns on arrival at an end: step 7 going up becomes 8 going down, and then 7.
  // The step thus never leaves the range from 0 to 8.
  const next = step + direction
  return { step: next, direction: next === 0 ? 1 : next === lastStep ? -1 : direction }
}

const styles = StyleSheet.create({
  background: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    height,
    overflow: 'hidden',
    borderBottomLeftRadius: radii.lg,
    borderBottomRightRadius: radii.lg,
    opacity: 0.55,
    pointerEvents: 'none',
  },
  box: {
    width: 44,
    height,
    overflow: 'hidden',
    borderRadius: radii.sm,
    backgroundColor: 'rgba(117,197,138,0.08)',
    pointerEvents: 'none',
  },
})
