/*
 * Shows the saved length of a strip and the controls for changing it. The way leads from a draft
 * length to a preview on the strip, and from there to saving, adjusting further or cancelling.
 * Each press calls a method of the calibration object, and what comes of it is read from the state
 * beside it. Without a ready link, the connect card stands in place of the controls.
 */
import { RulerIcon } from 'phosphor-react-native/src/icons/Ruler'
import { useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import {
  GlassCard,
  Notice,
  Placeholder,
  PrimaryButton,
  Row,
  SpokenText,
  Text,
  ViewOnlyNotice,
} from '../../../ui'
import { ConnectStripCard } from './connect-strip-card'
import { lengthCalibrationErrorBody } from './length-calibration-error'
import { LengthPreview } from './length-preview'
import { LengthStepper, useTypedLength } from './length-stepper'
import { lengthText, stepHint, unitsAndLength } from './length-texts'
import type { LengthCalibrationState, LightLengthCalibration } from './light-length-calibration'
import { StripEnd } from './strip-end'
import type { StripLinkView } from './strip-link'
import { useLeaveGuard } from './use-leave-guard'
import { useLengthCalibration } from './use-length-calibration'

/** The saved length, and below it what it takes to change it. For one connection of the strip. */
export function LengthCalibrator({ link }: { link: StripLinkView }) {
  const t = useTx()
  const { calibration, state } = useLengthCalibration(link)
  // Null until the strip has been read; the row then shows a hint in place of the saved length.
  const { configuration } = state
  useLeaveGuard(calibration, state, link.canEdit)

  return (
    <>
      <GlassCard flat>
        <Row
          icon={RulerIcon}
          title={t('light.calibration.savedLength')}
          value={
            configuration
              ? unitsAndLength(configuration, configuration.topology.committedCutUnits)
              : t('light.calibration.readAfterConnection')
          }
        />
      </GlassCard>
      {!link.canEdit && <ViewOnlyNotice body={t('light.calibration.guestBody')} />}
      {link.isReady ? (
        <LengthCard calibration={calibration} state={state} canEdit={link.canEdit} />
      ) : (
        <ConnectStripCard {...link} />
      )}
    </>
  )
}

type LengthCardProps = {
  calibration: LightLengthCalibration | null
  state: LengthCalibrationState
  canEdit: boolean
}

/**
 * With an error and no configuration, only the notice and the refresh button appear. Otherwise the
 * stepper and the strip's end are shown, followed by the start button or, during a preview, by
 * LengthPreview. The stepper stays visible in a preview, but canAdjust locks it.
 */
function LengthCard({ calibration, state, canEdit }: LengthCardProps) {
  const t = useTx()
  // busy is what locks the controls; operation names the running step and only picks the label and
  // the running look of its button.
  const { configuration, draftCutUnits, busy, operation, preview, canSave, uncertain, error } = state
  // Kept here and not in the stepper, because its validity also decides about the start button and
  // the error text.
  const typed = useTypedLength(draftCutUnits, configuration)
  // The saved length as text, from before the last save. The state has only the new one
  // afterwards, and Outcome shows both, such as "1 m → 1.2 m" for 10 and 12 units of 10 cm.
  const [lengthBefore, setLengthBefore] = useState('')
  const isLocked = !canEdit || busy
  // Another reading is offered after a failure, in doubt, or for a preview that can't be saved,
  // such as one started over an earlier connection. The last case waits until no step is running,
  // as canSave may be false just for the time of a step.
  const needsRefresh = error !== null || uncertain || (preview && !canSave && !busy)

  // An error lets the card through even without a configuration. Otherwise a failed first reading
  // would look like endless loading, with no button to try again. The hooks stand above this
  // return, since React needs them in each render.
  if (!calibration || (!configuration && !error))
    return <Placeholder label={t('light.calibration.loading')} />

  function save() {
    // Has to be noted before save() runs, since a successful save replaces committedCutUnits.
    if (configuration) setLengthBefore(lengthText(configuration, configuration.topology.committedCutUnits))
    void calibration?.save()
  }
  // Needs no length: each valid keystroke has already reached the draft through onChange. The
  // promise isn't awaited, because progress and failure show in the state.
  function start() {
    Keyboard.dismiss()
    void calibration?.start()
  }

  return (
    <>
      {error && (
        <Notice
          title={t('light.calibration.errorTitle')}
          body={t(`light.calibration.${lengthCalibrationErrorBody(error)}`)}
        />
      )}
      {needsRefresh && (
        <PrimaryButton
          kind="secondary"
          label={t('light.calibration.refresh')}
          disabled={busy}
          onPress={() => calibration.refresh()}
        />
      )}
      {configuration && (
        <GlassCard flat>
          <View style={styles.part}>
            <View style={styles.titleLine}>
              <Text kind="name" role="heading" style={styles.title}>
                {t('light.calibration.settingLength')}
              </Text>
              <Text>{unitsAndLength(configuration, draftCutUnits)}</Text>
            </View>
            <LengthStepper
              typed={typed}
              cutUnits={draftCutUnits}
              maxCutUnits={configuration.maxCutUnits}
              disabled={isLocked || !state.canAdjust}
              onChange={(cutUnits) => calibration.setDraftCutUnits(cutUnits)}
            />
          </View>
          <StripEnd share={draftCutUnits / configuration.maxCutUnits} isShown={preview} />
          <View style={styles.part}>
            {preview ? (
              <LengthPreview
                state={state}
                needsRefresh={needsRefresh}
                disabled={isLocked}
                onSave={save}
                onContinue={() => calibration.continueAdjusting()}
                onCancel={() => calibration.cancel()}
              />
            ) : (
              <>
                {typed.isValid || busy ? (
                  <Text>{busy ? t('light.calibration.working') : stepHint(configuration)}</Text>
                ) : (
                  <SpokenText color="danger" role="alert">
                    {t('light.calibration.inputError', { max: configuration.maxCutUnits })}
                  </SpokenText>
                )}
                <PrimaryButton
                  label={t(
                    operation === 'preview' ? 'light.calibration.previewing' : 'light.calibration.start',
                  )}
                  isRunning={operation === 'preview'}
                  disabled={isLocked || !state.canAdjust || !typed.isValid}
                  onPress={start}
                />
              </>
            )}
            {busy && preview && <Text>{t('light.calibration.working')}</Text>}
            {!busy && !error && <Outcome state={state} lengthBefore={lengthBefore} />}
          </View>
        </GlassCard>
      )}
    </>
  )
}

/** How the last step ended. */
function Outcome({ state, lengthBefore }: { state: LengthCalibrationState; lengthBefore: string }) {
  const t = useTx()
  const { configuration, outcome } = state
  // 'idle' means that there is no result to tell, as after the choice to go on adjusting.
  if (!configuration || outcome === 'idle') return null
  // Any outcome but 'saved' doubles as the end of a text key, such as "light.calibration.expired",
  // so a new outcome needs a text of the same name.
  const text =
    outcome === 'saved'
      ? `${lengthBefore} → ${lengthText(configuration, configuration.topology.committedCutUnits)}`
      : t(`light.calibration.${outcome}`)
  return <SpokenText color={outcome === 'saved' ? 'success' : 'mutedStrong'}>{text}</SpokenText>
}

const styles = StyleSheet.create({
  part: { gap: 12, padding: 14 },
  titleLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  title: { flexGrow: 1 },
})
