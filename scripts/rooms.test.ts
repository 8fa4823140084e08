/*
 * Keeps the folders under src in layers by checking who imports what. The list of rooms holds the
 * rules, and mayImport judges a single import by it, from the file's path and the text of the
 * import alone. A table of made-up paths first tests that judgement, then the same function goes
 * over the real source files. The last test turns to the linter's own configuration and tries it
 * on a small copy of the folders outside the project.
 */
import { spawnSync } from 'node:child_process'
import { copyFileSync, globSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, normalize } from 'node:path'
import { expect, test } from 'vitest'

/** From the ground up. A room uses those before it, or only those named. */
const rooms: readonly { name: string; uses?: readonly string[] }[] = [
  { name: 'platform' },
  { name: 'i18n', uses: ['platform'] },
  { name: 'domain', uses: [] },
  { name: 'storage', uses: ['platform', 'domain'] },
  { name: 'ble', uses: ['platform'] },
  { name: 'light-protocol', uses: ['platform', 'domain'] },
  { name: 'assets', uses: [] },
  { name: 'device-control' },
  { name: 'irrigation' },
  { name: 'cloud' },
  { name: 'cloud-control' },
  { name: 'garden-core' },
  { name: 'device-hub' },
  { name: 'state' },
  { name: 'ui' },
  { name: 'screens' },
  { name: 'app' },
]

/**
 * Takes the first part after src/ and stops at a slash or a dot: src/storage/up.ts gives storage,
 * src/domain gives domain, and a file src/app.tsx would give app. Paths outside src give
 * undefined.
 */
const roomOf = (path: string) => /^src\/([^/.]+)/.exec(path)?.[1]

function mayImport(file: string, imported: string): boolean {
  // A package's name doesn't start with a dot, so it becomes an empty path without a room and is
  // let through below. From src/storage/up.ts, ../state/account becomes src/state/account.
  const path = imported.startsWith('.') ? normalize(join(dirname(file), imported)) : ''
  const target = roomOf(path)
  const index = rooms.findIndex(({ name }) => name === roomOf(file))
  const room = rooms[index]
  if (!room || !target || target === room.name) return true
  // Other rooms reach domain only through its index: ../domain passes, ../domain/device doesn't.
  // Files within domain have already returned above.
  if (target === 'domain' && path !== 'src/domain') return false
  // Without a list of its own, a room may use those that stand before it, so moving an entry
  // changes what is allowed. A folder that isn't listed, such as simulator, is refused to every
  // room.
  return (room.uses ?? rooms.slice(0, index).map(({ name }) => name)).includes(target)
}

test.each([
  { file: 'src/storage/up.ts', imported: '../state/account', isAllowed: false },
  { file: 'src/storage/whole-room.ts', imported: '../i18n', isAllowed: false },
  { file: 'src/storage/deep/aside.ts', imported: '../../ble/central', isAllowed: false },
  { file: 'src/storage/down.ts', imported: '../domain', isAllowed: true },
  { file: 'src/storage/past-the-index.ts', imported: '../domain/device', isAllowed: false },
  { file: 'src/screens/home/simulated.ts', imported: '../../simulator/radio', isAllowed: false },
  { file: 'src/screens/home/down.ts', imported: '../../ui/theme', isAllowed: true },
])('$file may import $imported: $isAllowed', ({ file, imported, isAllowed }) => {
  expect(mayImport(file, imported)).toBe(isAllowed)
})

test('every room imports only from the rooms that it may use', () => {
  const files = globSync('src/**/*.{ts,tsx}').filter((file) => !file.endsWith('.test.ts'))
  // The list and the folders must match both ways: a new folder fails here until it has its place
  // in the order, and so does a listed room without files.
  expect(new Set(files.map(roomOf))).toEqual(new Set([...rooms.map(({ name }) => name), 'simulator']))
  // Reads the imports as text, and only paths in single quotes are found.
  const strayImports = files.flatMap((file) =>
    [...readFileSync(file, 'utf8').matchAll(/(?:\bfrom|\bimport|\bimport\(|\brequire\()\s*'(.+?)'/g)]
      .map(([, imported = '']) => ({ file, imported }))
      .filter((found) => !mayImport(found.file, found.imported)),
  )
  expect(strayImports).toEqual([])
})

// The order of the files carries the expectation: the linter must name the first two, in state and
// ble, and not the last two, in platform and ui.
test('the linter keeps the phone out of the rooms that run in plain Node.js', () => {
  const house = mkdtempSync(join(tmpdir(), 'rooms-'))
  copyFileSync('biome.json', join(house, 'biome.json'))
  const files = ['src/state/phone.ts', 'src/ble/deep/phone.ts', 'src/platform/phone.ts', 'src/ui/phone.ts']
  for (const file of files) {
    mkdirSync(dirname(join(house, file)), { recursive: true })
    writeFileSync(join(house, file), "import 'react-native'\n")
  }

  // Only the one rule runs, so nothing else in these files can put their paths into the output.
  const options = ['lint', '--vcs-enabled=false', '--only=noRestrictedImports', '--reporter=github']
  const { stdout } = spawnSync('biome', options, { cwd: house, encoding: 'utf8' })
  rmSync(house, { recursive: true })
  expect(files.filter((file) => stdout.includes(file))).toEqual(files.slice(0, 2))
})
