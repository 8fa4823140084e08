import { View, type ViewStyle } from 'react-native'
import { useTx } from '../i18n'
import { useGarden, useMayControl } from '../state/garden'
import { ViewOnlyNotice } from '../ui'

/** On top of each tab that belongs to the garden. Others than guests don't see it. */
export function GuestNotice({ style }: { style?: ViewStyle }) {
  const t = useTx()
  const hasGarden = useGarden(({ activeYardId }) => activeYardId !== '')
  const mayControl = useMayControl()
  if (!hasGarden || mayControl) return null
  return (
    <View style={style}>
      <ViewOnlyNotice title={t('yards.guestReadonly')} />
    </View>
  )
}
