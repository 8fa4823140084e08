/*
 * Shows the form controls with state held on the page. The three switches share one boolean, so a
 * change made on one shows on all of them, the disabled one included. The brightness is printed
 * beside its slider's heading, which makes the reported value readable while the slider moves.
 */
import { EyeIcon } from 'phosphor-react-native/src/icons/Eye'
import { LockIcon } from 'phosphor-react-native/src/icons/Lock'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import {
  BrightnessSlider,
  ChoiceChips,
  Field,
  GardenSwitch,
  GlassCard,
  IconButton,
  Row,
  Section,
  Text,
} from '../../src/ui'

/**
 * The two password fields get neither a value nor a handler, so what is typed there is not held
 * here. The second row of chips keeps an empty value that matches neither of its options, which
 * shows chips with nothing chosen.
 */
export function Forms() {
  const t = useTx()
  // Starts without an '@', so the field shows its error from the beginning and drops it once one
  // is typed.
  const [email, setEmail] = useState('')
  const [isOn, setIsOn] = useState(false)
  const [brightness, setBrightness] = useState(70)
  // A choice is stored as its translated label, so the labels must differ from each other to tell
  // the chips apart.
  const areas = [t('roles.owner'), t('roles.user'), t('roles.guest'), t('home.simulated')]
  // Stays undefined until a chip is pressed, and `area ?? areas[0] ?? ''` then picks the first
  // label. The last fallback would only count for an empty list.
  const [area, setArea] = useState<string>()

  return (
    <>
      <Section title="Field">
        <View style={styles.fields}>
          <Field
            label={t('auth.emailAddress')}
            placeholder="ana@example.com"
            value={email}
            onChangeText={setEmail}
            error={email.includes('@') ? '' : t('feedback.invalidInput')}
          />
          <Field label={t('auth.password')} placeholder={t('auth.passwordPlaceholder')} secureTextEntry />
          <Field
            label={t('auth.newPassword')}
            icon={LockIcon}
            end={<IconButton icon={EyeIcon} variant="plain" size={20} diameter={44} aria-label="Show" />}
            secureTextEntry
          />
        </View>
      </Section>
      <Section title="GardenSwitch">
        <GlassCard>
          <Row
            title={t('common.enabled')}
            subtitle={t('home.sensitiveHint')}
            right={<GardenSwitch value={isOn} onValueChange={setIsOn} aria-label={t('common.enabled')} />}
          />
          <Row
            title={t('common.disabled')}
            right={
              <GardenSwitch value={isOn} disabled onValueChange={setIsOn} aria-label={t('common.disabled')} />
            }
          />
          <Row
            title="0.8"
            right={<GardenSwitch value={isOn} scale={0.8} onValueChange={setIsOn} aria-label="0.8" />}
          />
        </GlassCard>
      </Section>
      <Section title="ChoiceChips">
        <ChoiceChips options={areas} value={area ?? areas[0] ?? ''} onChange={setArea} />
        <ChoiceChips options={[t('auth.email'), t('auth.phone')]} value="" onChange={() => {}} />
      </Section>
      <Section title="BrightnessSlider" action={<Text>{brightness} %</Text>}>
        <BrightnessSlider value={brightness} onChange={setBrightness} />
      </Section>
    </>
  )
}

const styles = StyleSheet.create({ fields: { gap: 18 } })
