/*
 * Offers the kinds of group that can be made from here, under a header that serves two routes. A
 * group id in the route changes the title and adds a notice, while the list beneath stays the
 * same. People who may not control get a view-only notice; others get one row for strips and one
 * for each controller, whose id is passed on as `deviceId`. The rows replace this screen, so going
 * back from an editor does not return to it.
 */
import { StyleSheet } from 'react-native'
import { useTx } from '../../i18n'
import { useControllers } from '../../state/controllers'
import { useMayControl } from '../../state/garden'
import {
  GlassCard,
  GroupIcon,
  Notice,
  Row,
  Screen,
  ScreenHeader,
  StripDeviceIcon,
  ViewOnlyNotice,
} from '../../ui'
import { type ScreenProps, useAppNavigation } from '../navigation'

type OtherGroupEditorsProps = ScreenProps<'UnifiedGroupEditor' | 'UnifiedGroup'>

/** Groups without a look of their own can always be made: of strips, or of the lamps of one controller. */
export function OtherGroupEditorsScreen({ navigation, route }: OtherGroupEditorsProps) {
  const t = useTx()
  // The params may be missing altogether, which counts as creating a group.
  const isOfGroup = route.params?.groupId !== undefined

  return (
    <>
      <ScreenHeader
        title={t(isOfGroup ? 'unifiedGroup.edit' : 'sceneHub.createGroup')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {isOfGroup && <Notice title={t('unifiedGroup.settingsUnavailable')} />}
        <OtherGroupEditors />
      </Screen>
    </>
  )
}

function OtherGroupEditors() {
  const t = useTx()
  const navigation = useAppNavigation()
  const controllers = useControllers(({ devices }) => devices)
  const mayControl = useMayControl()
  if (!mayControl) return <ViewOnlyNotice />

  return (
    <GlassCard flat>
      <Row
        icon={StripDeviceIcon}
        title={t('sceneHub.stripGroup')}
        subtitle={t('sceneHub.stripGroupHint')}
        onPress={() => navigation.replace('GroupEditor')}
      />
      {controllers.map(({ id, name }) => (
        <Row
          key={id}
          icon={GroupIcon}
          title={t('sceneHub.lightGroup')}
          subtitle={name}
          onPress={() => navigation.replace('MultiChannelLightGroupEditor', { deviceId: id })}
        />
      ))}
    </GlassCard>
  )
}

const styles = StyleSheet.create({ content: { gap: 14, paddingTop: 18 } })
