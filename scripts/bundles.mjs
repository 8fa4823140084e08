// Builds what phones get, as far as that works without their SDKs: both bundles, and the native projects. Then it starts
// the bundles in Node.js.

import { readdir, readFile, rm } from 'node:fs/promises'
import { installDependencies, projectFolder } from './dependencies.mjs'
import { all, main, run, runExpo } from './run.mjs'

/** What the native projects start. */
const componentName = 'Sorvik'

await main(async () => {
  installDependencies()
  await all([
    runExpo('Android bundle', 'export --platform android --output-dir dist/android'),
    runExpo('iOS bundle', 'export --platform ios --output-dir dist/ios'),
    checkNativeProjects(),
  ])
  await startBundles()
  console.log('\nThe bundles are built.')
})

/** Phones get bytecode, which Node.js can't run, so the bundles are written once more as text. */
async function startBundles() {
  const folder = 'dist/readable'
  await runExpo(
    'readable bundles',
    `export --platform android --platform ios --no-bytecode --output-dir ${folder}`,
  )
  const { fileMetadata } = JSON.parse(await readFile(`${projectFolder}${folder}/metadata.json`, 'utf8'))
  const start = (name, { bundle }) =>
    run(name, `node scripts/phone-start.mjs ${folder}/${bundle} ${componentName}`)
  await all([start('start on Android', fileMetadata.android), start('start on iOS', fileMetadata.ios)])
}

async function checkNativeProjects() {
  await runExpo('native projects', 'prebuild --no-install --clean')
  const faults = [...(await findAndroidFaults()), ...(await findIosFaults())]
  if (faults.length > 0) throw new Error(faults.join('\n'))
  for (const folder of ['android', 'ios']) await rm(`${projectFolder}${folder}`, { recursive: true })
}

async function findAndroidFaults() {
  const folder = `${projectFolder}android/app/src/main`
  const manifest = await readFile(`${folder}/AndroidManifest.xml`, 'utf8')
  const sources = `${folder}/java/app/tidro/rudidev`
  const application = await readFile(`${sources}/MainApplication.kt`, 'utf8')
  const activity = await readFile(`${sources}/MainActivity.kt`, 'utf8')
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
    // With it the microphone library could turn headphones to the sound of a telephone.
    'android:name="android.permission.MODIFY_AUDIO_SETTINGS" tools:node="remove"',
    'android:name="android.permission.READ_EXTERNAL_STORAGE" tools:node="remove"',
    'android:name="android.permission.SYSTEM_ALERT_WINDOW" tools:node="remove"',
    'android:name="android.permission.VIBRATE" tools:node="remove"',
    // Android hides from an app what it doesn't say that it looks for.
    '<action android:name="android.bluetooth.adapter.action.REQUEST_ENABLE"/>',
    '|fontScale|density|fontWeightAdjustment',
    'override fun registerReceiver(',
    `getMainComponentName(): String = "${componentName}"`,
  ]
  const project = manifest + application + activity
  const faults = wanted
    .filter((text) => !project.includes(text))
    .map((text) => `The Android project lacks ${text}`)
  const required = /<uses-feature [^>]*required="true"[^>]*>/.exec(manifest)
  return required ? [...faults, `Phones without it can't install the app: ${required[0]}`] : faults
}

async function findIosFaults() {
  const folder = `${projectFolder}ios/TidroRudidev`
  const properties = await readFile(`${folder}/Info.plist`, 'utf8')
  const entitlements = await readFile(`${folder}/TidroRudidev.entitlements`, 'utf8')
  const application = await readFile(`${folder}/AppDelegate.swift`, 'utf8')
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
  // Built with Xcode 27, an app without a scene ends as it starts.
  if (!properties.includes('EXExpoAppSceneDelegate')) faults.push('The iOS project has no scene')
  if (!application.includes(`reactNativeFactoryModuleName: String { "${componentName}" }`))
    faults.push(`The iOS project doesn't start ${componentName}`)
  return faults
}
