const { getDefaultConfig } = require('expo/metro-config')

const config = getDefaultConfig(__dirname)

// SQLite runs as WebAssembly in the browser and shares memory with its worker, which browsers allow to isolated pages only.
config.resolver.assetExts.push('wasm')
config.server.enhanceMiddleware = (middleware) => (request, response, next) => {
  response.setHeader('Cross-Origin-Opener-Policy', 'same-origin')
  response.setHeader('Cross-Origin-Embedder-Policy', 'credentialless')
  return middleware(request, response, next)
}

module.exports = config
