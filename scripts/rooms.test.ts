import { spawnSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'

const imports = [
  { file: 'src/storage/up.ts', imported: '../state/account', isAllowed: false },
  { file: 'src/storage/whole-room.ts', imported: '../i18n', isAllowed: false },
  { file: 'src/storage/deep/aside.ts', imported: '../../ble/central', isAllowed: false },
  { file: 'src/storage/down.ts', imported: '../domain/device', isAllowed: true },
  { file: 'src/state/phone.ts', imported: 'react-native', isAllowed: false },
  { file: 'src/screens/home/simulated.ts', imported: '../../simulator/radio', isAllowed: false },
  { file: 'src/screens/home/down.ts', imported: '../../ui/theme', isAllowed: true },
]

test('the linter holds the order of the rooms', () => {
  const house = mkdtempSync(join(tmpdir(), 'rooms-'))
  copyFileSync('biome.json', join(house, 'biome.json'))
  for (const { file, imported } of imports) {
    mkdirSync(dirname(join(house, file)), { recursive: true })
    writeFileSync(join(house, file), `import '${imported}'\n`)
  }

  const options = ['lint', '--vcs-enabled=false', '--only=noRestrictedImports', '--reporter=github']
  const { stdout } = spawnSync('biome', options, { cwd: house, encoding: 'utf8' })
  rmSync(house, { recursive: true })

  const refused = imports.filter(({ file }) => stdout.includes(file))
  expect(refused).toEqual(imports.filter(({ isAllowed }) => !isAllowed))
})
