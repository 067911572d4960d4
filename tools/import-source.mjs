import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'

/** A TypeScript module of the project as it stands now, without a build; its path begins at the project's root. */
export async function importSource(path) {
  const file = fileURLToPath(new URL(`../${path}`, import.meta.url))
  const { module } = await runnerImport(file, { configFile: false, logLevel: 'error' })
  return module
}
