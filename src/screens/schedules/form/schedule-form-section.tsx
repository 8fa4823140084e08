import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { Text } from '../../../ui'

type ScheduleFormSectionProps = { title: string; action?: ReactNode; children: ReactNode }

/** A part of the schedule's form, with what can be done about it beside its title. */
export const ScheduleFormSection = ({ title, action, children }: ScheduleFormSectionProps) => (
  <View style={styles.section}>
    <View style={styles.header}>
      <Text kind="section" role="heading" style={styles.title}>
        {title}
      </Text>
      {action}
    </View>
    {children}
  </View>
)

const styles = StyleSheet.create({
  section: { gap: 10 },
  header: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, minHeight: 28 },
  title: { flexGrow: 1 },
})
