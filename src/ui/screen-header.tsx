import { CaretLeftIcon } from 'phosphor-react-native/src/icons/CaretLeft'
import type { ReactNode } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../i18n'
import { Pressable } from '../platform/views/pressable'
import { darkColors, radii } from './theme'

type ScreenHeaderProps = {
  title: string
  subtitle?: string
  onBack?: () => void
  right?: ReactNode
  align?: 'center' | 'leading'
}

export function ScreenHeader({ title, subtitle, onBack, right, align = 'center' }: ScreenHeaderProps) {
  const t = useTx()
  const insets = useSafeAreaInsets()
  const look = align === 'center' ? centered : leading

  return (
    <View style={[styles.bar, look.bar, { minHeight: insets.top + 58, paddingTop: insets.top }]}>
      {(onBack || align === 'center') && (
        <View style={look.left}>
          {onBack && (
            <Pressable
              role="button"
              aria-label={t('common.back')}
              onPress={onBack}
              hitSlop={12}
              style={({ pressed }) => [styles.back, look.back, pressed && styles.pressed]}
            >
              <CaretLeftIcon {...look.caret} />
            </Pressable>
          )}
        </View>
      )}
      <View style={styles.titles}>
        <Text role="heading" maxFontSizeMultiplier={1.5} style={[styles.title, look.title]}>
          {title}
        </Text>
        {subtitle ? <Text style={[styles.subtitle, look.subtitle]}>{subtitle}</Text> : null}
      </View>
      {(right || align === 'center') && <View style={styles.right}>{right}</View>}
    </View>
  )
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', backgroundColor: darkColors.ink925 },
  back: { height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: radii.sm },
  pressed: { opacity: 0.72 },
  titles: { flex: 1, paddingVertical: 4 },
  title: { fontWeight: '600', color: darkColors.text },
  subtitle: { marginTop: 2, fontSize: 10, lineHeight: 14, color: darkColors.muted },
  right: { width: 48, alignItems: 'flex-end' },
})

const centered = {
  caret: { size: 22, color: darkColors.text },
  ...StyleSheet.create({
    bar: {
      paddingHorizontal: 8,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: darkColors.lineStrong,
    },
    left: { width: 48 },
    back: { width: 40 },
    title: { fontSize: 17, lineHeight: 23, textAlign: 'center' },
    subtitle: { textAlign: 'center' },
  }),
}

const leading = {
  caret: { size: 25, color: darkColors.amberText },
  ...StyleSheet.create({
    bar: { paddingHorizontal: 14, gap: 12 },
    left: { width: 28 },
    back: { width: 28 },
    title: { fontSize: 22, lineHeight: 30 },
    subtitle: {},
  }),
}
