/*
 * Offers buttons that open dialogs through `showDialog` and writes what came of them into the text
 * marked `answer`. Each dialog is a plain object whose handlers set that text. The bottom sheet
 * opens the same `removal` dialog from within, which shows a dialog on top of a sheet.
 */
import { useState } from 'react'
import { useTx } from '../../src/i18n'
import { BottomSheet, type Dialog, PrimaryButton, Section, showDialog, Text } from '../../src/ui'

export function Dialogs() {
  const t = useTx()
  const [answer, setAnswer] = useState('')
  const [isSheetOpen, setIsSheetOpen] = useState(false)
  // Pressing a button records its own label, so in English the cancelling button of `removal`
  // leaves 'Cancel' as the answer.
  const button = (text: string, style?: 'cancel' | 'destructive') => ({
    text,
    style,
    onPress: () => setAnswer(text),
  })

  const removal: Dialog = {
    title: t('home.confirmChannelTitle', { name: t('home.irrigation') }),
    message: t('home.sensitiveHint'),
    buttons: [button(t('common.cancel'), 'cancel'), button(t('common.delete'), 'destructive')],
  }
  // Can be left without pressing a button, and then records 'dismissed' in place of a label, so
  // the two outcomes stay distinguishable.
  const notice: Dialog = {
    title: t('home.loadFailed'),
    message: t('home.loadFailedBody'),
    buttons: [button(t('common.retry'))],
    isDismissable: true,
    onDismiss: () => setAnswer('dismissed'),
  }
  // Has three buttons and no message, the longest row of answers on this page.
  const choice: Dialog = {
    title: t('feedback.settingsRequired'),
    buttons: [
      button(t('common.cancel'), 'cancel'),
      button(t('home.manageGroupsScenes')),
      button(t('feedback.signInAgain')),
    ],
  }

  return (
    <Section title="Dialog">
      <PrimaryButton label="removal" kind="danger" onPress={() => showDialog(removal)} />
      <PrimaryButton label="notice" onPress={() => showDialog(notice)} />
      <PrimaryButton label="choice" onPress={() => showDialog(choice)} />
      <PrimaryButton label="above a sheet" kind="secondary" onPress={() => setIsSheetOpen(true)} />
      <Text testID="answer">{answer}</Text>
      <BottomSheet visible={isSheetOpen} title={t('home.strip')} onClose={() => setIsSheetOpen(false)}>
        <PrimaryButton label={t('common.delete')} kind="danger" onPress={() => showDialog(removal)} />
      </BottomSheet>
    </Section>
  )
}
