/*
 * Draws the editor in which a strip effect is made or changed, with the choice of kind, the design
 * itself and a footer to save and to play. useEffectEditor holds the content, the name and what is
 * running; the body derives from these, the cloud context and the application which controls
 * appear and which are locked. Edits go back through the editor object, and the first save of a
 * design without a name goes by way of the name sheet. The body gets its context and application
 * as props, so a single strip and a group can share it.
 */
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PencilSimpleIcon } from 'phosphor-react-native/src/icons/PencilSimple'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useStore } from 'zustand'
import { stripCloudEffectIssue } from '../../../domain'
import { useTx } from '../../../i18n'
import { useMayControl } from '../../../state/garden'
import {
  Footer,
  IconButton,
  Message,
  Notice,
  PrimaryButton,
  Screen,
  ScreenHeader,
  Segments,
  showDialog,
  Text,
  ViewOnlyNotice,
} from '../../../ui'
import { askToDiscard } from '../../ask-to-discard'
import { BothChangedSheet } from '../../both-changed-sheet'
import type { ScreenProps } from '../../navigation'
import { useUnsavedWork } from '../../unsaved-work'
import { CloudStripDesignEditor } from './cloud-strip-design-editor'
import { ConnectStripButton } from './connect-strip-button'
import type { StripEffectApplication, StripEffectContext, StripEffectKind } from './contract'
import { type EffectEditor, hasUnsavedWork, isPlayable, isRepeat, isSavedAsShown } from './effect-editor'
import { EffectsUnread } from './effect-list-status'
import { EffectNameSheet } from './effect-name-sheet'
import { emptyDesignKey } from './effect-texts'
import { LightEffectTools } from './light-effect-tools'
import { canCreateKind, designIssue, stripEffectKinds } from './new-design'
import { toolsLabelKey, UnresolvedCommand } from './strip-device-tools'
import { useCloudStrip } from './use-cloud-strip'
import { useEffectEditor } from './use-effect-editor'
import { useStripEffectApplication } from './use-strip-effect-application'

/** Makes an effect for one light strip, or changes a saved one. */
export function CloudStripEffectEditor({ navigation, route }: ScreenProps<'LightDiyEditor'>) {
  const { lightId } = route.params
  // The application is built on the same cloud context that the body gets, so both go by one state
  // and one signal.
  const cloud = useCloudStrip(lightId)
  const application = useStripEffectApplication(lightId, cloud)
  return (
    <StripEffectEditorBody
      navigation={navigation}
      params={route.params}
      targetKey={lightId}
      cloud={cloud}
      application={application}
    />
  )
}

export type StripEffectEditorBodyProps = {
  navigation: { goBack: () => void }
  /** Without an effect's id a new one is made, of that kind. Both stay the same as long as the editor lives. */
  params: { effectId?: string; kind?: StripEffectKind }
  /** The light's id; for a group any text that names it. */
  targetKey: string
  cloud: StripEffectContext
  application: StripEffectApplication
  /** What only a single strip can do: tell what became of its last command. */
  deviceTools?: boolean
}

