// Builds what phones get, as far as that works without their SDKs: both bundles, and the native projects.

import { readdir, readFile, rm } from 'node:fs/promises'
import { installDependencies, projectFolder } from './dependencies.mjs'
import { all, main, runExpo } from './run.mjs'

await main(async () => {
  installDependencies()
  await all([
    runExpo('Android bundle', 'export --platform android --output-dir dist/android'),
    runExpo('iOS bundle', 'export --platform ios --output-dir dist/ios'),
    checkNativeProjects(),
  ])
  console.log('\nThe bundles are built.')
})

async function checkNativeProjects() {
  await runExpo('native projects', 'prebuild --no-install --clean')
  const faults = [...(await findAndroidFaults()), ...(await findIosFaults())]
  if (faults.length > 0) throw new Error(faults.join('\n'))
  for (const folder of ['android', 'ios']) await rm(`${projectFolder}${folder}`, { recursive: true })
}

async function findAndroidFaults() {
  const manifest = await readFile(`${projectFolder}android/app/src/main/AndroidManifest.xml`, 'utf8')
  // A permission with a limit has more attributes than its name.
  const permissions = [
    'ACCESS_COARSE_LOCATION',
    'ACCESS_FINE_LOCATION',
    'BLUETOOTH_CONNECT',
    'CAMERA',
    'INTERNET',
    'RECORD_AUDIO',
  ]
  const wanted = [
    ...permissions.map((name) => `<uses-permission android:name="android.permission.${name}"/>`),
    // Android shows no device to an app that neither promises this nor may know where the phone is.
    'android:name="android.permission.BLUETOOTH_SCAN" android:usesPermissionFlags="neverForLocation"',
    'android:name="android.permission.WRITE_EXTERNAL_STORAGE" android:maxSdkVersion="28"',
    'android:name="android.permission.READ_EXTERNAL_STORAGE" tools:node="remove"',
    'android:name="android.permission.SYSTEM_ALERT_WINDOW" tools:node="remove"',
    'android:name="android.permission.VIBRATE" tools:node="remove"',
    // Android hides from an app what it doesn't say that it looks for.
    '<action android:name="android.bluetooth.adapter.action.REQUEST_ENABLE"/>',
    '|fontScale',
  ]
  const faults = wanted
    .filter((text) => !manifest.includes(text))
    .map((text) => `The Android project lacks ${text}`)
  const required = /<uses-feature [^>]*required="true"[^>]*>/.exec(manifest)
  return required ? [...faults, `Phones without it can't install the app: ${required[0]}`] : faults
}

async function findIosFaults() {
  const folder = `${projectFolder}ios/TidroRudidev`
  const properties = await readFile(`${folder}/Info.plist`, 'utf8')
  const entitlements = await readFile(`${folder}/TidroRudidev.entitlements`, 'utf8')
  const purposes = properties.match(/NS\w+UsageDescription/g) ?? []

  const faults = []
  for (const name of ['BluetoothAlways', 'Camera', 'LocationWhenInUse', 'Microphone', 'PhotoLibrary']) {
    if (!purposes.includes(`NS${name}UsageDescription`))
      faults.push(`The iOS project has no purpose for ${name}`)
  }
  const languages = (await readdir(`${folder}/Supporting`)).filter((name) => name.endsWith('.lproj'))
  if (languages.length < 3) faults.push(`The iOS project speaks only ${languages.join(' and ')}`)
  for (const language of languages) {
    const texts = await readFile(`${folder}/Supporting/${language}/InfoPlist.strings`, 'utf8')
    const missing = purposes.filter((name) => !texts.includes(`${name} = `))
    faults.push(...missing.map((name) => `The iOS project has no ${name} in ${language}`))
  }
  if (!entitlements.includes('networking.wifi-info'))
    faults.push('The iOS project may not read the Wi-Fi’s name')
  return faults
}
