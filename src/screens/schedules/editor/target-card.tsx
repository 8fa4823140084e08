/*
 * Draws one pressable card for a schedule's target. Without a draft it invites the user to choose
 * one; with a draft it shows an icon, the name and a detail line, and the same press opens the
 * choice again. The draft comes from the editor state, while the matching option and the missing
 * and locked flags come from the derived view. The card keeps no state of its own, so a press just
 * calls openTargets.
 */
import { CaretRightIcon } from 'phosphor-react-native/src/icons/CaretRight'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { darkColors, Pressable, radii, Text, withFacts } from '../../../ui'
import { withZoneNames } from '../model'
import type { ScheduleEditorState } from './contract'
import type { EditorView } from './editor-view'
import { ScheduleTargetIcon } from './schedule-target-icon'

type TargetCardProps = { editor: ScheduleEditorState; view: EditorView }

/** What the schedule acts on, and the way to choose something else. */
export function TargetCard({ editor, view }: TargetCardProps) {
  // Stays above the early return, because React needs the same hooks in the same order on every
  // render.
  const t = useTx()
  const { draft, openTargets } = editor
  const { option, isTargetMissing, isTargetLocked } = view
  if (!draft) {
    return (
      <Pressable
        role="button"
        aria-label={t('schedule.startChooseTarget')}
        onPress={openTargets}
        style={styles.card}
      >
        <Tile>
          <PlusIcon size={26} color={darkColors.amberText} />
        </Tile>
        <Text kind="name" style={styles.texts}>
          {t('schedule.chooseTarget')}
        </Text>
        <CaretRightIcon size={16} color={darkColors.muted} />
      </Pressable>
    )
  }

  // Taken from the draft and not from the option, so the name can still be shown when no option
  // matches.
  const name = withZoneNames(draft.targetName)
  // The missing message takes the place of the option's detail, on screen and in the spoken label.
  // It is undefined when there is no option and the target isn't marked missing.
  const detail = isTargetMissing ? t('schedule.targetMissing') : option?.seed.detail
  return (
    <Pressable
      role="button"
      aria-label={withFacts(t('schedule.chooseTarget'), name, detail)}
      disabled={isTargetLocked}
      onPress={openTargets}
      style={[styles.card, isTargetMissing && styles.missing]}
    >
      <Tile>
        {option ? (
          <ScheduleTargetIcon option={option} size={28} />
        ) : (
          <WarningCircleIcon size={28} color={darkColors.danger} />
        )}
      </Tile>
      <View style={styles.texts}>
        <Text kind="name">{name}</Text>
        <Text kind="label" color={isTargetMissing ? 'danger' : 'mutedStrong'}>
          {detail}
        </Text>
      </View>
      {!isTargetLocked && (
        <View style={styles.change}>
          <Text color="amberText">{t('schedule.changeTarget')}</Text>
          <CaretRightIcon size={16} color={darkColors.muted} />
        </View>
      )}
    </Pressable>
  )
}

const Tile = ({ children }: { children: ReactNode }) => <View style={styles.tile}>{children}</View>

/**
 * The texts start from a width of 100 and grow, which leaves room for the link until the row gets
 * too narrow. The link's automatic left margin keeps it at the right edge even after it wraps.
 */
const styles = StyleSheet.create({
  // With large text the link goes below.
  card: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 12,
    minHeight: 72,
    paddingHorizontal: 14,
    paddingVertical: 12,
    borderWidth: 1,
    borderColor: darkColors.cardLine,
    borderRadius: radii.lg,
    backgroundColor: darkColors.cardPrimary,
  },
  missing: { borderColor: 'rgba(229,154,141,0.28)', backgroundColor: darkColors.dangerSoft },
  tile: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    backgroundColor: 'rgba(222,179,101,0.07)',
  },
  texts: { flexGrow: 1, flexBasis: 100, gap: 2 },
  change: { flexDirection: 'row', alignItems: 'center', gap: 12, marginLeft: 'auto' },
})
