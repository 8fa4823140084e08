/*
 * Collects what a new garden needs, and creates it. The screen holds the fields and works out what
 * is still missing, while a hook below runs the creation, guards unsaved work and leaves the page
 * afterwards. The position isn't typed but comes from a hook of its own, and without it the button
 * stays disabled. A signed-in account creates the garden through the cloud request; builds with
 * demo gardens can put one straight into the local store when no cloud is configured.
 */
import { HouseLineIcon } from 'phosphor-react-native/src/icons/HouseLine'
import { useEffect, useRef, useState } from 'react'
import { Keyboard, type ScrollView, StyleSheet, type TextInput } from 'react-native'
import { validYardTimeZone } from '../../domain'
import { useTx } from '../../i18n'
import { SHOW_DEMO_GARDENS } from '../../platform/build-flags'
import type { Position } from '../../platform/position'
import { reducedMotion } from '../../platform/views/reduced-motion'
import { useCorvane, useCorvaneStore } from '../../state/account'
import { useGarden } from '../../state/garden'
import { useToast } from '../../state/toast'
import {
  CardSection,
  Field,
  Footer,
  Intro,
  PrimaryButton,
  Screen,
  ScreenHeader,
  stillMissing,
  Text,
  useErrorFeedback,
  useIsRoomy,
} from '../../ui'
import { type ScreenProps, useAppNavigation } from '../navigation'
import { useRunning } from '../one-action'
import { useUnsavedWork } from '../unsaved-work'
import { AreaChoice } from './area-choice'
import { createLocalYard } from './local-yard'
import { PositionLine } from './position-line'
import { TimeZoneField } from './time-zone-field'
import { getDeviceTimezone } from './time-zones'
import { useYardCreationLocation } from './use-yard-creation-location'
import { useYardFormScope } from './use-yard-form-scope'
import { createYardCreation } from './yard-creation'

/** The keyboard needs so long to come up. */
const keyboardMs = 180

export function CreateYardScreen({ navigation }: ScreenProps<'CreateYard'>) {
  const t = useTx()
  const [name, setName] = useState('')
  const [address, setAddress] = useState('')
  const [areas, setAreas] = useState<string[]>([])
  const [typedArea, setTypedArea] = useState('')
  // Read once and kept, so that the comparison with the chosen zone below means a choice of the
  // user's, even if the phone's zone changes while the form is open.
  const [phoneZone] = useState(getDeviceTimezone)
  const [timeZone, setTimeZone] = useState(phoneZone)
  const accountId = useCorvane((account) => account.accountId)
  // The point goes into the request; the rest only feeds the line that tells how finding the
  // position is going.
  const { point, ...position } = useYardCreationLocation(accountId)
  // The three texts are joined before trimming, so blanks alone don't count as work. Neither does
  // the position, which nobody typed.
  const hasUnsavedWork =
    areas.length > 0 || timeZone !== phoneZone || `${name}${address}${typedArea}`.trim() !== ''
  const { isCreating, create } = useYardCreation(hasUnsavedWork)
  const isRoomy = useIsRoomy()
  const page = useRef<ScrollView>(null)
  const addressInput = useRef<TextInput>(null)

  // Whoever has typed an area wants it, also without the plus.
  const allAreas = [...new Set([...areas, typedArea.trim()])].filter(Boolean)
  // Each entry is the name of something missing, or false. A typed area counts already: with
  // 'Pool' chosen and ' Pool ' in the field the set keeps one 'Pool', and an empty field adds '',
  // which the filter drops.
  const lack = stillMissing(
    !name.trim() && t('yards.name'),
    !address.trim() && t('yards.address'),
    allAreas.length === 0 && t('yards.areas'),
    // Where there is room, the line above the button says it.
    !isRoomy && position.error !== null && t('yards.yourLocation'),
  )
  // Scrolling at once would measure the page before the keyboard has taken its room, and the field
  // could end up behind it.
  const showLastField = () =>
    setTimeout(() => page.current?.scrollToEnd({ animated: !reducedMotion.isOn() }), keyboardMs)

  return (
    <>
      <ScreenHeader title={t('yards.newYard')} subtitle={t('yards.fillInfo')} onBack={navigation.goBack} />
      <Screen scrollRef={page} contentStyle={styles.content}>
        <Intro icon={HouseLineIcon} title={t('yards.createIntro')} body={t('yards.createIntroBody')} />
        <CardSection title={t('yards.basic')} isPadded>
          <Field
            label={t('yards.name')}
            placeholder={t('yards.namePlaceholder')}
            maxLength={100}
            returnKeyType="next"
            submitBehavior="submit"
            value={name}
            onChangeText={setName}
            onSubmitEditing={() => addressInput.current?.focus()}
          />
          <Field
            inputRef={addressInput}
            label={t('yards.address')}
            placeholder={t('yards.addressPlaceholder')}
            autoComplete="street-address"
            returnKeyType="done"
            value={address}
            onChangeText={setAddress}
          />
          <TimeZoneField
            value={timeZone}
            phoneZone={phoneZone}
            phoneNote={t('timezones.autoFromPhone')}
            hint={t('yards.timezoneDefaultHint')}
            onChange={setTimeZone}
          />
        </CardSection>
        <CardSection title={t('yards.areas')} isPadded>
          <AreaChoice
            areas={areas}
            onChange={setAreas}
            typed={typedArea}
            onType={setTypedArea}
            onTyping={showLastField}
          />
        </CardSection>
        {!isRoomy && <PositionLine {...position} />}
      </Screen>
      <Footer>
        {isRoomy && <PositionLine {...position} />}
        {/* It may be out of sight. */}
        {lack && <Text style={styles.lack}>{lack}</Text>}
        <PrimaryButton
          label={t(isCreating ? 'yards.creating' : 'home.createYard')}
          icon={HouseLineIcon}
          isRunning={isCreating}
          disabled={!point || !validYardTimeZone(timeZone)}
          whyNot={lack}
          onPress={() => point && create({ name, address, timeZone, areas: allAreas, position: point })}
          style={styles.create}
        />
      </Footer>
    </>
  )
}

