import { globSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'

/** Whatever asks before work is lost, whatever calls itself an editor, and whatever says that it's saving. */
const isEditor = (file: string) =>
  /editor-screen\.tsx$/.test(file) || /\buseUnsavedWork\(|'common\.saving'/.test(readFileSync(file, 'utf8'))

/** Nobody else can change what these are about while they are open. */
const editorsOfOnesOwn = {
  'irrigation/sites/site-detail-screen.tsx': 'zones have their names and photos on this phone',
  'irrigation/programs/program-editor-screen.tsx': 'a draft on this phone, sent from its preview',
  'onboarding/draft/channel-editor-screen.tsx': 'outputs that are only planned, on this phone',
  'schedules/linkages/linkage-editor-screen.tsx': 'rules that are only kept, on this phone',
  'groups/unified-group-editor-screen.tsx': 'only makes new groups as long as no backend keeps their looks',
  'yard/create-yard-screen.tsx': 'a garden that isn’t there yet',
  'yard/new-area-sheet.tsx': 'an area that isn’t there yet',
}

/** They show what is stored until somebody chooses something else, and save nothing but that. */
const singleChoices = ['onboarding/devices/device-area-screen.tsx', 'yard/member-detail-screen.tsx']

/** Follows imports within the editor's own folder. */
function savesJointly(file: string, seen = new Set<string>()): boolean {
  seen.add(file)
  const imports = [...readFileSync(file, 'utf8').matchAll(/from '(\.[^']+)'/g)].map(([, path = '']) => path)
  if (imports.some((path) => /\/(joint-save|use-shared-fields)$/.test(path))) return true
  const neighbours = imports
    .filter((path) => path.startsWith('./'))
    .flatMap((path) => globSync(`${join(dirname(file), path)}.{ts,tsx}`))
  return neighbours.some((neighbour) => !seen.has(neighbour) && savesJointly(neighbour, seen))
}

test('whoever saves or deletes something and leaves at once hears where it fails', () => {
  const silent = globSync('src/screens/*/**/*.{ts,tsx}').filter((file) => {
    const text = readFileSync(file, 'utf8')
    const isWriting =
      /\buse(One|Visit)Action[<(]/.test(text) && /(save|create|add|delete|remove)Failed'/i.test(text)
    return isWriting && !text.includes('isMissedElsewhere')
  })
  expect(silent).toEqual([])
})

test('every editor of what others can change too saves only what was changed in it', () => {
  const editors = globSync('src/screens/*/**/*.{ts,tsx}').filter(isEditor)
  const others = editors
    .filter((file) => !savesJointly(file))
    .map((file) => file.slice('src/screens/'.length))
  expect(others.sort()).toEqual([...Object.keys(editorsOfOnesOwn), ...singleChoices].sort())
})