export function StripEffectEditorBody(props: StripEffectEditorBodyProps) {
  const { navigation, params, targetKey, cloud, application, deviceTools = true } = props
  // A missing kind becomes a recipe, also when an id is given. What is shown later goes by
  // content.kind and not by this value.
  const { effectId, kind = 'recipe' } = params
  const t = useTx()
  const mayControl = useMayControl()
  const { editor, state, segmentCount, bothChanged } = useEffectEditor({
    effectId,
    kind,
    cloud,
    application,
    deviceTools,
  })
  // takeovers is part of the design editor's key below. When it or the kind changes, that editor
  // is mounted anew and loses its inner state; an ordinary edit changes neither and so leaves it
  // alone.
  const { record, content, takeovers, name, running, isReading, hasFailed, unanswered } = state
  const [isNaming, setIsNaming] = useState(false)
  // While the design editor reports a gesture the page doesn't scroll, since both would compete
  // for the same touch.
  const [isGestureActive, setIsGestureActive] = useState(false)

  // An id counts as saved even before its record has been read, so the title is the one for
  // editing from the first draw.
  const isSaved = effectId !== undefined || record !== null
  // With an unanswered save the effect counts as named too, so saving again goes straight to the
  // editor instead of opening the name sheet.
  const isNamed = isSaved || unanswered !== null
  const canPlay = isPlayable(state, application)
  // Loading of the cloud only counts as long as there is no content to show; reading the effect
  // counts in either case.
  const isWaiting = isReading || (cloud.loading && !content)
  // Goes by the record and not by the id: the kind can be chosen only until there is a record.
  const isNew = content !== null && record === null
  // Such a record is announced as read-only, and being unreadable is enough to bar saving and
  // playing.
  const isUnreadable = record !== null && stripCloudEffectIssue(record) !== null
  const cannotSave = !cloud.canEdit || running !== null || isUnreadable || isReading || hasFailed
  // The design, the name, the choice of kind and playing go by this stricter lock, which an
  // aborted signal closes as well.
  const isLocked = cannotSave || cloud.signal.aborted
  // A failed read or a cloud error shows the tools at once, a blocked command only when the cloud
  // isn't loading.
  const needsTools = deviceTools && (hasFailed || cloud.error || (cloud.commandBlocked && !cloud.loading))
  // Strips of a group, all of them connected.
  const areUnlike =
    cloud.canEdit && !application.unavailableReason && application.canCreate?.('segment') === false
  // This only explains, in the notice and as a reason on the button. Whether the effect can be
  // played is decided by canPlay.
  const mustSaveFirst = application.requireSaved && !isSavedAsShown(state)
  const issue = content && application.effectIssue?.(content, record)

  // A named effect is saved at once. Any other must first pass demandComplete, and then merely the
  // name sheet opens; the saving itself follows when that sheet is done.
  function save() {
    if (isNamed) void editor.save()
    else if (editor.demandComplete()) setIsNaming(true)
  }
  // Choosing the kind already shown runs the change without a question. Another kind is put to
  // askToDiscard when there is unsaved work, and otherwise changes at once.
  function changeKind(chosen: StripEffectKind) {
    const change = () => editor.changeKind(chosen, segmentCount)
    // What was made for one kind is no use to another, and the last of it may not have been drawn yet.
    if (chosen !== content?.kind && hasUnsavedWork(editor.store.getState())) askToDiscard(showDialog, change)
    else change()
  }
  // The first reason that holds is told: a design that isn't complete, then one that must be saved
  // first, then what the application objects to. The button gets it only while nothing else locks
  // it, because a lock has causes these texts don't cover.
  const whyNotPlay =
    (content && designIssue(content) && t(emptyDesignKey(content))) ||
    (mustSaveFirst && t('groups.saveBeforeApply')) ||
    issue

  return (
    <>
      <AskWhoeverLeaves editor={editor} isSaving={running === 'save'} />
      <ScreenHeader
        title={t(isSaved ? 'light.diy.editTitle' : 'light.diy.newTitle')}
        subtitle={name}
        onBack={navigation.goBack}
        right={
          isNamed && (
            <IconButton
              icon={PencilSimpleIcon}
              variant="plain"
              diameter={44}
              aria-label={t('light.diy.editName')}
              disabled={isLocked}
              onPress={() => setIsNaming(true)}
              style={isLocked && styles.locked}
            />
          )
        }
      />
      <Screen scrollEnabled={!isGestureActive} contentStyle={styles.page}>
        {!mayControl && <ViewOnlyNotice />}
        {isWaiting && <Text role="status">{t('light.diy.reading')}</Text>}
        {hasFailed && (
          <EffectsUnread disabled={running !== null || cloud.signal.aborted} onReload={editor.open} />
        )}
        {isUnreadable && <Notice tone="info" title={t('stripCloud.readOnly')} />}
        {issue ? (
          <Notice tone="info" title={issue}>
            {application.needsConnection?.(content, record) && <ConnectStripButton lightId={targetKey} />}
          </Notice>
        ) : null}
        {isNew && (
          <Segments
            options={stripEffectKinds.map((value) => ({
              value,
              label: t(`stripCloud.kind.${value}`),
              disabled:
                isLocked ||
                unanswered !== null ||
                !canCreateKind({ cloud, application }, value, segmentCount),
            }))}
            value={content.kind}
            onChange={changeKind}
          />
        )}
        {isNew && areUnlike && <Text kind="detail">{t('groups.unlikeStrips')}</Text>}
        {needsTools && (
          <LightEffectTools
            compact
            attention
            scopeKey={JSON.stringify([
              cloud.workspace.accountId,
              cloud.workspace.activeYard?.id,
              targetKey,
              effectId,
            ])}
            label={t(toolsLabelKey(cloud, hasFailed))}
            title={t('stripCloud.tools')}
            renderContent={(close) => (
              <>
                {cloud.commandBlocked && (
                  <UnresolvedCommand disabled={running !== null} onQuery={editor.queryCommand} />
                )}
                {(hasFailed || cloud.error) && (
                  <PrimaryButton
                    kind="secondary"
                    label={t('stripCloud.reload')}
                    disabled={running !== null}
                    onPress={cloud.reload}
                  />
                )}
                <PrimaryButton label={t('common.done')} onPress={close} />
              </>
            )}
          />
        )}
        {!content && !isWaiting && !hasFailed && !isUnreadable && (
          <Message
            icon={LightbulbIcon}
            title={application.unavailableReason ?? t('stripCloud.topologyRequired')}
          >
            {deviceTools && segmentCount === null && <ConnectStripButton lightId={targetKey} />}
          </Message>
        )}
        {content && (
          <CloudStripDesignEditor
            key={`${content.kind} ${takeovers}`}
            value={content}
            isNewDesign={effectId === undefined && takeovers === 0}
            isPlayable={canPlay}
            disabled={isLocked}
            onChange={editor.edit}
            onGestureActiveChange={setIsGestureActive}
          />
        )}
        {content && mustSaveFirst && <Notice tone="info" title={t('groups.saveBeforeApply')} />}
        {application.feedback}
      </Screen>
      {content && (
        <Footer>
          <PrimaryButton
            label={t(
              running === 'save' ? 'common.saving' : isRepeat(state) ? 'stripCloud.retrySave' : 'common.save',
            )}
            isRunning={running === 'save'}
            disabled={cannotSave}
            onPress={save}
            style={styles.button}
          />
          <PrimaryButton
            kind="secondary"
            label={
              running === 'apply' ? t('common.applying') : (application.applyLabel ?? t('stripCloud.apply'))
            }
            isRunning={running === 'apply'}
            disabled={isLocked || !canPlay}
            whyNot={!isLocked && !canPlay && whyNotPlay}
            onPress={editor.apply}
            style={styles.button}
          />
        </Footer>
      )}
      <EffectNameSheet
        visible={isNaming && !isLocked}
        name={name}
        isNamed={isNamed}
        onClose={() => setIsNaming(false)}
        onDone={(chosen) => {
          setIsNaming(false)
          editor.rename(chosen)
          // isNamed still has the value from the draw that showed the sheet. A first name
          // therefore leads on to saving under it, while renaming a named effect leaves the saving
          // to the button.
          if (!isNamed) editor.save(chosen)
        }}
      />
      <BothChangedSheet {...bothChanged} />
    </>
  )
}

/** By itself, because it must know of each edit before there was time to draw it. */
function AskWhoeverLeaves({ editor, isSaving }: { editor: EffectEditor; isSaving: boolean }) {
  // The selector yields a boolean, so this component is drawn again when the answer flips and not
  // with each edit. While a save is running, leaving isn't held up for unsaved work.
  useUnsavedWork(useStore(editor.store, hasUnsavedWork) && !isSaving)
  return null
}

const styles = StyleSheet.create({
  page: { gap: 12, paddingTop: 12 },
  locked: { opacity: 0.42 },
  button: { flexGrow: 1, flexBasis: 130 },
})
