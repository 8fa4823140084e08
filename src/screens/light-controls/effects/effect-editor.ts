// One effect while it is made or changed. It is saved in the yard's library, and played as it stands.

import { createStore } from 'zustand/vanilla'
import { isAnsweredWithRefusal, type StripEffectSaveRequest } from '../../../cloud'
import type { PendingStripCommandStatus } from '../../../cloud-control'
import { failureText, isCancellation } from '../../../device-control'
import {
  cloneStrip,
  type StripEffectDesign,
  type StripEffectRecord,
  stripCloudEffectIssue,
} from '../../../domain'
import { tx } from '../../../i18n'
import { inOpenGarden, type Readable, type WorkspaceAccount } from '../../../state/active-workspace'
import type { ErrorFeedbackOptions } from '../../../state/error-feedback'
import { keepChangedEffect } from '../../../state/kept-effects'
import { stripFailure } from '../../../state/silent-strip'
import type { BothChanged, useBothChanged } from '../../both-changed-sheet'
import { createJointSave, isOutdated } from '../../joint-save'
import { type Dispute, isSame } from '../../merge-edits'
import type { StripEffectApplication, StripEffectContext, StripEffectKind } from './contract'
import { findEffect } from './effect-requests'
import { createDesign, designIssue } from './new-design'

export type EffectEditorState = {
  /** As it was read, or saved last. */
  record: StripEffectRecord | null
  /** None for an effect that this app can't edit. */
  content: StripEffectDesign | null
  /** Rises when another design takes the place of `content`: whoever keeps a canvas of it begins anew. */
  takeovers: number
  /** The design that a new effect began with. */
  begunWith: StripEffectDesign | null
  name: string
  isReading: boolean
  hasFailed: boolean
  running: 'save' | 'apply' | null
  /** The last save, as long as nobody knows whether it arrived. It's sent again, unchanged, before the next one. */
  unanswered: StripEffectSaveRequest | null
}

/** The newest of what the editor works with. */
export type EffectEditorHost = {
  account: Readable<WorkspaceAccount>
  cloud: Pick<StripEffectContext, 'devices' | 'device' | 'signal' | 'canEdit' | 'queryCommand'>
  application: Pick<
    StripEffectApplication,
    'local' | 'canApply' | 'apply' | 'requireSaved' | 'handlesFeedback'
  >
  deviceTools: boolean
  /** Which change stays, where somebody else has changed the same. */
  askAboutBoth: ReturnType<typeof useBothChanged>['ask']
  onSaved: () => void
  onApplied: () => void
  /** What became of the light's last command. */
  onQueried: (status: PendingStripCommandStatus) => void
  onFailure: (error: unknown, options?: ErrorFeedbackOptions) => void
}

type EffectForm = { name: string; content: StripEffectDesign }

export type EffectEditor = ReturnType<typeof createEffectEditor>

type EffectEditorOptions = {
  /** Left out for a new effect. */
  effectId?: string
  name: string
  createId: () => string
  host: () => EffectEditorHost
}

