/*
 * Draws rings around a disc, their width and strength following the loudness of recent moments.
 * Each new analysis goes through `hear` into a short history held in state, and the ring at index
 * `age` reads the volume at the same index. Without a history a fixed pattern stands in, and while
 * nothing runs all rings rest at the same faint level.
 */
import { MusicNotesIcon } from 'phosphor-react-native/src/icons/MusicNotes'
import { useEffect, useId, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { Circle, Defs, G, RadialGradient, Stop, Svg } from 'react-native-svg'
import { steadyNow } from '../../platform/clock'
import { darkColors } from '../../ui'
import { clamp } from './colors'
import { hear, heardLength, silence } from './loudness-history'

type MusicEmblemProps = {
  isRunning: boolean
  /** What the phone hears now; absent where the light listens by itself. */
  analysis?: { volume: number } | null
  /**
   * Adds the small bar in the disc that shows the latest volume.
   */
  showsLevel: boolean
}

/** Sound on its way outward: every ring is a moment of it, the newest inside. */
export function MusicEmblem({ isRunning, analysis = null, showsLevel }: MusicEmblemProps) {
  // Names the gradient uniquely, so that two emblems on one screen don't pick up each other's.
  const lampId = useId()
  const [heard, setHeard] = useState(silence)
  // Runs when the `analysis` object changes, so a repeated volume counts only if it comes in a new
  // object. When the analysis goes away the history is emptied, and old sound can't show up at the
  // next start.
  useEffect(() => {
    setHeard((before) => (analysis ? hear(before, clamp(analysis.volume, 0, 1), steadyNow()) : silence))
  }, [analysis])

  // For the bar's width in percent: a volume of 0.256 gives 26, and no analysis gives 0.
  const level = Math.round(clamp(analysis?.volume ?? 0, 0, 1) * 100)
  const volumes = heard.volumes.length > 0 ? heard.volumes : steadyBeat

  return (
    <View style={styles.emblem}>
      <Svg width={400} height={300} viewBox="-200 -150 400 300" style={styles.rings}>
        <Defs>
          <RadialGradient id={lampId} cx="50%" cy="50%" r="50%">
            <Stop offset="0.3" stopColor="#E5AE5C" stopOpacity="0.34" />
            <Stop offset="1" stopColor="#E5AE5C" stopOpacity="0" />
          </RadialGradient>
        </Defs>
        {isRunning && <Circle r={140} fill={`url(#${lampId})`} />}
        {ringColors.map((stroke, age) => (
          <Ring
            key={ringRadius(age)}
            stroke={stroke}
            age={age}
            loudness={(isRunning && volumes[age]) || atRest}
          />
        ))}
      </Svg>
      <View style={styles.disc}>
        <MusicNotesIcon size={36} color={darkColors.amberBright} />
        {showsLevel && (
          <View style={styles.level}>
            <View style={[styles.levelFilled, { width: `${level}%` }]} />
          </View>
        )}
      </View>
    </View>
  )
}

type RingProps = { stroke: string; age: number; loudness: number }

/**
 * A wide, faint circle lies under a narrow, stronger one and makes the glow. At loudness 0.5 they
 * are 15 and 2.75 wide.
 */
function Ring({ stroke, age, loudness }: RingProps) {
  const ring = { r: ringRadius(age), fill: 'none', stroke }
  // Fades with age: 1 for the newest ring, 0.1 for the one at age 9.
  const rest = 1 - age / heardLength
  return (
    <G>
      <Circle {...ring} strokeWidth={6 + loudness * 18} strokeOpacity={loudness * 0.14 * rest} />
      <Circle {...ring} strokeWidth={1 + loudness * 3.5} strokeOpacity={(0.15 + loudness * 0.85) * rest} />
    </G>
  )
}

/**
 * From 70 inside to 182.5 outside. The emblem is 300 high, so rings beyond a radius of 150 are cut
 * off above and below.
 */
const ringRadius = (age: number) => 70 + age * 12.5

/**
 * Also stands in for a volume of exactly 0, so a ring never vanishes in silence.
 */
const atRest = 0.08

/** Stands for what only the light hears. */
const steadyBeat = [0.75, 0.4, 0.25, 0.75, 0.4, 0.25, 0.75, 0.4, 0.25, 0.75]

/**
 * One ring is drawn for each colour, so the length should match `heardLength`: `Ring` would fade
 * to nothing at an age of 10.
 */
const ringColors = [
  '#EDB65F',
  '#E99C60',
  '#E78362',
  '#E66C63',
  '#CC6F86',
  '#A97BA9',
  '#848FC6',
  '#58A8DA',
  '#58A8DA',
  '#58A8DA',
]

const styles = StyleSheet.create({
  emblem: {
    height: 300,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  rings: { position: 'absolute', alignSelf: 'center' },
  disc: {
    width: 116,
    height: 116,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    borderRadius: 58,
    backgroundColor: 'rgba(34,31,27,0.96)',
  },
  level: {
    width: 52,
    height: 4,
    borderRadius: 2,
    overflow: 'hidden',
    backgroundColor: 'rgba(160,171,180,0.2)',
  },
  levelFilled: { height: 4, backgroundColor: darkColors.amberBright },
})
