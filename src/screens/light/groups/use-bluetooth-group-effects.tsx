/*
 * Lets the effect library and editor work on a whole light group over Bluetooth. The hook joins
 * the group, the yard and the state of each member strip into one target, and derives from it what
 * may be created, what stands in the way and whether a saved effect can be applied. Applying
 * checks that target again, hands the effect to the hub and keeps the results strip by strip. A
 * signal from `useVisit` runs through all of this and ties each result to the situation in which
 * it was started.
 */
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useShallow } from 'zustand/react/shallow'
import { maximumBleConnections } from '../../../ble'
import { bluetoothGroupEffectSupport, throwIfAborted } from '../../../device-control'
import type { LightGroupMemberResult, YardLightGroup } from '../../../device-hub'
import { type MessageKey, useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useDevices, useDevicesStore, useNeededLinks, useStripConnections } from '../../../state/devices'
import { useMayControl } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import { GlassCard, SpokenText } from '../../../ui'
import type { StripEffectApplication, StripEffectContext } from '../../light-controls'
import { useVisit } from '../../visit'
import {
  areAllReady,
  type EffectTarget,
  effectObstacle,
  effectRunVariant,
  type GroupMember,
  isOpenToChange,
  playableEffect,
} from './group-effects'

/** A light group as the effect library and editor know their target. */
export function useBluetoothGroupEffects(groupId: string, requiredRevision?: number) {
  const t = useTx()
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const mayControl = useMayControl()
  const stripCloud = useDevices((devices) => devices.stripCloud)
  const accountId = useCorvane((account) => account.accountId)
  const yard = useCorvane((account) => account.activeYard)
  const group = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId)) ?? null
  const members = useGroupMembers(group)
  // Lists what a run depends on: account, yard, role, group, its revision and members, and the
  // revision asked for. `apply` checks this signal, hands it to the hub and stores it with the
  // results.
  const { signal, renew } = useVisit(
    accountId,
    yard?.id,
    yard?.role,
    groupId,
    group?.revision,
    group?.memberIds,
    requiredRevision,
  )
  const [lastRun, setLastRun] = useState<{ signal: AbortSignal; results: LightGroupMemberResult[] } | null>(
    null,
  )
  // Results count only under the signal they were stored with. Those of an earlier one drop out by
  // this comparison, without an effect having to clear them.
  const results = lastRun?.signal === signal ? lastRun.results : null

  const target: EffectTarget = { group, requiredRevision, yard, members }
  const canEdit = isOpenToChange(target)
  const isReady = areAllReady(members)
  const isTooLarge = members.length > maximumBleConnections
  // A group with more strips than the phone can hold links to asks for none, because the effect
  // couldn't reach all of them anyway.
  useNeededLinks(...(isTooLarge ? [] : members.map(({ id }) => id)))
  const howToConnect = isTooLarge
    ? t('groups.tooManyForBluetooth', { count: maximumBleConnections })
    : t('groups.bluetoothRequired')
  const support = bluetoothGroupEffectSupport(
    members.map(({ id }) => id),
    (id) => members.find((member) => member.id === id) ?? null,
  )

  // A group has no single light state to offer, so state, error, loading and blocking are fixed
  // here. Reloading means renewing the visit.
  const context: StripEffectContext = {
    devices: { stripCloud },
    workspace: { accountId, activeYard: yard },
    signal,
    canEdit,
    state: null,
    error: false,
    loading: false,
    commandBlocked: false,
    queryCommand: async () => undefined,
    reload: renew,
  }

  // The results of the last run take the place of the list of missing strips. That list is meant
  // for somebody who may control the group, and only where its size allows Bluetooth at all.
  const application: StripEffectApplication = {
    local: { ready: isReady, capabilities: null },
    segmentCount: support.segmentCount,
    requireSaved: true,
    handlesFeedback: true,
    feedback: results ? (
      <MemberResults results={results} />
    ) : (
      mayControl && !isTooLarge && <MissingMembers members={members} />
    ),
    applyLabel: t('groups.applySavedEffect'),
    unavailableReason: isReady || !mayControl ? null : howToConnect,
    // Needs both the right to change the group and members that support this kind of effect.
    canCreate: (kind) => canEdit && support[kind],

    // Without the right to control there is no issue to tell, so the answer is null. An obstacle
    // other than `connection` is an object with the strip's name, which fills the placeholder of
    // the message.
    effectIssue(design, record) {
      const obstacle = mayControl ? effectObstacle(members, design, record) : null
      if (obstacle === null) return null
      return obstacle === 'connection' ? howToConnect : t('groups.memberEffectIncompatible', obstacle)
    },

    // Runs the very check that `apply` makes and turns its exception into false, so both judge the
    // same target by the same rules.
    canApply(design, record) {
      try {
        playableEffect(target, design, record)
        return true
      } catch {
        return false
      }
    },

    // The old results go first, so they can't be taken for those of this run. If the check refuses
    // the effect, it throws before the hub is asked for anything.
    async apply(design, record) {
      throwIfAborted(signal)
      setLastRun(null)
      const { effect, groupRevision } = playableEffect(target, design, record)
      const news = await hub
        .getState()
        .executeBluetoothLightGroupEffect(groupId, groupRevision, effect.id, effect.revision, signal)
      // The visit may have ended while the strips were at work. Then this throws, and neither
      // results nor a notice appear in a situation they don't belong to.
      throwIfAborted(signal)
      setLastRun({ signal, results: news })
      // Only executed counts: two executed and one unconfirmed are told as 2 of 3.
      const succeeded = news.filter(({ status }) => status === 'executed').length
      notify(t('groups.localEffectResult', { succeeded, total: news.length }), {
        variant: effectRunVariant(news),
      })
    },
  }

  return { application, context, results, group, support }
}

