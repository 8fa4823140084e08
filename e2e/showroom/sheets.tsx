/*
 * Offers a button for each kind of bottom sheet and writes down which callbacks the sheet makes.
 * All kinds share one sheet: the button picks the kind, whose special props are laid over the
 * common ones, and then shows it. The tests read the events from the text marked heard.
 */
import { useState } from 'react'
import { useTx } from '../../src/i18n'
import { useToast } from '../../src/state/toast'
import {
  BottomSheet,
  type BottomSheetProps,
  Field,
  GlassCard,
  PrimaryButton,
  Row,
  Section,
  Text,
} from '../../src/ui'

type Kind = 'plain' | 'long' | 'kept' | 'stepped' | 'fixed toast'

const kinds: Kind[] = ['plain', 'long', 'kept', 'stepped', 'fixed toast']

const manyRows = Array.from({ length: 20 }, (_, row) => `${row + 1}`)

export function Sheets() {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const [kind, setKind] = useState<Kind>('plain')
  const [isOpen, setIsOpen] = useState(false)
  const [isStepOpen, setIsStepOpen] = useState(false)
  const [heard, setHeard] = useState<string[]>([])
  // Adds to the latest list and not to that of the render it was made in, so closed and dismissed
  // in quick succession are both kept.
  const hear = (event: string) => setHeard((events) => [...events, event])

  // Empties the log, so that it tells of one opening only. Hiding for a moment goes round this and
  // keeps the log.
  function open(next: Kind) {
    setKind(next)
    setHeard([])
    setIsOpen(true)
  }

  /** Shorter than the way out takes. */
  function hideForAMoment() {
    setIsOpen(false)
    setTimeout(() => setIsOpen(true), 100)
  }

  // Built anew on each render, because the step's visibility follows isStepOpen. Only the entry of
  // the chosen kind is used; plain has none, and spreading undefined adds nothing.
  const special: Partial<Record<Kind, Partial<BottomSheetProps>>> = {
    long: { scrollable: true },
    kept: { onRequestClose: () => false },
    'fixed toast': { toastText: t('home.groupFailed') },
    stepped: {
      secondary: {
        visible: isStepOpen,
        title: t('home.addDevice'),
        // Heard when the sheet itself closes the step. The Done button only clears the state, so
        // it leaves no event.
        onClose() {
          hear('step closed')
          setIsStepOpen(false)
        },
        content: <PrimaryButton label={t('common.done')} onPress={() => setIsStepOpen(false)} />,
      },
    },
  }

  return (
    <Section title="BottomSheet">
      {kinds.map((each) => (
        <PrimaryButton key={each} kind="secondary" label={each} onPress={() => open(each)} />
      ))}
      <Text testID="heard">{heard.join(', ')}</Text>

      <BottomSheet
        visible={isOpen}
        title={t('home.addToYard')}
        subtitle={t('home.addToYardSubtitle')}
        onClose={() => {
          // The sheet asks for this close, so the caller must hide it here. Save hides it
          // directly, and then dismissed is heard alone.
          hear('closed')
          setIsOpen(false)
        }}
        onDismiss={() => hear('dismissed')}
        {...special[kind]}
      >
        <GlassCard>
          <Row
            title={t('home.addDevice')}
            subtitle={t('home.addDeviceSubtitle')}
            onPress={() => setIsStepOpen(true)}
          />
          <Row title={t('home.newLightGroup')} onPress={() => notify(t('home.newLightGroup'))} />
        </GlassCard>
        <Field label={t('auth.emailAddress')} />
        {kind === 'long' && manyRows.map((title) => <Row key={title} title={title} />)}
        <PrimaryButton label={t('common.save')} onPress={() => setIsOpen(false)} />
        <PrimaryButton label={t('common.reload')} kind="secondary" onPress={hideForAMoment} />
      </BottomSheet>
    </Section>
  )
}
