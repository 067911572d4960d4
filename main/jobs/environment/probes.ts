/*
 * Asks R and Python for their version and for the packages that the application needs, by running
 * a short program in each. The programs print tagged lines, parseInventory makes a map of them,
 * and askR and askPython make a Probe of that map. Both are wrapped in remembered, so an
 * interpreter is asked again only when one of its places has changed or its last answer lacked
 * something. The same places tell softwareChangedSince whether anything moved after a given
 * moment.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { EnvironmentPart } from '../../../shared/environment'
import { textoDe } from '../../../shared/values'
import { captureChild, log } from '../../app'
import { getRInfo, runR, taggedLines } from '../../r'
import { neighbours } from '../neighbours'
import { remembered } from './remembered'

const TIMEOUT_MS = 120_000
const PYTHON_OUTPUT_BYTES = 2 * 1024 * 1024
const MARKER = '<<INV>>'
/**
 * Folders have a tag of their own because a path may hold a bar, at which parseInventory would
 * split it.
 */
const LIBRARY = '<<LIB>>'
/**
 * Admits no quote, blank or bar, since askR puts the names between single quotes into R code:
 * "data.table" passes, "it's" doesn't.
 */
const PACKAGE_NAME = /^[A-Za-z][\w.-]{0,63}$/

/** What one interpreter says of itself and of the packages that we need. */
export interface Probe {
  versao: string
  caminho: string
  packages: Record<string, string>
  /** The folders where its packages lie. */
  libraries: string[]
  unknown: EnvironmentPart[]
}

export const sondarR = remembered(askR, placesOfR)

export const sondarPython = remembered(askPython, placesOfPython)

/** Whether R, Python or a package of theirs was installed, replaced or removed after this moment. */
export async function softwareChangedSince(ms: number): Promise<boolean> {
  // Python's folders are known only from its own answer, so it has to be probed first.
  const places = [...placesOfR(), ...(await placesOfPython(await sondarPython()))]
  const found = await Promise.all(places.map((path) => stat(path).catch(() => null)))
  // A missing place counts for nothing here; a removed package shows in the time of the library
  // folder that held it.
  return found.some((place) => place && place.ctimeMs > ms)
}

function placesOfR(): string[] {
  const { rscriptPath, libPaths } = getRInfo()
  const { rPackages } = neighbours.software()
  // A system's own package manager changes what lies in a package's folder, and the library's not.
  return [
    textoDe(rscriptPath),
    ...libPaths.flatMap((path) => [path, ...rPackages.map((name) => join(path, name))]),
  ]
}

async function placesOfPython({ libraries }: Probe): Promise<string[]> {
  return [textoDe(await neighbours.pythonPath()), ...libraries]
}

/**
 * A package that isn't installed still gets its line, with an empty version. Bars and line breaks
 * inside a field become blanks, or they would shift the fields that follow.
 */
async function askR(): Promise<Probe> {
  // One line: Rscript hands it on as an argument.
  const code = [
    `nomes <- c(${nomesSeguros(neighbours.software().rPackages)
      .map((name) => `'${name}'`)
      .join(', ')})`,
    `linha <- function(...) cat('${MARKER}', ..., '\\n', sep = '')`,
    "linha('R|', as.character(getRversion()), '|')",
    'for (nome in nomes) { d <- suppressWarnings(tryCatch(utils::packageDescription(nome), error = function(e) NA))',
    "campo <- function(x) if (is.list(d) && length(d[[x]]) == 1) gsub('[|\\r\\n]', ' ', d[[x]]) else ''",
    "linha(nome, '|', campo('Version'), '|', campo('License')) }",
  ].join('; ')
  const run = await runR(['-e', code], { timeoutMs: TIMEOUT_MS })
  const found = parseInventory(run.stdout)
  // Not even the line of R itself came, so the program didn't run and nothing is known of the
  // packages either.
  if (found.size === 0) return nothing('r', 'pacotes-r')
  const { version, rscriptPath, libPaths } = getRInfo()
  const versao = found.get('R') || textoDe(version)
  found.delete('R')
  return {
    versao,
    caminho: textoDe(rscriptPath),
    packages: installed(found),
    libraries: libPaths,
    unknown: versao ? [] : ['r'],
  }
}

/**
 * The names come as JSON in an argument, not in the code. Where importlib has no metadata, each
 * lookup fails and is caught, so the interpreter's version and folders are still told. A licence
 * may be a whole text, of which the first line is enough.
 */
const PYTHON_PROGRAM = `
import json, sys
nomes = json.loads(sys.argv[1])
print('${MARKER}python|%d.%d.%d|' % sys.version_info[:3])
for pasta in sys.path:
    print('${LIBRARY}' + pasta)
try:
    from importlib import metadata
except ImportError:
    metadata = None
for nome in nomes:
    versao = licenca = ''
    try:
        dados = metadata.metadata(nome)
        versao = dados.get('Version') or ''
        classes = [c for c in dados.get_all('Classifier') or [] if c.startswith('License')]
        licenca = dados.get('License-Expression') or dados.get('License') or (classes[0].split('::')[-1].strip() if classes else '')
    except Exception:
        pass
    print('${MARKER}%s|%s|%s' % (nome, versao, (licenca.replace('|', ' ').splitlines() or [''])[0]))
`

async function askPython(): Promise<Probe> {
  const pythonPath = await neighbours.pythonPath()
  if (!pythonPath) return nothing('python', 'pacotes-python')
  const run = await captureChild(
    pythonPath,
    ['-c', PYTHON_PROGRAM, JSON.stringify(nomesSeguros(neighbours.software().pythonPackages))],
    {
      timeoutMs: TIMEOUT_MS,
      maxBytes: PYTHON_OUTPUT_BYTES,
    },
  )
  const found = parseInventory(run.stdout)
  if (found.size === 0) {
    log.warn('[ambiente] consulta ao Python falhou:', run.error?.message ?? run.stderr)
    return nothing('python', 'pacotes-python')
  }
  const versao = found.get('python') ?? ''
  // Otherwise the interpreter would stand among its own packages.
  found.delete('python')
  // Packages are listed in lower case, whatever spelling was asked for: "PyYAML" is found under
  // "pyyaml".
  const lower = new Map([...found].map(([name, installedVersion]) => [name.toLowerCase(), installedVersion]))
  return {
    versao,
    caminho: pythonPath,
    packages: installed(lower),
    libraries: taggedLines(run.stdout, LIBRARY),
    unknown: versao ? [] : ['python'],
  }
}

function nothing(...unknown: EnvironmentPart[]): Probe {
  return { versao: '', caminho: '', packages: {}, libraries: [], unknown }
}

/** Names that can stand in a program; of two that differ by case, the first. */
function nomesSeguros(all: string[]): string[] {
  // From "NumPy", "numpy" and "it's" only "NumPy" is left, in its own spelling.
  const names = new Map<string, string>()
  for (const name of all) {
    const key = name.toLowerCase()
    if (PACKAGE_NAME.test(name) && !names.has(key)) names.set(key, name)
  }
  return [...names.values()]
}

/** Lines of "<<INV>>name|version|licence"; the licence is for people who read the console. */
export function parseInventory(output: string): Map<string, string> {
  const found = new Map<string, string>()
  for (const line of taggedLines(output, MARKER)) {
    // A line without a bar has no version and is skipped; "abc||" is kept with an empty one.
    const [name, version] = line.split('|')
    if (textoDe(name) && version !== undefined) found.set(textoDe(name), textoDe(version))
  }
  return found
}

function installed(found: Map<string, string>): Record<string, string> {
  return Object.fromEntries([...found].filter(([, version]) => version))
}
