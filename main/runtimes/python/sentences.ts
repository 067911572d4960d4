import { PYTHON_SITE } from '../../../shared/constants'
import { t } from '../../app'
import { type PyProbe, versionOf } from './interpreter'
import { avaliarVersaoPython, MINIMUM_VERSION, type SkippedPackage } from './packages'

/** What people are told when a Python is too old, and where they get another. */

const INSTALL_PAGES: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'windows/',
  darwin: 'macos/',
  linux: 'source/',
}

/** The page from which a person installs Python on this system. */
export function pythonInstallUrl(): string {
  return `${PYTHON_SITE}/downloads/${INSTALL_PAGES[process.platform] ?? ''}`
}

/** Why some packages are left out; empty when none is. */
export function frasePacotesPulados(skipped: SkippedPackage[], found: string): string {
  if (!skipped.length) return ''
  const pacotes = packagesWithFloor(skipped)
  return t('python.piso.pulados', { encontrado: `Python ${found}`, pacotes, url: pythonInstallUrl() })
}

export function packagesWithFloor(skipped: SkippedPackage[]): string {
  return skipped.map(({ name, piso }) => t('python.piso.item', { pacote: name, piso })).join('; ')
}

export function mensagemVersaoAntiga(probe: PyProbe): string {
  const { pulados } = avaliarVersaoPython(probe.major, probe.minor)
  const needed = pulados.filter(({ optional }) => !optional)
  const values = { encontrado: versionOf(probe), versao: MINIMUM_VERSION.join('.'), url: pythonInstallUrl() }
  const sentence = t('erro.python.versao_antiga', values)
  if (!needed.length) return sentence
  return `${sentence} ${t('erro.python.versao_antiga_pacotes', { pacotes: packagesWithFloor(needed) })}`
}
