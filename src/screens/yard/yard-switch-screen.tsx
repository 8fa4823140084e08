/*
 * Shows the user's gardens in a sheet, where one can be searched for and opened, with shortcuts to
 * related screens. Picking a garden, taking a shortcut and closing the sheet all do the same thing
 * first: they set `isOpen` to false. Navigation waits until the sheet reports that it is gone, and
 * then runs whatever `leave` holds, which is going back unless a shortcut put its own way there.
 */
import { GearSixIcon } from 'phosphor-react-native/src/icons/GearSix'
import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { PlusIcon } from 'phosphor-react-native/src/icons/Plus'
import { useRef, useState } from 'react'
import { FlatList, StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { useGarden, type YardWorkspace } from '../../state/garden'
import { useToast } from '../../state/toast'
import { BottomSheet, Field, Message, PrimaryButton, useIsRoomy } from '../../ui'
import { useFreshGarden } from '../fresh-garden'
import type { ScreenProps } from '../navigation'
import { YardChoice } from './yard-choice'
import { findYards } from './yard-search'

export function YardSwitchScreen({ navigation, route }: ScreenProps<'YardSwitch'>) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const yards = useGarden((garden) => garden.yards)
  const switchYard = useGarden((garden) => garden.switchYard)
  const activeId = useGarden((garden) => garden.activeYardId)
  // Null until the user picks, so the mark follows the active garden. After that the pick wins,
  // and the row is marked at once, without waiting for the switch.
  const [choice, setChoice] = useState<string | null>(null)
  const chosenId = choice ?? activeId
  const [search, setSearch] = useState('')
  const [isOpen, setIsOpen] = useState(true)
  // Where to go once the sheet is gone: two windows can't close and open at once.
  const leave = useRef(navigation.goBack)
  const found = findYards(yards, search, t)
  const isRoomy = useIsRoomy()
  // Somebody may have just shared one with the user.
  useFreshGarden()
  // Someone who comes from the management screen gets `false` here, which renders nothing. The
  // garden is looked up in `yards` and not in `found`, so a search that hides the chosen one
  // doesn't change the shortcuts. Without any garden, `yard` is undefined.
  const shortcuts = route.params?.source !== 'management' && (
    <Shortcuts
      yard={yards.find(({ id }) => id === chosenId) ?? yards[0]}
      open={(name) => leaveBy(() => navigation.replace(name))}
    />
  )

  // The way has to be stored before the sheet closes, because `onDismiss` reads it. The shortcuts
  // replace this screen, so that going back from them doesn't lead to a sheet that is already
  // closed.
  function leaveBy(way: () => void) {
    leave.current = way
    setIsOpen(false)
  }
  // Leaves `leave` as it is, so the sheet's closing goes back to the screen before. Nothing here
  // waits for the switch to finish.
  function choose({ id, name }: YardWorkspace) {
    setChoice(id)
    // It tells by itself when it fails.
    void switchYard(id)
    notify(t('yards.switchedTo', { name }))
    setIsOpen(false)
  }

  return (
    <BottomSheet
      visible={isOpen}
      title={t('yards.switch')}
      subtitle={t('yards.switchHint')}
      onClose={() => setIsOpen(false)}
      onDismiss={() => leave.current()}
    >
      <Field
        icon={MagnifyingGlassIcon}
        label={t('yards.search')}
        placeholder={t('yards.searchHint')}
        returnKeyType="search"
        clearButtonMode="while-editing"
        autoCorrect={false}
        value={search}
        onChangeText={setSearch}
      />
      <FlatList
        role="radiogroup"
        data={found}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <YardChoice yard={item} isChosen={item.id === chosenId} onPress={() => choose(item)} />
        )}
        ListEmptyComponent={
          <Message icon={MagnifyingGlassIcon} title={t('yards.searchEmpty')} body={t('yards.notFoundHint')} />
        }
        ListFooterComponent={isRoomy || !shortcuts ? null : shortcuts}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={found.length > 3}
        style={[styles.list, isRoomy && styles.lowList]}
        contentContainerStyle={styles.yards}
      />
      {isRoomy && shortcuts}
    </BottomSheet>
  )
}

type ShortcutsProps = {
  yard: YardWorkspace | undefined
  /**
   * The chosen route is opened by its name alone, without a garden's id.
   */
  open: (route: 'CreateYard' | 'AddMember' | 'YardManagement') => void
}

/**
 * `yard` decides only the wording and whether a member can be added. A guest reads that they can
 * view the garden, everybody else that they can manage it. Without a garden the button for members
 * is disabled, and a user who isn't the owner gets a reason.
 */
function Shortcuts({ yard, open }: ShortcutsProps) {
  const t = useTx()
  return (
    <View style={styles.shortcuts}>
      <View style={styles.pair}>
        <PrimaryButton
          label={t('yards.newYard')}
          icon={PlusIcon}
          onPress={() => open('CreateYard')}
          style={styles.half}
        />
        <PrimaryButton
          label={t('yards.addMember')}
          kind="secondary"
          disabled={!yard}
          whyNot={yard && yard.role !== 'owner' && t('yards.ownerCanAdd')}
          onPress={() => open('AddMember')}
          style={styles.half}
        />
      </View>
      <PrimaryButton
        label={t(yard?.role === 'guest' ? 'yards.viewCurrent' : 'yards.manageCurrent')}
        icon={GearSixIcon}
        kind="secondary"
        onPress={() => open('YardManagement')}
      />
    </View>
  )
}

/**
 * The list may shrink, which leaves room for what stands below it. Two halves need 140 + 8 + 140 =
 * 288 points side by side; in less width the second wraps, and each grows to fill its row.
 */
const styles = StyleSheet.create({
  list: { flexGrow: 0, flexShrink: 1 },
  lowList: { maxHeight: 320 },
  yards: { gap: 8 },
  shortcuts: { gap: 8 },
  pair: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  half: { flexGrow: 1, flexBasis: 140 },
})
