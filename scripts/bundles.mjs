// Builds what phones get, as far as that works without their SDKs: both bundles, and the Android project's configuration.

import { readFile, rm } from 'node:fs/promises'
import { projectFolder } from './dependencies.mjs'
import { all, main, run } from './run.mjs'

const expo = { CI: '1', EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' }

const neededPermissions = ['BLUETOOTH_CONNECT', 'BLUETOOTH_SCAN', 'ACCESS_FINE_LOCATION', 'INTERNET']

await main(async () => {
  await all([
    run('Android bundle', 'expo export --platform android --output-dir dist/android', expo),
    run('iOS bundle', 'expo export --platform ios --output-dir dist/ios', expo),
    checkAndroidProject(),
  ])
  console.log('\nThe bundles are built.')
})

async function checkAndroidProject() {
  await run('Android project', 'expo prebuild --platform android --no-install --clean', expo)
  const source = `${projectFolder}android/app/src/main`
  const manifest = await readFile(`${source}/AndroidManifest.xml`, 'utf8')
  const missing = neededPermissions.filter((name) => !manifest.includes(`"android.permission.${name}"`))
  if (missing.length > 0) throw new Error(`The Android project lacks the permissions ${missing.join(', ')}.`)
  await rm(`${projectFolder}android`, { recursive: true })
}
