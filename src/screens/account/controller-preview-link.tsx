// The app doesn't use this yet.

import { View } from 'react-native'
import { useTx } from '../../i18n'
import { PREVIEW_MULTI_CHANNEL_LIGHT_ID } from '../../state/preview/preview-id'
import { TextLink } from '../../ui'
import { useAppNavigation } from '../navigation'

/** From the sign-in form to the controller that needs neither hardware nor an account. */
export function ControllerPreviewLink() {
  const t = useTx()
  const navigation = useAppNavigation()
  const open = () =>
    navigation.navigate('MultiChannelLightDevice', { deviceId: PREVIEW_MULTI_CHANNEL_LIGHT_ID })
  return (
    <View style={{ alignItems: 'center' }}>
      <TextLink label={t('mcl.stripPreviewEntry')} onPress={open} />
    </View>
  )
}