/**
 * One shared array, so that a missing group gives the same member list on each render instead of a
 * new empty one.
 */
const noMembers: readonly string[] = []

/** A member that isn't a strip on this phone is never ready. */
function useGroupMembers(group: YardLightGroup | null): GroupMember[] {
  const memberIds = group?.memberIds ?? noMembers
  const connections = useStripConnections(memberIds)
  const devices = useDevices((hub) => hub.devices)
  // The selector builds a new array each time it runs. Comparing entry by entry keeps that from
  // counting as a change; without it, the component would render again although no snapshot
  // differs.
  const snapshots = useDevices(
    useShallow((hub) => memberIds.map((id) => hub.getLightSession(id)?.snapshot ?? null)),
  )
  // Connections and snapshots are matched to the ids by position, so all three must keep the order
  // of `memberIds`. A member that this phone doesn't know is shown by its id.
  return memberIds.map((id, index) => {
    const strip = devices.find((device) => device.id === id && device.kind === 'light-strip')
    return {
      id,
      name: strip?.displayName ?? id,
      ready: strip !== undefined && connections[index] === 'ready',
      snapshot: snapshots[index] ?? null,
    }
  })
}

/** What became of the last effect, strip by strip. */
const MemberResults = ({ results }: { results: readonly LightGroupMemberResult[] }) => {
  const t = useTx()
  const lines = results.map(({ deviceId, name, status }) => ({
    id: deviceId,
    name,
    state: t(resultKey(status)),
  }))
  return <MemberLines lines={lines} />
}

/** Which strips are left to connect, once the first one is. */
function MissingMembers({ members }: { members: readonly GroupMember[] }) {
  const t = useTx()
  const missing = members.filter(({ ready }) => !ready)
  // Nothing to list when all are ready. When none is, the reason for being unavailable already
  // says what to do. With one of three ready, the other two are listed.
  if (missing.length === 0 || missing.length === members.length) return null
  const state = [t('connection.ble'), t('connection.disconnected')].join(' · ')
  return <MemberLines lines={missing.map(({ id, name }) => ({ id, name, state }))} />
}

const MemberLines = ({ lines }: { lines: readonly { id: string; name: string; state: string }[] }) => (
  <GlassCard flat style={styles.results}>
    {lines.map(({ id, name, state }) => (
      <SpokenText key={id} color="text">
        {[name, state].join(' · ')}
      </SpokenText>
    ))}
  </GlassCard>
)

/**
 * Whatever is neither executed nor clearly failed is told as unconfirmed, so an open outcome never
 * reads as success or failure.
 */
function resultKey(status: LightGroupMemberResult['status']): MessageKey {
  if (status === 'executed') return 'groups.resultExecuted'
  return status === 'failed' || status === 'not_sent' ? 'groups.resultFailed' : 'groups.resultUnconfirmed'
}

const styles = StyleSheet.create({
  results: { paddingVertical: 10, paddingHorizontal: 14 },
})
