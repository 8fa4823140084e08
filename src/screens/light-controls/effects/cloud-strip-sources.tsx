/*
 * Lets the user choose an effect for a schedule, either through a single button that opens the
 * picker or with the saved effects listed on the page and that button below. Both ways end in the
 * same onSelect with the same kind of selection. When the list is on the page the picker leaves
 * the library out, so that no effect is offered twice.
 */
import { StyleSheet, View } from 'react-native'
import type { ScheduledLightEffect, StripEffectRecord } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { CloudStripSourcePicker, type StripSourceSelection } from './cloud-strip-source-picker'
import { playsMusic } from './effect-texts'
import { LightEffectTools } from './light-effect-tools'
import { scheduleObstacle } from './strip-effect-player'
import { StripEffectSelectionLibrary } from './strip-effect-selection-library'
import { useCloudStrip } from './use-cloud-strip'

export type CloudStripSourcesProps = {
  lightId: string
  onSelect: (selection: StripSourceSelection) => void
  /** Lists the saved effects on the page itself. */
  inline?: boolean
  /**
   * Read for the list on the page only; the single button doesn't show what is chosen.
   */
  selectedEffect?: ScheduledLightEffect | null
}

/** What a strip shall show when a schedule switches it on: a saved effect, or one that it keeps itself. */
export function CloudStripSources({
  lightId,
  onSelect,
  inline = false,
  selectedEffect,
}: CloudStripSourcesProps) {
  const t = useTx()
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane((account) => account.activeYard?.id)
  const cloud = useCloudStrip(lightId)

  // Null means that the effect can be scheduled. Music is checked first, as that answer doesn't
  // need the light's state, and an obstacle of null passes through untranslated.
  function issueOf(effect: StripEffectRecord): string | null {
    if (playsMusic(effect)) return t('schedule.musicNotScheduled')
    const obstacle = scheduleObstacle(cloud, effect)
    return obstacle && t(`stripCloud.obstacles.${obstacle}`)
  }

  // The scope key is written as JSON so that its three parts stay separate, and a missing yard
  // becomes null rather than vanishing.
  const tools = (
    <LightEffectTools
      scopeKey={JSON.stringify([accountId, yardId, lightId])}
      label={t('stripCloud.chooseSource')}
      actionLabel={t('stripCloud.chooseSource')}
      renderContent={(close) => (
        <CloudStripSourcePicker
          lightId={lightId}
          includeLibrary={!inline}
          onSelect={(selection) => {
            // The selection is handed over before the picker closes.
            onSelect(selection)
            close()
          }}
        />
      )}
    />
  )
  if (!inline) return tools

  const otherChoices = {
    'library-effect': 'schedule.libraryEffect',
    'device-scene': 'schedule.cloudDeviceScene',
  } as const
  const kind = selectedEffect?.kind
  // The list can mark a library effect itself, but gets a label for either of these two kinds. Any
  // other kind, or no selection, leaves the label out.
  const otherChoice = kind === 'library-effect' || kind === 'device-scene' ? otherChoices[kind] : undefined

  return (
    <View style={styles.sources}>
      <StripEffectSelectionLibrary
        borderless
        selectedEffect={selectedEffect?.kind === 'library-effect' ? selectedEffect : null}
        otherChoice={otherChoice && t(otherChoice)}
        effectIssue={issueOf}
        onSelect={({ id, revision }) => onSelect({ kind: 'library-effect', id, revision })}
      />
      {tools}
    </View>
  )
}

const styles = StyleSheet.create({ sources: { gap: 8 } })
