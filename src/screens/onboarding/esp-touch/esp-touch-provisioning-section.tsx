/*
 * Offers a settings row that opens a sheet for handing over the Wi-Fi. The content inside reports
 * whether it is busy, and that flag decides whether the sheet may be closed by request. When the
 * content itself is done or cancelled, it closes the sheet directly, without passing that check.
 */
import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { useState } from 'react'
import { useTx } from '../../../i18n'
import { useToast } from '../../../state/toast'
import { BottomSheet, CardSection, Row } from '../../../ui'
import { EspTouchProvisioningContent } from './esp-touch-provisioning-content'

/** A settings section with the tool that brings any nearby ESP device into the phone's Wi-Fi. */
export function EspTouchProvisioningSection({ canEdit }: { canEdit: boolean }) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const [isOpen, setIsOpen] = useState(false)
  const [isBusy, setIsBusy] = useState(false)
  const close = () => setIsOpen(false)

  // Answers the sheet's request to close. While a task runs the answer is false, and a toast says
  // why, so the sheet doesn't seem stuck.
  function mayClose() {
    if (isBusy) notify(t('espTouch.busyCloseBlocked'), { variant: 'warning' })
    return !isBusy
  }

  return (
    <>
      <CardSection title={t('espTouch.section')}>
        <Row
          icon={WifiHighIcon}
          title={t('espTouch.title')}
          subtitle={t('espTouch.hint')}
          onPress={() => setIsOpen(true)}
        />
      </CardSection>
      <BottomSheet
        visible={isOpen}
        scrollable
        title={t('espTouch.title')}
        subtitle={t('espTouch.sheetHint')}
        onRequestClose={mayClose}
        onClose={close}
      >
        <EspTouchProvisioningContent
          canEdit={canEdit}
          onBusyChange={setIsBusy}
          onCancelled={close}
          onDone={close}
        />
      </BottomSheet>
    </>
  )
}
