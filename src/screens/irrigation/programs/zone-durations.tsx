/*
 * Shows for each zone whether it belongs to the program and how long it waters, and lets the user
 * change both. A zone without an entry in siteDurationsSeconds is not in the program; there is no
 * separate flag. The switch and the duration sheet therefore both end in setDuration, which builds
 * a changed program and passes it to apply. Nothing but the zone being edited is kept here, so the
 * lines follow value.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import {
  formatClockDuration,
  MAX_PROGRAM_DURATION_SECONDS,
  setProgramSiteDuration,
  type TidroSite,
} from '../../../irrigation'
import { CardSection, GardenSwitch, Text } from '../../../ui'
import { MiniButton, TidroDurationSheet } from '../kit'
import { formatDuration } from '../rules'
import { FormLine } from './form-line'
import type { ProgramFormProps } from './program-editor'

type ZoneDurationsProps = ProgramFormProps & {
  sites: readonly TidroSite[]
  /** The zones run one after the other, so their sum tells something. */
  hasTotal: boolean
}

/** How long each zone waters at every start. */
export function ZoneDurations({ value, readOnly, apply, sites, hasTotal }: ZoneDurationsProps) {
  const t = useTx()
  // Holds the zone whose sheet is open, or null when none is. It keeps the site and not its
  // duration, which is read from value at each render.
  const [edited, setEdited] = useState<TidroSite | null>(null)
  // null stands for a missing entry. The ?? keeps a stored 0 as a duration, so such a zone would
  // still show as switched on.
  const durationOf = ({ number }: TidroSite) => value.siteDurationsSeconds[number] ?? null
  // Zones outside the program add nothing: 600, none and 300 make 900.
  const total = sites.reduce((sum, site) => sum + (durationOf(site) ?? 0), 0)
  // Takes null as well as seconds: null is what the switch sends to take a zone out. The sheet has
  // a minimum of 1, so it can't do that by way of a zero.
  const setDuration = ({ number }: TidroSite, seconds: number | null) =>
    apply(setProgramSiteDuration(value, number, seconds))

  return (
    <CardSection
      title={t('tidro.editor.siteDurations')}
      end={
        hasTotal && (
          <Text kind="detail" style={styles.figures}>
            {t('tidro.editor.rotationTotal', { duration: formatDuration(total) })}
          </Text>
        )
      }
    >
      {sites.map((site, index) => {
        const duration = durationOf(site)
        // For a zone outside the program the button reads as adding, yet pressing it only opens
        // the sheet, preset to the manual duration. The zone joins once the sheet is confirmed,
        // whereas the switch adds it at once with that same duration.
        const buttonLabel = duration === null ? t('common.add') : formatClockDuration(duration)
        return (
          <FormLine key={site.number} isLast={index === sites.length - 1}>
            <View style={styles.site}>
              <GardenSwitch
                aria-label={site.name}
                value={duration !== null}
                disabled={readOnly}
                onValueChange={(isOn) => setDuration(site, isOn ? site.manualDurationSeconds : null)}
              />
              {/* The controls on both sides say it. */}
              <View aria-hidden style={styles.texts}>
                <Text kind="name" color={duration === null ? 'mutedStrong' : 'text'}>
                  {site.name}
                </Text>
                <Text kind="detail" style={styles.figures}>
                  {duration === null ? t('tidro.editor.notInProgram') : formatDuration(duration)}
                </Text>
              </View>
            </View>
            <View style={styles.button}>
              <MiniButton
                label={buttonLabel}
                aria-label={`${site.name} · ${buttonLabel}`}
                disabled={readOnly}
                onPress={() => setEdited(site)}
              />
            </View>
          </FormLine>
        )
      })}
      {edited && (
        <TidroDurationSheet
          title={edited.name}
          seconds={durationOf(edited) ?? edited.manualDurationSeconds}
          minimum={1}
          maximum={MAX_PROGRAM_DURATION_SECONDS}
          onClose={() => setEdited(null)}
          onConfirm={(seconds) => setDuration(edited, seconds)}
        />
      )}
    </CardSection>
  )
}

const styles = StyleSheet.create({
  site: { flexDirection: 'row', alignItems: 'center', gap: 12, flexGrow: 1, flexBasis: 150 },
  texts: { flex: 1, gap: 2 },
  figures: { fontVariant: ['tabular-nums'] },
  button: { marginLeft: 'auto' },
})
