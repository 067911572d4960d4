/*
 * Describes in one text the software behind a card's results, so that two texts can be compared to
 * tell whether it changed. Versions come from the captured environment and are narrowed to the
 * packages that the card lists. The R library folder and the model files have no single version,
 * so they enter as digests over sorted relative names and contents.
 */
import { createHash } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { RScriptMeta } from '../../shared/scripts'
import { currentDigest, currentHost, modelsDir, paths } from '../app'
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
  // A card that lists no Python packages leaves Python out, so another Python version doesn't
  // alter its text.
  const usesPython = pythonPackages.length + optionalPythonPackages.length > 0
  const models = modelosDoCartao(code, params, card)
  // A model folder that can't be listed counts as having no files. The model part is still
  // written, since it depends on the ids and not on the files found.
  const weights = await Promise.all(models.map((id) => filesBelow(join(modelsDir(), id)).catch(() => [])))
  // `weights` has the order of `models`, so `i` finds the id. With the id in front, files of the
  // same name in two models stay distinct.
  const modelFiles = weights.flatMap((files, i) => files.map((name) => join(models[i]!, name)))
  return [
    `Node.js ${runtimeVersion}`,
    `${platform}/${arch}`,
    `R ${r.versao || '—'}`,
    ...versions([...packages, ...optionalPackages], pacotesR),
    ...(usesPython ? [`Python ${python.versao || '—'}`] : []),
    ...versions([...pythonPackages, ...optionalPythonPackages], pacotesPy),
    `r-library/lib ${await digestOfFiles(library, await filesBelow(library))}`,
    ...(models.length > 0 ? [`modelos ${await digestOfFiles(modelsDir(), modelFiles)}`] : []),
  ].join(' · ')
}

function versions(names: string[], installed: Record<string, string>): string[] {
  // A package that isn't installed is left out, so installing an optional one later changes the
  // text.
  return names.flatMap((name) => (installed[name] ? [`${name} ${installed[name]}`] : []))
}

async function filesBelow(folder: string): Promise<string[]> {
  // The order in which a file system lists its entries isn't fixed; sorting keeps the digest equal
  // for equal content.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  // Labs keep large weights in one place and link to them.
  return entries
    .filter((entry) => entry.isFile() || entry.isSymbolicLink())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
    .sort()
}

/** Of what they hold, wherever their folder lies. One that can't be read counts as empty. */
async function digestOfFiles(folder: string, files: string[]): Promise<string> {
  const hash = createHash('sha256')
  for (const name of files) {
    const digest = await currentDigest(join(folder, name), 'bytes').catch(() => null)
    // File names can't hold a NUL, so it marks where a name and a digest end, and different lists
    // can't run together into the same bytes.
    hash.update(`${name}\0${digest?.sha256 ?? ''}\0`)
  }
  return hash.digest('hex').slice(0, SHOWN_DIGITS)
}
