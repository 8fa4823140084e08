/*
 * Shows the form of one program and turns each input into a whole changed program for its owner.
 * The parts hand their results to one function, which either passes the program on or keeps the
 * reason for refusing it. That reason is the only state here: the values come from the props, so
 * an accepted change is visible once the owner passes it back.
 */
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import {
  PROGRAM_PROBLEM_TEXTS,
  type ProgramProblem,
  type TidroProgram,
  type TidroProgramParameters,
  type TidroSite,
} from '../../../irrigation'
import { GlassCard, SwitchRow, ViewOnlyNotice } from '../../../ui'
import { InlineNotice } from '../kit'
import { RepeatCard } from './repeat-card'
import { StartTimes } from './start-times'
import { ZoneDurations } from './zone-durations'

type TidroProgramEditorProps = {
  value: TidroProgram
  sites: readonly TidroSite[]
  site1IsMaster: boolean
  usesRotationProgram: boolean
  readOnly: boolean
  /** Called with each changed program; nothing is stored here. */
  onChange: (program: TidroProgram) => void
}

/** What every part of the form is given. */
export type ProgramFormProps = Pick<TidroProgramEditorProps, 'value' | 'readOnly'> & {
  /** Takes the changed program, or why it can't be changed so. True: it is changed. */
  apply: (result: TidroProgram | ProgramProblem) => boolean
}

export function TidroProgramEditor(props: TidroProgramEditorProps) {
  const { value, sites, site1IsMaster, usesRotationProgram, readOnly, onChange } = props
  const t = useTx()
  // The latest refusal. It stays until another result comes in: an accepted change clears it,
  // another refusal replaces it.
  const [problem, setProblem] = useState<ProgramProblem | null>(null)

  // The one way out for all changes. A problem is a string and a program an object, so the type of
  // the result tells them apart.
  function apply(result: TidroProgram | ProgramProblem): boolean {
    // Comes first, so that a read-only form neither passes on a program nor shows a refusal.
    if (readOnly) return false
    const isRefused = typeof result === 'string'
    setProblem(isRefused ? result : null)
    // Marked here for all parts, so no part has to remember it. Putting an earlier value back
    // counts as a change too.
    if (!isRefused) onChange({ ...result, hasPendingChanges: true })
    return !isRefused
  }
  // Merges into the present parameters: change({ ecEnabled: true }) leaves the repeat mode and the
  // seasonal adjustment as they are.
  const change = (parameters: Partial<TidroProgramParameters>) =>
    apply({ ...value, parameters: { ...value.parameters, ...parameters } })
  // Where it happened: the end of the form may be out of sight.
  const notice = problem && (
    <InlineNotice
      kind="error"
      title={t('tidro.editor.cannotEdit')}
      body={t(PROGRAM_PROBLEM_TEXTS[problem])}
    />
  )
  // Chooses one of two places for the notice: 'last_site' puts it below the zone durations, a
  // problem other than these two below the start times.
  const isAboutZones = problem === 'last_site' || problem === 'invalid_duration'

  // Where site 1 is the master, the zone part doesn't get it: of sites 1, 2 and 3 it is given 2
  // and 3.
  return (
    <>
      <RepeatCard parameters={value.parameters} readOnly={readOnly} onChange={change} />
      <View style={styles.part}>
        <StartTimes value={value} readOnly={readOnly} apply={apply} />
        {!isAboutZones && notice}
      </View>
      <View style={styles.part}>
        <ZoneDurations
          value={value}
          readOnly={readOnly}
          apply={apply}
          sites={sites.filter(({ number }) => !(site1IsMaster && number === 1))}
          hasTotal={usesRotationProgram}
        />
        {isAboutZones && notice}
      </View>
      <GlassCard flat>
        <SwitchRow
          icon={DropIcon}
          title={t('tidro.editor.ecDuration')}
          subtitle={t('tidro.editor.ecHint')}
          value={value.parameters.ecEnabled}
          disabled={readOnly}
          onChange={(ecEnabled) => change({ ecEnabled })}
        />
        <SwitchRow
          icon={SunHorizonIcon}
          title={t('tidro.editor.seasonAdj')}
          subtitle={t('tidro.editor.seasonHint')}
          value={value.parameters.seasonalAdjustmentEnabled}
          disabled={readOnly}
          onChange={(seasonalAdjustmentEnabled) => change({ seasonalAdjustmentEnabled })}
        />
      </GlassCard>
      {readOnly && <ViewOnlyNotice title={t('tidro.readOnlyTitle')} body={t('tidro.editor.readOnlyBody')} />}
    </>
  )
}

const styles = StyleSheet.create({ part: { gap: 10 } })
