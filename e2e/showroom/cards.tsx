/*
 * Shows rows, cards and gradients of the app's interface, with controls placed inside things that
 * can be pressed themselves. A counter takes the presses of rows and cards, and a separate state
 * belongs to the irrigation switch. Keeping the two apart makes it possible to see whether a press
 * on a control also reached what lies around it. The gradients and icons at the end are there to
 * be looked at and change nothing.
 */
import { DropIcon } from 'phosphor-react-native/src/icons/Drop'
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../src/i18n'
import {
  DevicePowerButton,
  GardenSwitch,
  GlassCard,
  GradientView,
  GroupIcon,
  LightingDeviceIcon,
  Row,
  Section,
  StatusDot,
  StripDeviceIcon,
  Text,
} from '../../src/ui'

export function Cards() {
  const t = useTx()
  // Shown under the test id "presses", where browser tests read it. It starts at 0 with each page
  // load.
  const [presses, setPresses] = useState(0)
  // Starts on, so a first tap on the irrigation switch turns it off. The power button on the
  // strip's card turns it off as well, and does not count as a press.
  const [isOn, setIsOn] = useState(true)
  // Shared by rows, cards and the pending power button, so the number says that something was
  // pressed but not what.
  const press = () => setPresses(presses + 1)

  // The row with the switch and the cards with holdsControls have a press of their own around a
  // control. A tap on the switch should leave the counter alone, while a tap on the card's text
  // raises it by one. The pending button carries the counting handler itself, so a tap on it shows
  // up whether the button or its card lets it through.
  return (
    <>
      <Section
        title={t('home.lightGroupsSection')}
        action={<Text color="amberText">{t('common.viewAll')}</Text>}
      >
        <GlassCard>
          <Row
            icon={GroupIcon}
            title={t('home.newLightGroup')}
            subtitle={t('home.newLightGroupSubtitle')}
            onPress={press}
          />
          <Row
            icon={StripDeviceIcon}
            title={t('home.strip')}
            subtitle={t('home.chooseFavoritesHint')}
            value={t('home.localBleBestEffort')}
            onPress={press}
          />
          <Row
            icon={DropIcon}
            title={t('home.irrigation')}
            right={<GardenSwitch value={isOn} onValueChange={setIsOn} aria-label={t('home.irrigation')} />}
            onPress={press}
          />
          <Row title={t('common.unknown')} value={t('common.offline')} />
          <Row icon={TrashIcon} title={t('common.delete')} danger onPress={press} />
        </GlassCard>
      </Section>

      <Section title="GlassCard">
        <GlassCard onPress={press} holdsControls style={styles.device}>
          <LightingDeviceIcon type="light-strip" size={28} />
          <View style={styles.texts}>
            <Text kind="name">{t('home.strip')}</Text>
            <Text kind="detail">{t('home.brightness', { value: 70 })}</Text>
          </View>
          <StatusDot />
          <StatusDot active={false} />
          <DevicePowerButton state="on" label={t('power.turnOff')} onPress={() => setIsOn(false)} />
        </GlassCard>
        <GlassCard onPress={press} holdsControls style={styles.device}>
          <Text kind="name" style={styles.texts}>
            {t('home.simulated')}
          </Text>
          <DevicePowerButton state="on" label={t('power.unknown')} pending onPress={press} />
        </GlassCard>
        <GlassCard flat style={styles.device}>
          <LightingDeviceIcon type="tw" size={28} color="#E8BC70" />
          <Text style={styles.texts}>{t('home.emptyBody')}</Text>
        </GlassCard>
        <Text kind="detail" testID="presses">
          {presses}
        </Text>
      </Section>

      <Section title="GradientView">
        <GradientView colors={['#E8BC70', '#182129']} style={styles.gradient} />
        <GradientView
          colors={['#f00', '#0f0', '#00f']}
          locations={[0, 0.48, 1]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 1, y: 0.5 }}
          style={styles.gradient}
        >
          <Text kind="title">{t('common.done')}</Text>
        </GradientView>
      </Section>
      <View style={styles.icons}>
        <StripDeviceIcon size={140} />
        <StripDeviceIcon color="#8BB4D6" />
      </View>
    </>
  )
}

/**
 * The texts take the width that is left, which pushes dots and buttons to the card's right edge.
 * The gradient needs its fixed height because the first one has no content that could give it any.
 */
const styles = StyleSheet.create({
  device: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14 },
  texts: { flex: 1 },
  gradient: { height: 60, borderRadius: 13, alignItems: 'center', justifyContent: 'center' },
  icons: { flexDirection: 'row', alignItems: 'center', gap: 20 },
})
