import { defineConfig } from 'vitest/config'

export default defineConfig({
  // Tests run in Node, so `platform/sqlite` means `platform/sqlite.node.ts` here.
  resolve: { extensions: ['.node.ts', '.ts', '.tsx', '.js', '.json'] },
  test: {
    include: ['src/**/*.test.ts', 'dev/**/*.test.ts', 'scripts/**/*.test.ts'],
    globalSetup: 'scripts/temporary-folder.ts',
    // Test files share their modules, which takes a fifth of the time. One that needs a module as it was at first
    // calls `vi.resetModules()`.
    isolate: false,
    // On a busy machine a test that talks to the local backend takes its while.
    testTimeout: 20_000,
  },
})
