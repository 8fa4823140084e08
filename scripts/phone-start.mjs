// Starts a phone's real bundle in Node.js: node scripts/phone-start.mjs BUNDLE COMPONENT
//
// Stand-ins play the phone. They take every call and answer only what the start waits for. The start has succeeded when
// the sign-in form is drawn, and Bluetooth was left alone: an iPhone asks its user for it as soon as the app makes a
// client. How much work the start was, without the reading of the bundle, is printed: with `node --jitless --no-lazy`
// the code runs much as on a phone, which has it compiled and doesn't compile it any further.

import { readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import vm from 'node:vm'

const [bundleFile, componentName] = process.argv.slice(2)

const size = { width: 390, height: 844 }
const screen = { ...size, scale: 3, fontScale: 1 }

/** What modules tell without being called. */
const values = {
  DeviceInfo: { getConstants: () => ({ Dimensions: { window: screen, screen } }) },
  ExponentConstants: { manifest: '{}' },
  ExpoSQLite: { defaultDatabaseDirectory: '/' },
}
const answers = {
  'ExceptionsManager.reportException'({ isFatal, message }) {
    if (isFatal) console.log(message)
  },
  'ExpoLocalization.getLocales': () => [{ languageTag: 'en-GB' }],
  'ExpoSecureStore.getValueWithKeyAsync': async () => null,
  'NativeMicrotasksCxx.queueMicrotask': queueMicrotask,
  'PlatformLocalStorage.multiGet'(keys, done) {
    const nothing = keys.map((key) => [key, null])
    setImmediate(done, null, nothing)
  },
  'RNCNetInfo.getCurrentState': async () => ({ type: 'wifi', isConnected: true, details: null }),
}
/** Those that only development builds have. */
const absentModules = ['EXDevLauncher', 'ExpoUpdates']

const calls = new Set()
const texts = new Set()
let sendEvent = () => {}

const anything = (member) =>
  new Proxy({}, { get: (_, name) => (typeof name === 'string' ? member(name) : undefined) })

const nativeModules = anything((module) => {
  if (absentModules.includes(module)) return undefined
  return anything((name) => {
    if (values[module]?.[name]) return values[module][name]
    if (name === 'getConstants') return () => ({})
    if (/^[A-Z]/.test(name)) return NativeObject
    return (...args) => {
      calls.add(`${module}.${name}`)
      return answers[`${module}.${name}`]?.(...args)
    }
  })
})

/** Base of the app's classes for files and the like. */
function NativeObject() {}
NativeObject.prototype = anything((name) => (name === 'uri' ? 'file:///' : () => {}))

const drawing = {
  registerEventHandler(handler) {
    sendEvent = handler
  },
  createNode(_tag, kind, _root, props, handle) {
    if (props?.text) texts.add(props.text)
    // Nothing is drawn inside it before the phone has told where its edges are.
    if (kind === 'RNCSafeAreaProvider') {
      const insets = { top: 0, right: 0, bottom: 0, left: 0 }
      setImmediate(() => sendEvent(handle, 'topInsetsChange', { insets, frame: { x: 0, y: 0, ...size } }))
    }
    return {}
  },
}

const phone = {
  ...{ setTimeout, clearTimeout, setInterval, clearInterval, setImmediate, clearImmediate, queueMicrotask },
  ...{ performance, TextEncoder, TextDecoder, URL, AbortController, AbortSignal },
  requestAnimationFrame: (draw) => setTimeout(draw, 16, performance.now()),
  console: anything(() => () => {}),
  RN$Bridgeless: true,
  RN$registerCallableModule() {},
  nativeModuleProxy: nativeModules,
  nativeFabricUIManager: anything((name) => drawing[name] ?? (() => ({}))),
  expo: {
    modules: nativeModules,
    EventEmitter: NativeObject,
    NativeModule: NativeObject,
    SharedObject: NativeObject,
  },
}
phone.global = phone

const bundle = new vm.Script(await readFile(bundleFile, 'utf8'))
vm.createContext(phone)
const startedAt = workedMs()
bundle.runInContext(phone)
phone.RN$AppRegistry.runApplication(componentName, { rootTag: 1, initialProps: {} })

const deadline = Date.now() + 30_000
const isDrawn = () => texts.has('Sign in')
while (!isDrawn() && Date.now() < deadline) await pause(1)
console.log(`The start took ${(workedMs() - startedAt).toFixed(0)} ms of work.`)
// What the first screen does once it stands.
await pause(500)

const bluetoothCalls = [...calls].filter((call) => call.startsWith('BlePlx.'))
if (!isDrawn()) console.log(`The app drew no sign-in form, but: ${[...texts].join(' · ') || 'nothing'}`)
if (bluetoothCalls.length > 0) console.log(`The start used Bluetooth: ${bluetoothCalls.join(', ')}`)
process.exit(isDrawn() && bluetoothCalls.length === 0 ? 0 : 1)

/** By this thread alone, however busy the machine is. */
function workedMs() {
  const { user, system } = process.threadCpuUsage()
  return (user + system) / 1000
}
