import { defineConfig } from 'vitest/config'

export default defineConfig({
  // Tests run in Node, so `platform/sqlite` means `platform/sqlite.node.ts` here.
  resolve: { extensions: ['.node.ts', '.ts', '.tsx', '.js', '.json'] },
  test: {
    include: ['src/**/*.test.ts', 'dev/**/*.test.ts', 'scripts/**/*.test.ts'],
    cache: false,
  },
})
