import { useTx } from '../../i18n'
import { useControllers } from '../../state/controllers'
import { useMayControl } from '../../state/garden'
import { GlassCard, GroupIcon, Row, StripDeviceIcon, ViewOnlyNotice } from '../../ui'
import { useAppNavigation } from '../navigation'

/** Groups without a look of their own can always be made: of strips, or of the lamps of one controller. */
export function OtherGroupEditors() {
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