type NewYard = { name: string; address: string; timeZone: string; areas: string[]; position: Position }

/**
 * Everything around the creation that isn't a field. It is told of unsaved work because only here
 * is it known whether that work is being sent.
 */
function useYardCreation(hasUnsavedWork: boolean) {
  const t = useTx()
  const navigation = useAppNavigation()
  const report = useErrorFeedback()
  const notify = useToast((toasts) => toasts.notify)
  const account = useCorvaneStore()
  const accountId = useCorvane((state) => state.accountId)
  const addYard = useGarden((garden) => garden.addYard)
  // One object for as long as the screen lives, so that a second press meets the same request
  // state as the first. It gets the function that reads the account, not a copy of the account.
  const [creation] = useState(() => createYardCreation(account.getState))
  const action = useYardFormScope(accountId)
  const isCreating = useRunning(action, Boolean)
  // Nobody is asked about leaving while the garden is being created. If that fails, the running
  // state ends, the question returns, and the fields are still filled in.
  const leaveSettled = useUnsavedWork(hasUnsavedWork && !isCreating)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another account's garden is another request
  useEffect(() => creation.forget(), [creation, accountId])

  // The fields are still filled at this point, and the screen may not have been drawn since, so an
  // ordinary goBack could bring up the question about unsaved work. Leaving through leaveSettled
  // avoids that. Where there is nothing to go back to, the device list takes this screen's place.
  function finish() {
    notify(t('yards.created'))
    leaveSettled(() => {
      if (navigation.canGoBack()) navigation.goBack()
      else navigation.replace('Tabs', { screen: 'Devices' })
    })
  }

  function create(yard: NewYard) {
    Keyboard.dismiss()
    const { authStatus } = account.getState()
    // This way needs no account and no waiting, so it goes past the action: the garden is in the
    // store before finish is called.
    if (SHOW_DEMO_GARDENS && authStatus === 'unconfigured') {
      addYard(createLocalYard(yard))
      return finish()
    }
    // The status is read now, while the id is from the last drawing; both are needed. The form
    // stays open after the report.
    if (authStatus !== 'signed-in' || !accountId) return report(new Error('unauthenticated'))

    // The request is flat: the areas go under another name, and the position's own fields stand
    // beside name, address and time zone.
    const { areas: initialAreas, position, ...fields } = yard
    const work = async (isStillHere: () => boolean) => {
      // A failure is thrown from here to the action, so finish isn't reached and the form stays.
      // After a success, somebody who has left gets neither the toast nor a change of screen.
      await creation.create({ ...fields, ...position, initialAreas })
      if (isStillHere()) finish()
    }
    action.run(true, work, { fallbackMessage: t('yards.createFailed'), isMissedElsewhere: true })
  }

  return { isCreating, create }
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12 },
  create: { flex: 1 },
  lack: { width: '100%' },
})
