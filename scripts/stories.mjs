// Tells stories about a garden at random, on every core: npm run stories lights 5000
// The third word names the first story, to tell one again: npm run stories lights 1 4711

import { availableParallelism } from 'node:os'
import { installDependencies } from './dependencies.mjs'
import { main, start } from './run.mjs'

await main(async () => {
  installDependencies()
  const [subject = '', count = '1000', first = String(Date.now() % 1_000_000_000)] = process.argv.slice(2)
  const parts = Math.min(availableParallelism(), Number(count))
  const share = Math.ceil(Number(count) / parts)
  const codes = Array.from({ length: parts }, (_, part) => {
    const env = { STORIES: String(share), FIRST_STORY: String(Number(first) + part * share) }
    const stories = start(`vitest run dev/stories/${subject} --reporter=minimal`, { stdio: 'inherit', env })
    return new Promise((resolve) => stories.on('close', resolve))
  })
  if ((await Promise.all(codes)).some((code) => code !== 0)) process.exitCode = 1
})
