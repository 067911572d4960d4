import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { preview } from 'vite'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    /** Where the interface is served. */
    interfaceAddress: string
  }
}

/** Builds the interface with its made-up back end, once for all tests, and serves the files. */
export default async function servePage(project: TestProject): Promise<() => Promise<void>> {
  const outDir = mkdtempSync(join(tmpdir(), 'interface-'))
  const words = ['node_modules/vite/bin/vite.js', 'build', '--mode', 'trial', '--logLevel', 'warn']
  // Else it would be built for the test runner's own kind of environment, with a slower React.
  const env = { ...process.env, NODE_ENV: 'production' }
  execFileSync(process.execPath, [...words, '--outDir', outDir], { env, stdio: 'inherit' })
  const server = await preview({ build: { outDir }, preview: { port: 0 }, logLevel: 'error' })
  project.provide('interfaceAddress', server.resolvedUrls!.local[0]!)
  return () => server.close()
}
