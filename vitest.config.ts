import { defineConfig } from 'vitest/config'

// The tests look for English texts, whatever the language of whoever runs them.
process.env.LC_ALL = 'C.UTF-8'

const exclude = ['node_modules/**', 'dist/**']

export default defineConfig({
  test: {
    silent: 'passed-only',
    reporters: ['default', './tools/closing-line.ts'],
    globalSetup: 'tools/test-folder.ts',
    projects: [
      {
        test: {
          name: 'parts',
          include: ['**/*.test.ts', '**/*.test.tsx'],
          exclude: [...exclude, 'e2e/**'],
          testTimeout: 60_000,
        },
      },
      {
        // Each opens a browser, so few run at once, and only when the others are done.
        test: {
          name: 'whole',
          globalSetup: 'tools/build.mjs',
          include: ['e2e/**/*.test.ts'],
          exclude,
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
