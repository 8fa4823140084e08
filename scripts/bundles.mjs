// Builds what phones get, as far as that works without their SDKs: both bundles, and the native projects.

import { readFile, rm } from 'node:fs/promises'
import { projectFolder } from './dependencies.mjs'
import { all, main, runExpo } from './run.mjs'

const neededPermissions = ['BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN', 'ACCESS_FINE_LOCATION', 'INTERNET']

await main(async () => {
  await all([
    runExpo('Android bundle', 'export --platform android --output-dir dist/android'),
    runExpo('iOS bundle', 'export --platform ios --output-dir dist/ios'),
    checkNativeProjects(),
  ])
  console.log('\nThe bundles are built.')
})

async function checkNativeProjects() {
  await runExpo('native projects', 'prebuild --no-install --clean')
  const manifest = await readFile(`${projectFolder}android/app/src/main/AndroidManifest.xml`, 'utf8')
  const missing = neededPermissions.filter((name) => !manifest.includes(`"android.permission.${name}"`))
  if (missing.length > 0) throw new Error(`The Android project lacks the permissions ${missing.join(', ')}.`)
  // Android shows no device to an app that neither promises this nor may know where the phone is.
  if (!manifest.includes('"neverForLocation"')) {
    throw new Error('The Android project does not promise that Bluetooth never serves to find the location.')
  }
  for (const folder of ['android', 'ios']) await rm(`${projectFolder}${folder}`, { recursive: true })
}
