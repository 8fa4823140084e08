// Builds the app for the browser tests: node scripts/build-web.mjs

import { main, runExpo } from './run.mjs'

/** Nothing answers there: each test sends the app to a backend of its own. */
const backend = {
  EXPO_PUBLIC_SUPABASE_URL: 'http://backend.invalid',
  EXPO_PUBLIC_SUPABASE_PUBLISHABLE_KEY: 'sb_publishable_local',
}

export const buildWeb = () => runExpo('web build', 'export --platform web --output-dir dist/web', backend)

if (import.meta.filename === process.argv[1]) await main(buildWeb)
