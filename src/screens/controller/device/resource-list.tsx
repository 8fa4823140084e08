/*
 * Draws the page as one `SectionList`, so that header, rows and footer scroll together. The
 * sections arrive filtered and in order, and the caller's `renderRow` draws each resource in them.
 * Without any rows the caller's `empty` is shown or, if there is none, advice to change the
 * filters.
 */
import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import type { ReactElement } from 'react'
import { SectionList, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../../../i18n'
import { darkColors, Message, Text } from '../../../ui'
import { PREVIEW_PAGE_PADDING } from '../kit'
import type { Resource, ResourceSection } from './inventory'

type ResourceListProps = {
  sections: readonly ResourceSection[]
  /**
   * An element, not a component: a function made anew on each render would remount the header, and
   * a search box in it would lose its focus while typing.
   */
  header: ReactElement
  footer: ReactElement | null
  /** In place of the usual words where there are no rows. */
  empty?: ReactElement
  renderRow: (resource: Resource) => ReactElement
}

/** A controller's lamps and groups, between what stands above and below them on the same page. */
export function ResourceList({ sections, header, footer, empty, renderRow }: ResourceListProps) {
  const t = useTx()
  const insets = useSafeAreaInsets()
  // With 'handled' a button can be pressed while the keyboard is open, without a first tap just to
  // close it. The bottom padding clears the safe area: an inset of 34 gives 58, and none gives 32
  // rather than 24.
  return (
    <SectionList
      sections={sections}
      keyExtractor={({ key }) => key}
      renderItem={({ item }) => renderRow(item)}
      renderSectionHeader={({ section }) => (
        <Text kind="name" role="heading" style={styles.title}>
          {t(section.titleKey, { count: section.data.length })}
        </Text>
      )}
      ItemSeparatorComponent={Gap}
      renderSectionFooter={() => <Gap />}
      ListHeaderComponent={header}
      ListHeaderComponentStyle={styles.header}
      ListEmptyComponent={
        empty ? (
          <View style={styles.empty}>{empty}</View>
        ) : (
          <Message
            icon={MagnifyingGlassIcon}
            title={t('mcl.noMatchingDevices')}
            body={t('mcl.adjustFilters')}
          />
        )
      }
      ListFooterComponent={footer}
      ListFooterComponentStyle={styles.footer}
      stickySectionHeadersEnabled={false}
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="interactive"
      automaticallyAdjustKeyboardInsets
      showsVerticalScrollIndicator={false}
      initialNumToRender={12}
      style={styles.list}
      contentContainerStyle={[styles.content, { paddingBottom: Math.max(insets.bottom + 24, 32) }]}
    />
  )
}

/**
 * Used between rows and after each section. It's defined outside the component to keep its
 * identity, as a new function on each render would remount the gaps.
 */
const Gap = () => <View style={styles.gap} />

/**
 * The gap of 8 after a section and the title's upper margin of 8 add up to 16 between the last row
 * and the next heading.
 */
const styles = StyleSheet.create({
  list: { flex: 1, backgroundColor: darkColors.ink950 },
  content: { paddingTop: 12, paddingHorizontal: PREVIEW_PAGE_PADDING },
  header: { marginBottom: 8 },
  empty: { marginTop: 16 },
  footer: { marginTop: 16 },
  gap: { height: 8 },
  title: { marginTop: 8, marginBottom: 8 },
})
