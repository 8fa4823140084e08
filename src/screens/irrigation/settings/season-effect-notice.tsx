/*
 * Shows one of four results of the season check: no program, a program that is adjusted, one whose
 * longer runs collide with a later start, or one that ignores the season. The last two are
 * warnings with a button, leading to the editor or to a preview of the changed program. The check
 * itself is done by seasonEffect on each render.
 */
import { formatTime, useTx } from '../../../i18n'
import type { TidroProgramSlot } from '../../../irrigation'
import { Text } from '../../../ui'
import { useAppNavigation } from '../../navigation'
import { useTidroDevice } from '../device'
import { InlineNotice, MiniButton } from '../kit'
import { seasonEffect } from './season-effect'

/** Whether the controller's program follows the season, and the way there if it doesn't. */
export function SeasonEffectNotice() {
  const t = useTx()
  const navigation = useAppNavigation()
  const deviceId = useTidroDevice((device) => device.deviceId)
  const isLoading = useTidroDevice((device) => device.loading)
  const canEdit = useTidroDevice((device) => device.canEdit)
  const confirmedPrograms = useTidroDevice((device) => device.confirmedPrograms)
  const snapshot = useTidroDevice((device) => device.snapshot)
  const capabilities = useTidroDevice((device) => device.capabilities)
  const onFollowSeason = useTidroDevice((device) => device.onFollowSeason)
  // Has to come after the hooks, which React needs in the same order on every render.
  if (isLoading) return null

  const season = seasonEffect({ confirmedPrograms, snapshot, capabilities })
  // "none" covers two cases. Without a program it ends here; with one that has the adjustment
  // switched off, it goes on to the last notice.
  if (!season.program) return <Text>{t('tidro.settings.seasonUnused')}</Text>
  const { slot, tag } = season.program
  if (season.effect === 'adjusts') return <Text>{t('tidro.settings.seasonFollowed', { tag })}</Text>

  async function follow(slot: TidroProgramSlot) {
    const isPlanned = await onFollowSeason(slot)
    // Planning takes time, and the user may have left the screen by then. The preview opens only
    // if this screen is still in front.
    if (isPlanned && navigation.isFocused()) {
      navigation.navigate('IrrigationProgramPreview', { deviceId, slot })
    }
  }

  // Only "skips" and "none" get this far. The button to follow the season needs canEdit, while the
  // one to the editor is shown regardless.
  return season.effect === 'skips' ? (
    <InlineNotice
      kind="warning"
      title={t('tidro.settings.seasonSkipTitle', { time: formatTime(season.startsAt) })}
      body={t('tidro.settings.seasonSkipBody', { tag })}
    >
      <MiniButton
        label={t('tidro.editorScreen.title', { tag })}
        active
        onPress={() => navigation.navigate('IrrigationProgramEditor', { deviceId, slot })}
      />
    </InlineNotice>
  ) : (
    <InlineNotice
      kind="warning"
      title={t('tidro.settings.seasonIgnoredTitle', { tag })}
      body={t('tidro.settings.seasonIgnoredBody')}
    >
      {canEdit && (
        <MiniButton
          label={t('tidro.settings.seasonFollow', { tag })}
          active
          onPress={() => void follow(slot)}
        />
      )}
    </InlineNotice>
  )
}
