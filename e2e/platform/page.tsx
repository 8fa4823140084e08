// Gives the browser tests what the app takes from its surroundings: functions by name, and one view after the other.

import 'expo'
import { type ReactNode, useState } from 'react'
import { AppRegistry, Image, Text, View } from 'react-native'
import { audioCapture } from '../../src/platform/audio-capture'
import { downloads } from '../../src/platform/downloads'
import { files } from '../../src/platform/files'
import { pickPhoto } from '../../src/platform/photos'
import { phonePosition } from '../../src/platform/position'
import { storedPhotoPath } from '../../src/platform/stored-photo'
import { DatePicker } from '../../src/platform/views/date-picker'
import { DeviceQrCamera, requestCameraPermission } from '../../src/platform/views/qr-camera'
import { useStoredPhoto } from '../../src/platform/views/use-stored-photo'
import { WebDocument } from '../../src/platform/views/web-document'
import { getLocalDatabase } from '../../src/storage/local-database'
import { LocalDeviceRepository } from '../../src/storage/local-device-repository'

/**
 * The keys are the names that tests call inside page.evaluate, so renaming one breaks them. The
 * device repository is built once per page load, and its calls share that one instance.
 */
const platform = {
  audioCapture,
  devices: new LocalDeviceRepository(),
  downloads,
  files,
  getLocalDatabase,
  phonePosition,
  pickPhoto,
  requestCameraPermission,
  storedPhotoPath,
}

/**
 * Tests import this as a type alone, which gives them the signatures without loading React Native
 * in Node.
 */
export type PagePlatform = typeof platform

// Runs while the module loads, before anything is rendered, so the functions can be called at "/"
// too, where no view is shown.
Object.assign(globalThis, { platform })

/**
 * The keys keep their "#" because they are compared with location.hash as it stands.
 */
const views: Record<string, () => ReactNode> = {
  '#camera': Camera,
  '#date': Dates,
  '#document': Document,
  '#photo': Photo,
}

function Page() {
  // The hash is read during rendering and nothing listens for its changes, so a test picks a view
  // by loading the page with it. Without a known hash the page stays empty.
  const Shown = views[location.hash]
  return Shown ? <Shown /> : null
}

function Camera() {
  const [codes, setCodes] = useState<string[]>([])
  // The first code ends the scanning, so the status holds a single code. An error fills the same
  // list with "failed" and ends it as well.
  const isLookingUp = codes.length > 0
  return (
    <View style={{ flex: 1 }}>
      <DeviceQrCamera
        style={{ height: 400 }}
        scanning={!isLookingUp}
        torchOn={false}
        onReadCode={(code) => setCodes([...codes, code])}
        onError={() => setCodes(['failed'])}
      />
      <Text role="status">{codes.join()}</Text>
    </View>
  )
}

function Dates() {
  // Empty means undecided. Any outcome takes the picker off the page and leaves its text in the
  // status.
  const [outcome, setOutcome] = useState('')
  if (outcome) return <Text role="status">{outcome}</Text>
  // Months count from 0, so these dates are 28 March 2027 and, as the earliest, 1 March, both at
  // noon local time.
  return (
    <DatePicker
      title="Start date"
      date={new Date(2027, 2, 28, 12)}
      minimumDate={new Date(2027, 2, 1, 12)}
      confirmLabel="Done"
      cancelLabel="Cancel"
      onConfirm={(date) => setOutcome(date.toString())}
      onCancel={() => setOutcome('cancelled')}
    />
  )
}

function Document() {
  const [hasLoaded, setHasLoaded] = useState(false)
  return (
    <View style={{ flex: 1 }}>
      <WebDocument
        url="https://documents.example/terms.html"
        title="Terms"
        backgroundColor="#0E161D"
        onLoadEnd={() => setHasLoaded(true)}
      />
      <Text role="status">{hasLoaded ? 'loaded' : 'loading'}</Text>
    </View>
  )
}

function Photo() {
  // Until the hook gives an address there is nothing to draw, so the image appears only with a
  // usable source.
  const address = useStoredPhoto('/documents/tidro/a1/zones/zone-1.png')
  return (
    address && (
      <Image source={{ uri: address }} accessibilityLabel="Roses" style={{ width: 40, height: 40 }} />
    )
  )
}

AppRegistry.registerComponent('Platform', () => Page)
AppRegistry.runApplication('Platform', { rootTag: document.getElementById('root') })
