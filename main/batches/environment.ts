import { createHash } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { RScriptMeta } from '../../shared/scripts'
import { currentHost, modelsDir, paths } from '../app'
import { capturarAmbiente, modelosDoCartao } from '../jobs'

const SHOWN_DIGITS = 12

/** All software that a card's results depend on, beside its own code. */
export async function descreverAmbiente(
  card: RScriptMeta,
  code: string,
  params: Record<string, unknown>,
): Promise<string> {
  const { packages, optionalPackages = [], pythonPackages = [], optionalPythonPackages = [] } = card
  const { platform, arch, runtimeVersion } = currentHost().facts()
  const { r, pacotesR, python, pacotesPy } = await capturarAmbiente()
  const library = join(paths.rLibraryDir(), 'lib')
  const usesPython = pythonPackages.length + optionalPythonPackages.length > 0
  const models = modelosDoCartao(code, params, card).map((id) => join(id, 'procedencia.json'))
  return [
    `Node.js ${runtimeVersion}`,
    `${platform}/${arch}`,
    `R ${r.versao || '—'}`,
    ...versions([...packages, ...optionalPackages], pacotesR),
    ...(usesPython ? [`Python ${python.versao || '—'}`] : []),
    ...versions([...pythonPackages, ...optionalPythonPackages], pacotesPy),
    `r-library/lib ${await digestOfFiles(library, await filesBelow(library))}`,
    ...(models.length > 0 ? [`modelos ${await digestOfFiles(modelsDir(), models)}`] : []),
  ].join(' · ')
}

function versions(names: string[], installed: Record<string, string>): string[] {
  return names.flatMap((name) => (installed[name] ? [`${name} ${installed[name]}`] : []))
}

async function filesBelow(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
    .sort()
}

/** Of small ones, wherever their folder lies. A missing one counts as empty. */
async function digestOfFiles(folder: string, files: string[]): Promise<string> {
  const hash = createHash('sha256')
  for (const name of files) {
    const bytes = await readFile(join(folder, name)).catch(() => Buffer.alloc(0))
    hash.update(`${name}\0${bytes.length}\0`).update(bytes)
  }
  return hash.digest('hex').slice(0, SHOWN_DIGITS)
}
