import { existsSync, globSync, readFileSync } from 'node:fs'
import { relative } from 'node:path'
import { build, type OutputChunk } from 'rolldown'
import { expect, test } from 'vitest'

const mark = "// The app doesn't use this yet."

/** Numbers and switches vanish into the files that use them, so files of nothing else are let through. */
const code = /^export (?!const \w+(: \w+)? = (\d+|true|false)$)(async )?(function|class|const|let) /m

test('files that the app does not use say so in their first line, and no others do', async () => {
  const used = await usedFiles()
  const faults = globSync('src/**/*.{ts,tsx}')
    .filter((file) => !/^src\/(platform|simulator|garden-core)\/|\.(test|fixture)\./.test(file))
    // A browser has its own in place of the phone's.
    .filter((file) => !existsSync(file.replace(/\.tsx?$/, '.web$&')))
    .flatMap((file) => {
      const text = readFileSync(file, 'utf8')
      const isMarked = text.startsWith(mark)
      if (isMarked && used.has(file)) return `${file} is used now: delete its first line.`
      if (isMarked || used.has(file) || !code.test(text)) return []
      return `${file} isn't used: delete it, or begin it with the line ${mark}`
    })
  expect(faults).toEqual([])
})

/**
 * Bundles the app without what it doesn't use, nor what stands behind the shut doors of `build-flags.ts`. A file of which
 * nothing is left is reached from nowhere.
 */
async function usedFiles(): Promise<Set<string>> {
  const { output } = await build({
    input: './index.web.ts',
    write: false,
    external: [/^[^./]/, /\.(png|jpg)$/],
    resolve: { extensions: ['.web.ts', '.web.tsx', '.ts', '.tsx'] },
    treeshake: { moduleSideEffects: false },
  })
  const modules = reached(output.filter((part) => part.type === 'chunk')).flatMap((chunk) =>
    Object.entries(chunk.modules),
  )
  const kept = modules.filter(([, { renderedLength }]) => renderedLength > 0)
  return new Set(kept.map(([path]) => relative('.', path)))
}

/** Screens are chunks of their own, which the bundler keeps also when nothing opens them any more. */
function reached(chunks: OutputChunk[]): OutputChunk[] {
  const found = new Set(chunks.filter(({ isEntry }) => isEntry))
  for (const { code } of found) {
    for (const chunk of chunks) if (code.includes(chunk.fileName)) found.add(chunk)
  }
  return [...found]
}
