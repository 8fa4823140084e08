/*
 * Offers the sources an effect can be taken from: saved effects, the light's default scene, and
 * scenes read from the light on request. One reader lives as long as the component, does the
 * reading and keeps the results in its own store, which is all that is rendered here. It is opened
 * again whenever the visit's signal changes. A saved effect is selected at once, while a scene is
 * first read and then handed to the same callback.
 */
import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useDevicesStore } from '../../../state/devices'
import { Notice, PrimaryButton, Text } from '../../../ui'
import { useAskAgain } from '../../ask-again'
import { useVisit } from '../../visit'
import { createStripSourceReader, defaultStripScene, type StripSourceSelection } from './strip-source-reader'

export type { StripSourceSelection }

export type CloudStripSourcePickerProps = {
  lightId: string
  onSelect: (selection: StripSourceSelection) => void
  /** Also offers the yard's saved effects. */
  includeLibrary?: boolean
}

export function CloudStripSourcePicker(props: CloudStripSourcePickerProps) {
  const { lightId, onSelect, includeLibrary = true } = props
  const t = useTx()
  const hub = useDevicesStore()
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane((account) => account.activeYard?.id)
  const { signal, renew } = useVisit(accountId, yardId, lightId)
  // The function asks for the current hub at each use, so the reader can stay the same when the
  // hub's state is replaced.
  const [reader] = useState(() => createStripSourceReader(() => hub.getState().stripCloud))
  const { effects, scenes, isReading, hasFailed, isLibraryUnread } = useStore(reader.store)
  // An effect may return nothing but a cleanup function, so void drops whatever open returns.
  useLayoutEffect(() => void reader.open(signal, includeLibrary), [reader, signal, includeLibrary])

  useAskAgain(isLibraryUnread, reader.readLibrary)

  // All buttons wait while something is read, so a second read can't be started from here.
  const button = (key: string, label: string, onPress: () => void) => (
    <PrimaryButton key={key} kind="secondary" label={label} disabled={isReading} onPress={onPress} />
  )

  return (
    <>
      <Text>{t('stripCloud.sourceHint')}</Text>
      {effects.map(({ id, name, revision }) =>
        button(id, `${name} · v${revision}`, () => onSelect({ kind: 'library-effect', id, revision })),
      )}
      {button('default', t('stripCloud.readDefault'), () =>
        reader.readScene(lightId, defaultStripScene, onSelect),
      )}
      {button('scenes', t('stripCloud.readScenes'), () => reader.readScenes(lightId))}
      {scenes.map((scene) => {
        // The key below joins both ids, so the same scene id in two groups still makes two
        // separate buttons.
        const { groupId, sceneId } = scene
        const label = t('stripCloud.scene', { group: groupId, id: sceneId })
        return button(`${groupId}/${sceneId}`, label, () => reader.readScene(lightId, scene, onSelect))
      })}
      {scenes.length > 0 && <Text>{t('stripCloud.fabricScope')}</Text>}
      {(hasFailed || isLibraryUnread) && (
        <>
          <Notice title={t('stripCloud.sourceFailed')} />
          {button('reload', t('stripCloud.reload'), renew)}
        </>
      )}
    </>
  )
}
