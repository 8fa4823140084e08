/*
 * Shows the scene icons as a row of radio buttons, each over its picture. It holds no choice of
 * its own: a tap goes out through onChange, and the frame moves once the parent passes the new
 * value back in.
 */
import { StyleSheet, View } from 'react-native'
import type { CloudSceneIcon } from '../../cloud'
import { useTx } from '../../i18n'
import { darkColors, Picture, Pressable, radii } from '../../ui'
import { SCENE_ICON_OPTIONS } from './scene-icons'

type SceneIconChoiceProps = {
  value: CloudSceneIcon
  /**
   * Also called when the icon already chosen is tapped, with the same value again.
   */
  onChange: (icon: CloudSceneIcon) => void
  disabled: boolean
}

export function SceneIconChoice({ value, onChange, disabled }: SceneIconChoiceProps) {
  const t = useTx()
  return (
    <View role="radiogroup" style={styles.choices}>
      {SCENE_ICON_OPTIONS.map(({ value: icon, Icon, nameKey, picture }) => {
        // Compares the stored characters. A value that matches none of the options leaves every
        // button unframed.
        const isChosen = icon === value
        return (
          <Pressable
            key={icon}
            role="radio"
            aria-label={t(nameKey)}
            aria-checked={isChosen}
            disabled={disabled}
            onPress={() => onChange(icon)}
            style={[styles.choice, disabled && styles.disabled]}
          >
            <Picture source={picture} shade="line" style={StyleSheet.absoluteFill} />
            {/* In a view of its own it stands before the picture. */}
            <View>
              <Icon size={26} color={darkColors.textWarm} />
            </View>
            {isChosen && <View style={styles.frame} />}
          </Pressable>
        )
      })}
    </View>
  )
}

/**
 * The choices share the row evenly through flex, and the hidden overflow cuts the picture to the
 * rounded corners. The frame is positioned absolutely, so choosing an icon doesn't shift it.
 */
const styles = StyleSheet.create({
  choices: { flexDirection: 'row', gap: 8 },
  choice: {
    flex: 1,
    height: 64,
    alignItems: 'center',
    justifyContent: 'flex-end',
    paddingBottom: 8,
    borderRadius: radii.md,
    overflow: 'hidden',
  },
  frame: {
    ...StyleSheet.absoluteFill,
    borderWidth: 2,
    borderColor: darkColors.amber,
    borderRadius: radii.md,
    pointerEvents: 'none',
  },
  disabled: { opacity: 0.42 },
})