export function createEffectEditor({ effectId, name: firstName, createId, host }: EffectEditorOptions) {
  const store = createStore<EffectEditorState>()(() => ({
    record: null,
    content: null,
    takeovers: 0,
    begunWith: null,
    name: firstName,
    isReading: effectId !== undefined,
    hasFailed: false,
    running: null,
    unanswered: null,
  }))
  const { getState: get, setState: set } = store
  let isRead = effectId === undefined
  /** The stored effect, as it was read last. */
  let newest: StripEffectRecord | null = null
  /** A save goes on when its screen is left, until another garden is open. */
  let saving = new AbortController().signal

  const saveJointly = createJointSave<StripEffectRecord, EffectForm>({
    formOf,
    keyOf: () => '',
    findStored: () => newest,
    async readNewest() {
      if (!newest) return
      const read = await findEffect(host().cloud.devices.stripCloud, newest.id, saving)
      // Another version of the app may have made of it what can't be edited here.
      if (!read || !stripCloudEffectIssue(read)) newest = read
    },
    choose: (disputes) => host().askAboutBoth(disputes.map(describeDispute)),
    adopt: ({ name, content }, record) => set({ name, record, ...takenOver(content) }),
    canSave: ({ content }) => designIssue(content) === null,
  })

  function takenOver(design: StripEffectDesign | null) {
    const { content, takeovers } = get()
    return { content: design, takeovers: isSame(content, design) ? takeovers : takeovers + 1 }
  }

  /** With each new context. What the last one cut off doesn't keep anybody waiting. */
  async function open() {
    const { devices, signal } = host().cloud
    // A save goes on, and what comes of it is shown here.
    if (get().running === 'apply') set({ running: null })
    if (isRead || effectId === undefined) return

    const keep = (changes: Partial<EffectEditorState>) => {
      if (!signal.aborted) set({ ...changes, isReading: false })
    }
    set({ isReading: true, hasFailed: false })
    await devices.stripCloud.getEffect(effectId, signal).then(
      (record) => {
        isRead ||= !signal.aborted
        keep({ record, name: record.name, content: stripCloudEffectIssue(record) ? null : record.content })
      },
      () => keep({ hasFailed: true }),
    )
  }

  /**
   * Nothing else runs meanwhile. Once the context has ended, only a failure is told: whoever has left takes the effect for
   * saved, or for what the strip plays.
   */
  async function run(
    running: 'save' | 'apply',
    work: (isStillHere: () => boolean) => Promise<void>,
    wanted = host().cloud.signal,
  ) {
    const { signal, device } = host().cloud
    const isStillHere = () => !signal.aborted
    set({ running })
    await work(isStillHere).catch((error) => {
      if (isCancellation(error, wanted)) return
      const { onFailure, application } = host()
      const played = application.requireSaved ? get().name : undefined
      const title = isStillHere() ? {} : { title: tx(`light.diy.${running}Failed`) }
      const reason = running === 'apply' ? stripFailure(error, device?.displayName, played) : {}
      onFailure(error, { ...title, ...reason })
    })
    if (isStillHere() || running === 'save') set({ running: null })
  }

  /** Tells what the design lacks, if anything. */
  function demandComplete(): boolean {
    const { content } = get()
    const issue = content && designIssue(content)
    if (issue) host().onFailure(new Error(issue))
    return !issue
  }

  async function save(name = get().name) {
    const { content, record, running } = get()
    const { cloud } = host()
    const trimmedName = name.trim()
    if (!content || !trimmedName || running || !cloud.canEdit || cloud.signal.aborted) return
    if (!demandComplete()) return

    const form = { name: trimmedName, content }
    const saveAll = async (isStillHere: () => boolean) => {
      const { unanswered } = get()
      const delivered = unanswered && (await deliver(unanswered).catch(nothingWhereOutdated))
      // An earlier try may have made it, and somebody has deleted it since.
      const isThere = delivered && (await findEffect(cloud.devices.stripCloud, delivered.id, saving))
      const answered = isThere ? delivered : null
      if (answered) set({ record: answered })
      newest = answered ?? record
      const isRepeated = unanswered && answered && isSame(formOf(unanswered), form)
      const saved = isRepeated ? answered : await saveJointly(newest, form, send)
      if (!saved) return
      // The cloud may write the same content in another order, by which it would seem changed.
      const savedContent = stripCloudEffectIssue(saved) ? get().content : saved.content
      set({ record: saved, name: saved.name, ...takenOver(savedContent) })
      if (isStillHere()) host().onSaved()
    }
    await inOpenGarden(host().account, (garden) => {
      saving = garden
      return run('save', saveAll, garden)
    })
  }

  const send = ({ name, content }: EffectForm, stored: StripEffectRecord | null) =>
    deliver(cloneStrip(saveRequest(stored, name, content, createId())))

  async function deliver(request: StripEffectSaveRequest): Promise<StripEffectRecord> {
    set({ unanswered: request })
    try {
      const saved = await host().cloud.devices.stripCloud.saveEffect(request, saving)
      set({ unanswered: null })
      keepChangedEffect(host().account.getState().accountId, saved)
      return saved
    } catch (error) {
      if (isAnsweredWithRefusal(error)) set({ unanswered: null })
      throw error
    }
  }

  async function apply() {
    const { content, record, running } = get()
    const { application, cloud, deviceTools } = host()
    if (!content || running || !isPlayable(get(), application)) return
    await run('apply', async (isStillHere) => {
      await application.apply(content, record, application.requireSaved).catch((error) => {
        // Saving takes over what somebody else has made of it.
        throw failureText(error) === 'effect_revision_conflict' ? new Error('changed_meanwhile') : error
      })
      if (isStillHere() && !application.handlesFeedback) host().onApplied()
    })
    // Whatever went through the cloud may still be on its way.
    if (!cloud.signal.aborted && deviceTools && !application.local.ready) cloud.queryCommand().catch(() => {})
  }

  async function queryCommand() {
    const { cloud, onQueried, onFailure } = host()
    try {
      const status = await cloud.queryCommand()
      if (status && !cloud.signal.aborted) onQueried(status)
    } catch (error) {
      if (!cloud.signal.aborted) onFailure(error)
    }
  }

  const start = (content: StripEffectDesign | null) => set({ content, begunWith: content })

  return {
    store,
    open,
    demandComplete,
    save,
    apply,
    queryCommand,
    rename: (name: string) => set({ name }),
    edit: (content: StripEffectDesign) => set({ content }),

    /** Begins a new effect, as soon as its strip's length is known. */
    begin(kind: StripEffectKind, segmentCount: number | null) {
      if (effectId === undefined && !get().content) start(createDesign(kind, segmentCount))
    },
    /** Drops the design of the other kind. */
    changeKind(kind: StripEffectKind, segmentCount: number | null) {
      const content = createDesign(kind, segmentCount)
      if (content && content.kind !== get().content?.kind) start(content)
    },
  }
}

