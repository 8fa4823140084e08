/*
 * Lists the saved strip effects, to be played, edited or deleted, next to the tools of a single
 * strip. Playing, deleting, querying, reading the recipe and copying go through one action object,
 * whose running mark locks the rows and the tools meanwhile. Playing, querying, reading and
 * copying ask isStillHere after their request before they touch the screen. Deleting is confirmed
 * in a dialog first, and the list is read anew after it.
 */
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { type StripRecipeReadState, userErrorCode } from '../../../cloud'
import { isOneOf, type StripEffectRecord, stripCloudEffectIssue } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvaneStore } from '../../../state/account'
import { inOpenGarden } from '../../../state/active-workspace'
import { keepChangedEffect } from '../../../state/kept-effects'
import { stripFailure } from '../../../state/silent-strip'
import { useToast } from '../../../state/toast'
import { createLocalUuid } from '../../../storage/local-ids'
import { GlassCard, LongRows, Notice, Row, showDialog } from '../../../ui'
import { askToDelete } from '../../ask-to-delete'
import { useRunning } from '../../one-action'
import type { StripEffectApplication, StripEffectContext } from './contract'
import { EffectCount, EffectsUnread } from './effect-list-status'
import { createEffectRequests } from './effect-requests'
import { effectKindKey } from './effect-texts'
import { LightEffectTools } from './light-effect-tools'
import { SavedEffectActions } from './saved-effect-actions'
import { StripDeviceTools, toolsLabelKey } from './strip-device-tools'
import { useCloudStrip } from './use-cloud-strip'
import { useCommandNews } from './use-command-news'
import { useEffectActions } from './use-effect-actions'
import { useEffectList } from './use-effect-list'
import { useStripEffectApplication } from './use-strip-effect-application'

export type CloudStripLibraryProps = { lightId: string; onEdit: (effectId: string) => void }

/** The saved effects, for one light strip. */
export function CloudStripLibrary({ lightId, onEdit }: CloudStripLibraryProps) {
  const cloud = useCloudStrip(lightId)
  const application = useStripEffectApplication(lightId, cloud)
  return <StripEffectLibrary cloud={cloud} application={application} targetKey={lightId} onEdit={onEdit} />
}

export type StripEffectLibraryProps = {
  cloud: StripEffectContext
  application: StripEffectApplication
  /** The light's id; for a group any text that names it. */
  targetKey: string
  onEdit: (effectId: string) => void
  /** What only a single strip can do: tell what it plays, and what became of its last command. */
  deviceTools?: boolean
}

