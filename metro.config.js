const { subscribe } = require('node:diagnostics_channel')
const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)

config.resolver.assetExts.push('wasm')

// Only settings with Expo's prefix get into the code. The backend's own names will do as well.
for (const name of ['SUPABASE_URL', 'SUPABASE_PUBLISHABLE_KEY']) {
  if (process.env[name]) process.env[`EXPO_PUBLIC_${name}`] ||= process.env[name]
}

// The values of these settings are written into the code, which is cached: with other values it is other code.
const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'))
config.cacheVersion = JSON.stringify(settings.sort())

// SQLite shares memory with its worker, which browsers allow to isolated pages only. Expo's server lets nobody at
// the headers of its pages, so they are set as each request of this process begins.
subscribe('http.server.request.start', ({ response }) => {
  response.setHeader('Cross-Origin-Opener-Policy', 'same-origin')
  response.setHeader('Cross-Origin-Embedder-Policy', 'credentialless')
})

module.exports = config
