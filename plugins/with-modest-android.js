// Asks Android for no more than the app needs: it works, through the cloud, on a phone without any of this hardware, and it
// writes outside its own folders only where Android is older than 10. Of other apps it looks only for the system's question
// whether to switch Bluetooth on.

const { AndroidConfig, withAndroidManifest } = require('expo/config-plugins')

const hardware = [
  'bluetooth',
  'bluetooth_le',
  'camera',
  'camera.autofocus',
  'location',
  'location.gps',
  'location.network',
  'microphone',
  'wifi',
]

const writing = 'android.permission.WRITE_EXTERNAL_STORAGE'

const bluetoothQuestion = 'android.bluetooth.adapter.action.REQUEST_ENABLE'

module.exports = (config) =>
  withAndroidManifest(config, (project) => {
    AndroidConfig.Manifest.ensureToolsAvailable(project.modResults)
    const { manifest } = project.modResults

    const features = hardware.map((name) => `android.hardware.${name}`)
    manifest['uses-feature'] = [
      ...withoutNames(manifest['uses-feature'], features),
      ...features.map((name) => ({ $: { 'android:name': name, 'android:required': 'false' } })),
    ]
    manifest['uses-permission'] = [
      ...onceEach(withoutNames(manifest['uses-permission'], [writing])),
      {
        $: {
          'android:name': writing,
          'android:maxSdkVersion': '28',
          'tools:replace': 'android:maxSdkVersion',
        },
      },
    ]
    manifest.queries[0].intent.push({ action: [{ $: { 'android:name': bluetoothQuestion } }] })
    return project
  })

const onceEach = (elements) => [
  ...new Map(elements.map((element) => [element.$['android:name'], element])).values(),
]

const withoutNames = (elements = [], names) => elements.filter(({ $ }) => !names.includes($['android:name']))
