/*
 * Shows one program as a card with its tag, repetition, start times and zones, and a switch that
 * selects it. The program comes from the caller, while the sites, the selected slot and the right
 * to edit are read from the device. A press on the body opens the editor for the slot, and the
 * switch hands the slot and the wanted position to `onSwitchProgram`. The card keeps no state of
 * its own, so the switch shows what the device says is selected and not what was last pressed.
 */
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import type { TidroProgram } from '../../../irrigation'
import { Badge, darkColors, GardenSwitch, GlassCard, Pressable, radii, Text } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { useTidroDevice } from '../device'
import { repeatText, startTimesText, zonesText } from './program-texts'

type ProgramCardProps = {
  program: TidroProgram
  /** The controller runs just what the card shows. */
  isOnDevice: boolean
}

export function ProgramCard({ program, isOnDevice }: ProgramCardProps) {
  const t = useTx()
  const navigation = useAppNavigation()
  const { slot, tag } = program
  const deviceId = useTidroDevice((device) => device.deviceId)
  const sites = useTidroDevice((device) => device.sites)
  // As long as there is no snapshot, or none with settings, the comparison is with undefined and
  // gives false, so `zonesText` is told that site 1 is no master.
  const site1IsMaster = useTidroDevice(({ snapshot }) => snapshot?.settings?.site1Mode === 2)
  // Only one slot can equal the selected one, so this also marks the card with the amber border
  // and corner.
  const isSelected = useTidroDevice((device) => device.selectedSlot === slot)
  const canEdit = useTidroDevice((device) => device.canEdit)
  const onSwitchProgram = useTidroDevice((device) => device.onSwitchProgram)

  // The switch stands beside the pressable body and not inside it, so that using it doesn't open
  // the editor too. Without the right to edit only the switch is disabled; the editor can still be
  // opened. A program can be marked as on the device and as pending at the same time, while the
  // local mark appears only when neither of the others does.
  return (
    <GlassCard flat style={[styles.card, isSelected && styles.selected]}>
      <Pressable
        role="button"
        onPress={() => navigation.navigate('IrrigationProgramEditor', { deviceId, slot })}
        style={styles.body}
      >
        <View style={[styles.corner, isSelected && styles.selectedCorner]}>
          <Text kind="name" color={isSelected ? 'amberText' : 'mutedStrong'}>
            {tag}
          </Text>
        </View>
        <View style={styles.texts}>
          <Text kind="name">{repeatText(program.parameters)}</Text>
          <Text color="text" numberOfLines={2} style={styles.figures}>
            {startTimesText(program)}
          </Text>
          <Text kind="detail" numberOfLines={2}>
            {zonesText(program, sites, site1IsMaster)}
          </Text>
          <View style={styles.badges}>
            {isOnDevice && (
              <Text kind="detail" isStrong color="success">
                {t('tidro.programs.onDevice')}
              </Text>
            )}
            {program.hasPendingChanges && <Badge label={t('tidro.programs.pending')} />}
            {!isOnDevice && !program.hasPendingChanges && (
              <Text kind="detail">{t('tidro.programs.local')}</Text>
            )}
          </View>
        </View>
      </Pressable>
      <GardenSwitch
        aria-label={t('tidro.editorScreen.title', { tag })}
        value={isSelected}
        disabled={!canEdit}
        // One program is always selected: the next one takes its place.
        onValueChange={(isOn) => onSwitchProgram(slot, isOn)}
      />
    </GlassCard>
  )
}

/**
 * The card has padding on the right only, so that the tag's corner touches its upper left edges;
 * the texts bring their own vertical padding instead. The negative outline offset draws the focus
 * outline inside the body, clear of the card's border. Figures of equal width keep the start times
 * of several cards aligned.
 */
const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', paddingRight: 14 },
  selected: { borderColor: 'rgba(222,179,101,0.42)' },
  body: { flex: 1, flexDirection: 'row', gap: 12, paddingRight: 12, outlineOffset: -3 },
  corner: {
    alignSelf: 'flex-start',
    width: 36,
    minHeight: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderBottomRightRadius: radii.md,
    backgroundColor: darkColors.cardSecondary,
  },
  selectedCorner: { backgroundColor: darkColors.amberSoft },
  texts: { flex: 1, gap: 2, paddingVertical: 12 },
  figures: { fontVariant: ['tabular-nums'] },
  badges: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, paddingTop: 4 },
})
