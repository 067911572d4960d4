import type { PackageStatus } from '../../../shared/runtimes'
import { captureChild, log, t } from '../../app'
import { taggedLines } from '../../r'
import { ambientePython, detectPython, PY_PACKAGES, pythonForR } from '../python'
import { PYPI_SITE } from './indexes'
import { parseVersions } from './r-packages'
import { plainName, type UsageIndex } from './usage'

const PY_QUERY_TIMEOUT_MS = 120_000
const REASON_LENGTH = 300

/** Some modules lack the record that a package's installation leaves, and only know their version themselves. */
const QUERY = `
import importlib, platform, sys
from importlib import metadata
def version(name):
    try: return metadata.version(name)
    except Exception: pass
    try: return importlib.import_module(name.replace('-', '_')).__version__
    except Exception: return ''
print('<<PY>>' + platform.python_version())
for name in sys.argv[1:]: print('<<PKG>>' + name + '|' + str(version(name)))
`

export interface InstalledPython {
  /** The interpreter's own version, like "3.12.1". */
  python: string | null
  versions: Map<string, string>
  error?: string
}

export type Installed = Omit<PackageStatus, 'latestVersion' | 'updateAvailable' | 'checkedAt'>

/** What the application knows of Python's packages, with the versions that are installed. */
export async function pythonPackages({ python: usage, viaReticulate }: UsageIndex) {
  const { python, versions, error } = await askPython(PY_PACKAGES.map(({ name }) => name))
  if (error) log.warn('[pacotes] Consulta ao Python indisponível:', error)
  const packages = PY_PACKAGES.map(
    ({ name, purpose, optional }): Installed => ({
      ecosystem: 'python',
      name,
      installed: versions.has(name),
      installedVersion: versions.get(name) ?? null,
      purpose: t(purpose),
      optional,
      requiredBy: [...new Set([...(usage.get(plainName(name))?.scripts ?? []), ...viaReticulate])],
      url: `${PYPI_SITE}/project/${encodeURIComponent(name)}/`,
      ...(error && { error }),
    }),
  )
  return { packages, version: python }
}

async function askPython(names: string[]): Promise<InstalledPython> {
  const interpreter = await caminhoDoPython()
  if (interpreter) return pythonVersions(interpreter, names)
  return { python: null, versions: new Map(), error: t('erro.pacotes.python_nao_encontrado') }
}

/** Asks one interpreter for all of them at once. */
export async function pythonVersions(interpreter: string, names: string[]): Promise<InstalledPython> {
  // Isolated from the person's own folders, and leaving no compiled files in the libraries.
  const { code, stdout, stderr, error } = await captureChild(
    interpreter,
    ['-I', '-B', '-c', QUERY, ...names],
    {
      timeoutMs: PY_QUERY_TIMEOUT_MS,
      env: ambientePython(),
    },
  )
  const versions = parseVersions(stdout)
  const [python = null] = taggedLines(stdout, '<<PY>>')
  if (code === 0 || versions.size) return { python, versions }
  const detalhe = (stderr.trim() || error?.message || '').slice(-REASON_LENGTH)
  const sentence = detalhe
    ? t('erro.pacotes.consulta_python_falhou_detalhe', { detalhe })
    : t('erro.pacotes.consulta_python_falhou')
  return { python: null, versions: new Map(), error: sentence }
}

/** The one that analyses get; else one that is too old for them, whose packages can still be told. */
async function caminhoDoPython(): Promise<string | null> {
  const known = (await pythonForR()) ?? (await detectPython()).pythonPath
  return known ?? (process.env.LUMACREST_PYTHON?.trim() || null)
}
