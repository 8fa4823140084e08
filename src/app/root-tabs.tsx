/*
 * Draws the four bottom tabs with their bar and starts what goes with them: the notice about lost
 * data and the early loading of tabs that aren't open yet. Options that stay the same are
 * constants below the component, while titles and the bar's height are worked out on each render.
 */
import {
  type BottomTabBarButtonProps,
  type BottomTabNavigationOptions,
  createBottomTabNavigator,
} from '@react-navigation/bottom-tabs'
import { ClockCounterClockwiseIcon } from 'phosphor-react-native/src/icons/ClockCounterClockwise'
import { LampPendantIcon } from 'phosphor-react-native/src/icons/LampPendant'
import { StackIcon } from 'phosphor-react-native/src/icons/Stack'
import { UserIcon } from 'phosphor-react-native/src/icons/User'
import { useEffect } from 'react'
import { StyleSheet } from 'react-native'
import { useAppLanguage, useTx } from '../i18n'
import { Pressable } from '../platform/views/pressable'
import { meTab } from '../screens/account/routes'
import { devicesTab } from '../screens/home/routes'
import type { TabParamList } from '../screens/navigation'
import { scenesTab } from '../screens/scenes/routes'
import { automationTab } from '../screens/schedules/routes'
import { darkColors, Text, useBottomBar, useTabBarHeight } from '../ui'
import { useLossNotice } from './loss-notice'
import { ScreenLayout } from './screen-layout'

const Tab = createBottomTabNavigator<TabParamList>()

export function RootTabs() {
  const t = useTx()
  const language = useAppLanguage()
  // One height goes both to `useBottomBar` and into the bar's own style, so the two can't
  // disagree.
  const height = useTabBarHeight()
  useBottomBar(height)
  useLossNotice()
  // The empty list runs this once per mount. The function it returns becomes the effect's cleanup,
  // so leaving the tabs cancels the loads that haven't begun.
  useEffect(loadTabsInTime, [])
  const tabBarStyle = [styles.bar, { height }]

  return (
    <Tab.Navigator
      initialRouteName="Devices"
      screenOptions={{ ...tabOptions, tabBarStyle }}
      // In another language every tab begins anew: texts that plain functions wrote would stay in the old one.
      screenLayout={(props) => <ScreenLayout key={language} {...props} />}
    >
      <Tab.Screen
        name="Devices"
        component={devicesTab}
        options={{
          title: t('tabs.home'),
          tabBarIcon: ({ color }) => <LampPendantIcon size={25} color={color} />,
        }}
      />
      <Tab.Screen
        name="Scenes"
        component={scenesTab}
        options={{
          title: t('tabs.scenes'),
          // The filled weight marks the open tab in addition to the tint. Devices and Automation
          // change their tint only.
          tabBarIcon: ({ color, size, focused }) => (
            <StackIcon size={size} color={color} weight={focused ? 'fill' : 'regular'} />
          ),
        }}
      />
      <Tab.Screen
        name="Automation"
        component={automationTab}
        options={{
          title: t('tabs.automation'),
          tabBarIcon: ({ color }) => <ClockCounterClockwiseIcon size={25} color={color} />,
        }}
      />
      <Tab.Screen
        name="Me"
        component={meTab}
        options={{
          title: t('tabs.me'),
          tabBarIcon: ({ color, size, focused }) => (
            <UserIcon size={size} color={color} weight={focused ? 'fill' : 'regular'} />
          ),
        }}
      />
    </Tab.Navigator>
  )
}

/** While the first tab is looked at, the others' code comes, one after the other. One that doesn't is loaded when it's opened. */
function loadTabsInTime() {
  // Counted from the mount, the loads start after 1500, 1800 and 2100 ms (1500 + place * 300).
  // Only the starts are spaced: a slow load doesn't hold back the next. Devices is left out
  // because it is the initial tab and loads at once.
  const timers = [scenesTab, automationTab, meTab].map((tab, place) =>
    setTimeout(() => tab.load().catch(() => {}), firstPictureMs + place * pauseMs),
  )
  // Clearing a timer that has already fired does nothing, so all can be cleared whatever has run.
  return () => timers.forEach(clearTimeout)
}

const firstPictureMs = 1500
const pauseMs = 300

/**
 * Hands on only the props named here and drops the rest, so anything more that the navigator's
 * button should honour has to be added by name. The own style comes last, or the navigator's
 * padding would win over the zero.
 */
const TabButton = ({ onPress, onLongPress, children, style, ...props }: BottomTabBarButtonProps) => (
  <Pressable
    role={props.role}
    aria-selected={props['aria-selected']}
    aria-label={props['aria-label']}
    onPress={onPress}
    onLongPress={onLongPress}
    style={[style, styles.button]}
  >
    {children}
  </Pressable>
)

const styles = StyleSheet.create({
  // The page runs on behind its round corners.
  bar: {
    position: 'absolute',
    paddingTop: 4,
    overflow: 'hidden',
    borderWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: 0,
    borderColor: darkColors.line,
    borderTopLeftRadius: 30,
    borderTopRightRadius: 30,
    backgroundColor: darkColors.ink900,
    elevation: 0,
    boxShadow: 'none',
  },
  // On the smallest phones Spanish needs all the room.
  button: { paddingHorizontal: 0 },
  // In a browser it would give up its height to the room that the phone's home indicator takes.
  label: { flexShrink: 0 },
})

const tabOptions: BottomTabNavigationOptions = {
  headerShown: false,
  animation: 'none',
  tabBarHideOnKeyboard: true,
  tabBarActiveTintColor: '#DEB365',
  tabBarInactiveTintColor: '#939BA3',
  tabBarLabelPosition: 'below-icon',
  // `children` is the tab's title, and `color` is the active or inactive tint that the navigator
  // picked. Large font settings enlarge the label by a tenth at most, and it stays on one line,
  // since the bar's height is fixed.
  tabBarLabel: ({ color, children }) => (
    <Text kind="badge" maxFontSizeMultiplier={1.1} numberOfLines={1} style={[styles.label, { color }]}>
      {children}
    </Text>
  ),
  tabBarButton: TabButton,
}