/** The saved effects, to play, edit and delete. */
export function StripEffectLibrary(props: StripEffectLibraryProps) {
  const { cloud, application, targetKey, onEdit, deviceTools = true } = props
  const t = useTx()
  const account = useCorvaneStore()
  const notify = useToast((toasts) => toasts.notify)
  const tellCommandNews = useCommandNews()
  const { signal, canEdit } = cloud
  const { accountId, activeYard } = cloud.workspace
  const library = cloud.devices.stripCloud
  // JSON keeps the parts apart, which plain joining wouldn't: "a" and "bc" would run together just
  // like "ab" and "c". A garden that isn't there becomes null in the text.
  const scopeKey = JSON.stringify([accountId, activeYard?.id, targetKey])
  const list = useEffectList({ library, scopeKey, accountId, yardId: activeYard?.id ?? null, signal })
  const action = useEffectActions<string>(cloud, application, deviceTools)
  // Playing is marked by the effect's id, the other actions by a word such as 'query'. A row shows
  // itself as applying when the mark equals its own id, while any mark at all makes the library
  // busy.
  const running = useRunning(action, (mark) => mark)
  // Built in the lazy initializer, so the same object serves every later draw; made in the body it
  // would be a new one each time.
  const [requests] = useState(() => createEffectRequests(createLocalUuid))
  // The recipe is kept with the signal it was read under and shown only while the cloud still has
  // that signal. A reading from an earlier one thus disappears without being cleared.
  const [reading, setReading] = useState<{ signal: AbortSignal; recipe: StripRecipeReadState } | null>(null)
  const isBusy = running !== null
  const stripName = cloud.device?.displayName

  // The error callback does two things: it reads the list anew where the listed record is out of
  // date, and it returns how the failure is to be told.
  const apply = (effect: StripEffectRecord) =>
    action.run(
      effect.id,
      async (isStillHere) => {
        await application.apply(effect.content, effect, true)
        // An application with handlesFeedback tells the outcome itself, so a toast would say it
        // twice.
        if (isStillHere() && !application.handlesFeedback) notify(t('stripCloud.executed'))
      },
      (error) => {
        // Somebody else has changed or deleted it: as it's listed here it can never be played.
        if (isOneOf(userErrorCode(error), ['effect_revision_conflict', 'not_found'])) reload()
        return {
          ...stripFailure(error, stripName, effect.name),
          fallbackMessage: t('light.diy.applyFailed'),
          isMissedElsewhere: true,
        }
      },
    )

  const askToRemove = (effect: StripEffectRecord) =>
    askToDelete(effect, effect.name, {
      title: t('stripCloud.remove'),
      // The dialog hands over its work to be run here, so a delete takes its turn on the same
      // action object as playing and the rest.
      run: (work) =>
        action.runAnywhere('delete', work, {
          fallbackMessage: t('light.diy.deleteFailed'),
          isMissedElsewhere: true,
        }),
      // Resolves to nothing when the effect is gone. A record means that it has changed since it
      // was seen, and goes back to the dialog, which describes it through factsOf.
      async remove(seen) {
        const changed = await inOpenGarden(account, (garden) => requests.remove(library, seen, garden))
        // Only a delete that went through is noted, with the record as last seen. The list is read
        // anew in both cases, since a changed record is out of date there too.
        if (!changed) keepChangedEffect(accountId, seen, true)
        list.reload()
        return changed
      },
      factsOf: (changed) => [t(kindKeyOf(changed))],
      // Nothing is left to do here, because remove has already asked for a new list.
      onDeleted() {},
      showDialog,
    })

  const queryCommand = () =>
    action.run('query', async (isStillHere) => {
      const status = await cloud.queryCommand()
      // The query can come back without a status, and then there is no news to tell.
      if (status && isStillHere()) tellCommandNews(status)
    })

  const readRecipe = () =>
    action.run(
      'read',
      async (isStillHere) => {
        // targetKey is used as a light's id here. That holds only because the tools need
        // deviceTools, which a group, whose key may be any text, has to switch off.
        const recipe = await library.refreshRecipe(targetKey, signal)
        if (isStillHere()) setReading({ signal, recipe })
      },
      (error) => stripFailure(error, stripName),
    )

  const saveCopy = ({ recipe }: StripRecipeReadState, close: () => void) =>
    action.run(
      'copy',
      async (isStillHere) => {
        const compatibility = cloud.state?.recipeControl?.compatibility
        const name = t('stripCloud.snapshotName')
        const copy = await requests.saveCopy(library, name, recipe, compatibility, signal)
        // The copy exists by now whether or not the screen does, so it is noted before the check.
        // Reloading the list, closing the tools and opening the copy in the editor make sense only
        // for somebody still here.
        keepChangedEffect(accountId, copy)
        if (!isStillHere()) return
        list.reload()
        close()
        onEdit(copy.id)
      },
      { fallbackMessage: t('light.diy.copyFailed'), isMissedElsewhere: true },
    )

  // Serves a conflict while playing as well as the notice of a failed read. It asks for the list
  // alone, whereas the reload among the tools distrusts the list and then reloads the cloud
  // context.
  function reload() {
    list.distrust()
    list.reload()
  }

  return (
    <View style={styles.library}>
      <View style={styles.statusLine}>
        <EffectCount key={scopeKey} list={list} />
        {deviceTools && (
          <LightEffectTools
            compact
            scopeKey={scopeKey}
            label={t(toolsLabelKey(cloud, list.hasFailed))}
            title={t('stripCloud.tools')}
            actionLabel={
              canEdit && cloud.state?.recipeControl?.canReadRecipe ? t('stripCloud.refreshRecipe') : undefined
            }
            busy={isBusy}
            attention={list.hasFailed || cloud.error || (cloud.commandBlocked && !cloud.loading)}
            renderContent={(close) => (
              <StripDeviceTools
                cloud={cloud}
                hasFailed={list.hasFailed}
                isBusy={isBusy}
                recipe={reading?.signal === signal ? reading.recipe : null}
                onReload={() => {
                  list.distrust()
                  cloud.reload()
                }}
                onQueryCommand={queryCommand}
                onReadRecipe={readRecipe}
                onSaveCopy={(recipe) => saveCopy(recipe, close)}
                onClose={close}
              />
            )}
          />
        )}
      </View>
      {list.hasFailed && <EffectsUnread disabled={isBusy || signal.aborted} onReload={reload} />}
      {application.unavailableReason ? <Notice tone="info" title={application.unavailableReason} /> : null}
      {application.feedback}
      {list.records.length > 0 && (
        <GlassCard flat>
          <LongRows
            items={list.records}
            keyOf={({ id }) => id}
            renderItem={(effect) => (
              <EffectRow
                effect={effect}
                application={application}
                canEdit={canEdit}
                isBusy={isBusy}
                applying={running === effect.id}
                onEdit={() => onEdit(effect.id)}
                onApply={() => apply(effect)}
                onDelete={() => askToRemove(effect)}
              />
            )}
          />
        </GlassCard>
      )}
    </View>
  )
}

type EffectRowProps = {
  effect: StripEffectRecord
  application: StripEffectApplication
  canEdit: boolean
  isBusy: boolean
  applying: boolean
  onEdit: () => void
  onApply: () => void
  onDelete: () => void
}

function EffectRow({ effect, application, canEdit, isBusy, applying, ...actions }: EffectRowProps) {
  const t = useTx()
  const { name, content } = effect
  // A record that can't be read is still listed and may be deleted, but it can be neither opened
  // nor played. Its content is never passed to effectIssue or canApply, which would have to make
  // sense of it.
  const isReadable = stripCloudEffectIssue(effect) === null
  // An issue takes the place of the kind in the subtitle. Null, or undefined from an application
  // without this check, lets the kind show.
  const issue = isReadable ? application.effectIssue?.(content, effect) : null

  return (
    <Row
      title={name}
      subtitle={issue ?? t(kindKeyOf(effect))}
      onPress={canEdit && isReadable && !isBusy ? actions.onEdit : undefined}
      right={
        <SavedEffectActions
          name={name}
          disabled={!canEdit || isBusy}
          applyDisabled={!isReadable || !application.canApply(content, effect)}
          applying={applying}
          onApply={actions.onApply}
          onDelete={canEdit ? actions.onDelete : undefined}
        />
      }
    />
  )
}

/** This app can't read what a newer one may have saved. */
const kindKeyOf = (effect: StripEffectRecord) =>
  stripCloudEffectIssue(effect) ? 'stripCloud.readOnly' : effectKindKey(effect.content)

const styles = StyleSheet.create({
  library: { gap: 8 },
  statusLine: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
    minHeight: 28,
  },
})
