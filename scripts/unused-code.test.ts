import { existsSync, globSync, readFileSync } from 'node:fs'
import { relative } from 'node:path'
import { build } from 'rolldown'
import { expect, test } from 'vitest'

const mark = "// The app doesn't use this yet."

test('files that the app does not use say so in their first line, and no others do', async () => {
  const used = await usedFiles()
  const faults = globSync('src/**/*.{ts,tsx}')
    .filter((file) => !/^src\/(platform|simulator|garden-core)\/|\.(test|fixture)\./.test(file))
    // A browser has its own in place of the phone's.
    .filter((file) => !existsSync(file.replace(/\.tsx?$/, '.web$&')))
    .flatMap((file) => {
      const text = readFileSync(file, 'utf8')
      const isMarked = text.startsWith(mark)
      const holdsCode = /^export (async )?(function|class|const|let) /m.test(text)
      if (isMarked && used.has(file)) return `${file} is used now: delete its first line.`
      if (isMarked || used.has(file) || !holdsCode) return []
      return `${file} isn't used: delete it, or begin it with the line ${mark}`
    })
  expect(faults).toEqual([])
})

/** Bundles the app without what it doesn't use. A file of which nothing is left is reached from nowhere. */
async function usedFiles(): Promise<Set<string>> {
  const { output } = await build({
    input: './index.web.ts',
    write: false,
    external: [/^[^./]/, /\.(png|jpg)$/],
    resolve: { extensions: ['.web.ts', '.web.tsx', '.ts', '.tsx'] },
    treeshake: { moduleSideEffects: false },
    // Files of mere numbers would vanish into those that use them.
    optimization: { inlineConst: false },
  })
  const modules = output.flatMap((part) => (part.type === 'chunk' ? Object.entries(part.modules) : []))
  const kept = modules.filter(([, { renderedLength }]) => renderedLength > 0)
  return new Set(kept.map(([path]) => relative('.', path)))
}
