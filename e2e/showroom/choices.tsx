/*
 * Shows the controls for choosing: one of several as chips or segments, and any number of
 * weekdays. Each has its own state here, so it answers to taps as it would in the app. Disabled
 * examples stand beside the working ones.
 */
import { BellRingingIcon } from 'phosphor-react-native/src/icons/BellRinging'
import { ClockIcon } from 'phosphor-react-native/src/icons/Clock'
import { SunHorizonIcon } from 'phosphor-react-native/src/icons/SunHorizon'
import { useState } from 'react'
import { useTx } from '../../src/i18n'
import { Chip, ChipRow, GlassCard, Section, Segments, WeekdayRow } from '../../src/ui'

/**
 * The literal types matter: they let the translation keys built from a day be checked as known
 * keys.
 */
const days = [1, 2, 3, 4, 5, 6, 7] as const

export function Choices() {
  const t = useTx()
  const [role, setRole] = useState<'owner' | 'user' | 'guest'>('owner')
  const [part, setPart] = useState<'fixed' | 'solar' | 'change'>('fixed')
  const [chosen, setChosen] = useState([1, 2, 3, 4, 5])
  // Taps decide the order: taking 3 out of 1 to 5 and putting it back gives 1, 2, 4, 5, 3. Ask
  // whether a day is included, not where it stands.
  const toggle = (day: number) =>
    setChosen(chosen.includes(day) ? chosen.filter((each) => each !== day) : [...chosen, day])

  // Both lists of labels follow the order of days, so the same index means the same day. The two
  // rows share this object, and the disabled one mirrors the other.
  const week = {
    labels: days.map((day) => t(`schedule.weekdayShort.${day}`)),
    spokenLabels: days.map((day) => t(`schedule.weekday.${day}`)),
    isChosen: (day: number) => chosen.includes(day),
    onToggle: toggle,
  }

  return (
    <>
      <Section title="ChipRow">
        <ChipRow
          label={t('home.addToYard')}
          options={(['owner', 'user', 'guest'] as const).map((value) => ({
            value,
            label: t(`roles.${value}`),
          }))}
          value={role}
          onChange={setRole}
        />
        <Chip label={t('common.disabled')} isChosen={false} disabled onPress={() => {}} />
      </Section>
      <Section title="Segments">
        <Segments
          options={[
            { value: 'fixed', label: t('automation.fixedTimeTab'), icon: ClockIcon },
            { value: 'solar', label: t('automation.solarTab'), icon: SunHorizonIcon },
            { value: 'change', label: t('automation.stateChangeTab'), icon: BellRingingIcon },
          ]}
          value={part}
          onChange={setPart}
        />
      </Section>
      <Section title="WeekdayRow">
        <GlassCard flat style={{ gap: 14, padding: 14 }}>
          <WeekdayRow {...week} />
          <WeekdayRow {...week} disabled />
        </GlassCard>
      </Section>
    </>
  )
}
