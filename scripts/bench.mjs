// npm run bench: measures how fast the app is, beside its goals. With a name only that part: npm run bench repositories

import { buildWeb } from './build-web.mjs'
import { provideChromium } from './chromium.mjs'
import { installDependencies } from './dependencies.mjs'
import { all, main, runExpo, start } from './run.mjs'

const inNode = ['codec', 'light-strip', 'repositories', 'garden']
const inBrowser = ['sign-in', 'finger', 'home-tab', 'automation', 'slider', 'slow-phone']

const buildBlankApp = () =>
  runExpo('blank app build', 'export --platform web --output-dir ../../dist/blank-app bench/blank-app')

await main(async () => {
  installDependencies()
  const chosen = process.argv.slice(2)
  const names = chosen.length > 0 ? chosen : [...inNode, ...inBrowser]
  if (names.some((name) => inBrowser.includes(name))) {
    provideChromium()
    await all([buildWeb(), buildBlankApp()])
  }
  for (const name of names) {
    // Chromium's tools need the real platform, the app's own code that of Node.js.
    const platform = inBrowser.includes(name) ? '' : '--import ./bench/node-platform.mjs'
    const measuring = start(`tsx ${platform} bench/${name}.ts`, { stdio: 'inherit' })
    const exitCode = await new Promise((resolve) => measuring.on('close', resolve))
    if (exitCode !== 0) throw new Error(`"${name}" failed`)
  }
})
