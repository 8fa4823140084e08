// Lets the app's code run in plain Node.js: of each file in src/platform, the version for Node.js is taken.

import { registerHooks } from 'node:module'

registerHooks({
  resolve(specifier, context, next) {
    const isFromPlatform = context.parentURL?.includes('/src/platform/') && specifier.startsWith('.')
    if (isFromPlatform || /^\..*\/platform\//.test(specifier)) {
      try {
        return next(`${specifier}.node`, context)
      } catch {
        // This one is the same everywhere.
      }
    }
    return next(specifier, context)
  },
})
