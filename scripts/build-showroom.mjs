// Builds the page that shows every component of src/ui: node scripts/build-showroom.mjs

import { readFile, writeFile } from 'node:fs/promises'
import { projectFolder } from './dependencies.mjs'
import { main, runExpo } from './run.mjs'

const folder = 'dist/showroom'

const bundle = [
  'export:embed --platform web --dev false --entry-file e2e/showroom/index.tsx',
  `--bundle-output ${folder}/index.js --assets-dest ${folder}`,
]

export async function buildShowroom() {
  // This writes only the script and its assets; the page around them is made below from the app's
  // own index.html.
  await runExpo('showroom build', bundle.join(' '))

  const page = await readFile(`${projectFolder}public/index.html`, 'utf8')
  // The script goes last in the body, so the page's elements exist when it runs.
  const withScript = page
    .replace('%WEB_TITLE%', 'Showroom')
    .replace('</body>', '<script src="/index.js"></script></body>')
  await writeFile(`${projectFolder}${folder}/index.html`, withScript)
}

// Builds only when started directly, not when imported.
if (import.meta.filename === process.argv[1]) await main(buildShowroom)
