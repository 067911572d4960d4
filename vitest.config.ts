import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { generate } from './tools/generate.mjs'

// The tests look for English texts, whatever the language of whoever runs them.
process.env.LC_ALL = 'C.UTF-8'
generate()

const common = {
  exclude: ['node_modules/**', 'dist/**'],
  // These limits only end what hangs: a busy machine takes its time.
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 120_000, interval: 20 } },
}

export default defineConfig({
  test: {
    silent: 'passed-only',
    reporters: ['default', './tools/closing-line.ts'],
    globalSetup: 'tools/test-folder.ts',
    // A timer may still write to the console while its test file is being closed.
    onUnhandledError: ({ message }) => !message.includes('Closing rpc while "onUserConsoleLog" was pending'),
    projects: [
      {
        test: {
          ...common,
          name: 'parts',
          setupFiles: 'tools/test-texts.ts',
          include: ['**/*.test.ts', '**/*.test.tsx'],
          exclude: [...common.exclude, 'e2e/**'],
          // Of the tests that only wait for a program of their own, like those in R.
          maxConcurrency: availableParallelism(),
        },
      },
      {
        // Each opens a browser, so few run at once, and only when the others are done.
        test: {
          ...common,
          name: 'whole',
          globalSetup: ['tools/build.mjs', 'e2e/page-server.ts'],
          include: ['e2e/**/*.test.ts'],
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