function describeDispute({ field, mine, theirs }: Dispute<EffectForm>): BothChanged {
  // No words tell one design from another.
  if (field === 'content') return { title: tx('feedback.bothChanged.light'), mine: '', theirs: '' }
  return { title: tx('light.diy.nameA11y'), mine: mine ?? '', theirs: theirs ?? '' }
}

const formOf = ({ name, content }: EffectForm): EffectForm => ({ name, content })

/** Somebody has changed the effect meanwhile: what is shown is joined with their changes. */
function nothingWhereOutdated(failure: unknown): null {
  if (isOutdated(failure)) return null
  throw failure
}

function saveRequest(
  record: StripEffectRecord | null,
  name: string,
  content: StripEffectDesign,
  requestId: string,
): StripEffectSaveRequest {
  return {
    id: record?.id ?? null,
    expectedRevision: record?.revision ?? null,
    name,
    content,
    profileRevision: record?.profileRevision ?? null,
    activeSegmentCount:
      content.kind === 'recipe' ? (record?.activeSegmentCount ?? null) : content.segmentCount,
    requestId,
  }
}

export const isSavedAsShown = ({ record, name, content }: EffectEditorState): boolean =>
  record !== null && isSame({ name: record.name, content: record.content }, { name, content })

/** Saving now would only repeat the last save. */
export const isRepeat = ({ unanswered, name, content }: EffectEditorState): boolean =>
  unanswered !== null && content !== null && isSame(formOf(unanswered), { name, content })

/** Leaving now would lose something. */
export const hasUnsavedWork = (state: EffectEditorState): boolean =>
  isRepeat(state) ||
  (state.record ? state.content !== null && !isSavedAsShown(state) : !isSame(state.content, state.begunWith))

export const isPlayable = (
  state: EffectEditorState,
  { requireSaved, canApply }: Pick<StripEffectApplication, 'requireSaved' | 'canApply'>,
): boolean =>
  state.content !== null && (!requireSaved || isSavedAsShown(state)) && canApply(state.content, state.record)
