/*
 * Lets an installer edit the public card, or says why there is nothing to edit. The outer screen
 * chooses between the two from the account store. The editor hands sharedInstallerCard to
 * useSharedFields, which then holds the form and does the saving. One action runs the save, and
 * its running state drives both the save button and the guard on unsaved work.
 */
import { BuildingsIcon } from 'phosphor-react-native/src/icons/Buildings'
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { LockSimpleIcon } from 'phosphor-react-native/src/icons/LockSimple'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { Keyboard, StyleSheet } from 'react-native'
import { getCorvaneClient, type InstallerOrganization } from '../../cloud'
import { useTx } from '../../i18n'
import { useCorvane, useCorvaneStore } from '../../state/account'
import { useToast } from '../../state/toast'
import { CardSection, Field, Intro, Message, Screen, ScreenHeader, stillMissing } from '../../ui'
import type { ScreenProps } from '../navigation'
import { useOneAction, useRunning } from '../one-action'
import { SaveSharedFields } from '../save-shared-fields'
import { useUnsavedWork } from '../unsaved-work'
import { useSharedFields } from '../use-shared-fields'
import { type InstallerCard, sharedInstallerCard } from './installer-card'

export function InstallerProfileScreen({ navigation }: ScreenProps<'InstallerProfile'>) {
  const t = useTx()
  // Without capabilities the account counts as no installer, so the lock message is shown and not
  // the one about an organization that isn't ready.
  const isInstaller = useCorvane(({ capabilities }) => capabilities?.accountType === 'installer')
  const organization = useCorvane((account) => account.installerOrganization)
  // The editor is a component of its own so that its hooks run only once there is an organization,
  // which it can then take as never null.
  if (isInstaller && organization) {
    return <InstallerCardEditor organization={organization} goBack={navigation.goBack} />
  }

  return (
    <>
      <ScreenHeader title={t('org.title')} onBack={navigation.goBack} />
      <Screen contentStyle={styles.content}>
        {isInstaller ? (
          <Message icon={WarningCircleIcon} title={t('yards.orgNotReady')} />
        ) : (
          <Message icon={LockSimpleIcon} title={t('yards.notInstaller')} />
        )}
      </Screen>
    </>
  )
}

type EditorProps = { organization: InstallerOrganization; goBack: () => void }

function InstallerCardEditor({ organization, goBack }: EditorProps) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const account = useCorvaneStore()
  // The client is handed over as a function and not called here: sharedInstallerCard calls it only
  // when the newest card is read. The words give each field of the card its label.
  const fields = useSharedFields<InstallerCard>({
    ...sharedInstallerCard({ organization, account: account.getState(), client: getCorvaneClient }),
    words: {
      name: [t('org.name')],
      contact: [t('org.contact')],
      email: [t('org.email')],
      phone: [t('org.phone')],
      regions: [t('org.regions')],
      logoUrl: [''],
    },
  })
  const { form: card } = fields
  const action = useOneAction()
  // The action is only ever run with true, so Boolean is enough to turn what is running into a yes
  // or no.
  const isSaving = useRunning(action, Boolean)

  // During a save the fields still differ from what is stored, so the running save has to be taken
  // out of the condition.
  const leaveSettled = useUnsavedWork(fields.isChanged && !isSaving)
  // Ties an input to its field: write('phone') gives card.phone as the value and passes { phone:
  // text } on each change. The logo is excluded, as it has no input here and may be null.
  const write = (field: Exclude<keyof InstallerCard, 'logoUrl'>) => ({
    value: card[field],
    onChangeText: (text: string) => fields.change({ [field]: text }),
  })

  function save() {
    Keyboard.dismiss()
    const work = async (isStillHere: () => boolean) => {
      const isSaved = await fields.save()
      // If nothing was saved, the editor stays open without a notice. If the user has already
      // left, going back once more would close a different screen.
      if (!isSaved || !isStillHere()) return
      notify(t('org.saved'))
      leaveSettled(goBack)
    }
    action.run(true, work, { fallbackMessage: t('yards.saveFailed'), isMissedElsewhere: true })
  }

  return (
    <>
      <ScreenHeader title={t('org.title')} subtitle={t('yards.installerCard')} onBack={goBack} />
      <Screen contentStyle={styles.content}>
        <Intro icon={BuildingsIcon} title={organization.name} body={t('yards.orgCardHint')} />
        <CardSection title={t('yards.publicProfile')} isPadded>
          <Field
            label={t('org.name')}
            placeholder={t('org.brand')}
            autoComplete="organization"
            {...write('name')}
          />
          <Field
            label={t('org.contact')}
            placeholder={t('org.contactName')}
            autoComplete="name"
            {...write('contact')}
          />
          <Field
            label={t('org.email')}
            placeholder="service@example.com"
            keyboardType="email-address"
            autoComplete="email"
            autoCapitalize="none"
            autoCorrect={false}
            error={card.email.trim() && !card.email.includes('@') ? t('yards.invalidEmail') : undefined}
            {...write('email')}
          />
          <Field
            label={t('org.phone')}
            placeholder={t('common.optional')}
            keyboardType="phone-pad"
            autoComplete="tel"
            {...write('phone')}
          />
          <Field label={t('org.regions')} placeholder={t('org.regionsPlaceholder')} {...write('regions')} />
        </CardSection>
      </Screen>
      <SaveSharedFields
        fields={fields}
        lack={stillMissing(
          !card.name.trim() && t('org.name'),
          !card.contact.trim() && t('org.contact'),
          !card.email.includes('@') && t('org.email'),
        )}
        label="org.save"
        icon={CheckIcon}
        isSaving={isSaving}
        onSave={save}
      />
    </>
  )
}

const styles = StyleSheet.create({ content: { gap: 24, paddingTop: 12 } })
