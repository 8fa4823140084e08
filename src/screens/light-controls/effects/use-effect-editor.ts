/*
 * Ties one effect editor to a screen. The editor lives as long as the component, while its host
 * (cloud context, application, messages) is built anew in each render and handed over through a
 * ref. Layout effects then run in a fixed order: the newest host is stored, the editor is opened
 * for the context, and an empty editor begins a new design.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useTx } from '../../../i18n'
import { useCorvaneStore } from '../../../state/account'
import { type ErrorFeedbackOptions, useErrorFeedback } from '../../../state/error-feedback'
import { useToast } from '../../../state/toast'
import { createLocalUuid } from '../../../storage/local-ids'
import { useAskAgain } from '../../ask-again'
import { useBothChanged } from '../../both-changed-sheet'
import { useUnhurried } from '../../unhurried'
import type { StripEffectApplication, StripEffectContext, StripEffectKind } from './contract'
import { createEffectEditor, type EffectEditorHost } from './effect-editor'
import { emptyDesignKey } from './effect-texts'
import { newSegmentCount } from './new-design'
import { useCommandNews } from './use-command-news'

type EditorTarget = {
  effectId?: string
  kind: StripEffectKind
  cloud: StripEffectContext
  application: StripEffectApplication
  deviceTools: boolean
}

export function useEffectEditor({ effectId, kind, cloud, application, deviceTools }: EditorTarget) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const tellCommandNews = useCommandNews()
  const bothChanged = useBothChanged()
  const account = useCorvaneStore()
  const host: EffectEditorHost = {
    account,
    cloud,
    application,
    deviceTools,
    askAboutBoth: bothChanged.ask,
    onSaved: () => notify(t('light.diy.saved')),
    onApplied: () => notify(t('stripCloud.executed')),
    onQueried: tellCommandNews,
    onFailure,
  }
  function onFailure(error: unknown, options?: ErrorFeedbackOptions) {
    // An empty painting has a code that would tell nobody anything.
    if (error instanceof Error && error.message === 'effect_segment_shape') {
      // The editor is declared further down. That works because this runs only on a later failure,
      // when it has long been set.
      notify(t(emptyDesignKey(editor.store.getState().content)), { variant: 'info' })
    } else reportError(error, options)
  }

  // Its effect has no dependency list and stands before the one that opens the editor, so open
  // already finds the host of the same render.
  const newest = useRef(host)
  useLayoutEffect(() => {
    newest.current = host
  })
  // Runs once, so effectId and the translated name are those of the first render.
  const [editor] = useState(() =>
    createEffectEditor({
      effectId,
      name: t('stripCloud.newName'),
      createId: createLocalUuid,
      host: () => newest.current,
    }),
  )

  const library = cloud.devices.stripCloud
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each context the editor starts afresh
  useLayoutEffect(() => void editor.open(), [editor, library, cloud.signal])

  const segmentCount = newSegmentCount({ cloud, application }, kind)
  // An application without canCreate sets no limit.
  const mayCreate = application.canCreate?.(kind) ?? true
  const isEmpty = useStore(editor.store, ({ content }) => content === null)
  // As long as there is no content, a change in segment count begins the design again with the new
  // length. Once there is content, later counts leave it alone.
  useLayoutEffect(() => {
    if (mayCreate && isEmpty) editor.begin(kind, segmentCount)
  }, [editor, kind, segmentCount, mayCreate, isEmpty])

  const state = useUnhurried(editor.store)
  const isAskingAgain = useAskAgain(state.hasFailed, editor.open)
  // While a failed read is being repeated, the screen keeps showing the failure instead of
  // switching back and forth: hasFailed false with isReading true is given out as true and false.
  const asked = isAskingAgain && state.isReading ? { hasFailed: true, isReading: false } : null
  return { editor, state: { ...state, ...asked }, segmentCount, bothChanged }
}
