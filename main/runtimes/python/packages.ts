import { PYTORCH_CPU_INDEX } from '../../../shared/constants'
import type { TextKey } from '../../../shared/i18n'

export type PyVersion = readonly [major: number, minor: number]

export interface PyPackage {
  name: string
  /** What it is for. */
  purpose: TextKey
  /** Not part of what the managed environment always has. */
  optional: boolean
  /** The oldest Python that its current release runs on. */
  minPython: PyVersion
  /** Where it is installed from, by platform; null is pip's own index. */
  indexUrl?: Partial<Record<NodeJS.Platform, string | null>> & { default: string | null }
}

/** The Python packages that the application knows. */
export const PY_PACKAGES: readonly PyPackage[] = [
  { name: 'numpy', purpose: 'pacote.py.numpy', optional: false, minPython: [3, 12] },
  { name: 'scipy', purpose: 'pacote.py.scipy', optional: false, minPython: [3, 12] },
  { name: 'nibabel', purpose: 'pacote.py.nibabel', optional: false, minPython: [3, 10] },
  { name: 'h5py', purpose: 'pacote.py.h5py', optional: false, minPython: [3, 10] },
  { name: 'pydicom', purpose: 'pacote.py.pydicom', optional: false, minPython: [3, 10] },
  { name: 'mne', purpose: 'pacote.py.mne', optional: false, minPython: [3, 10] },
  { name: 'scikit-image', purpose: 'pacote.py.scikit-image', optional: false, minPython: [3, 11] },
  { name: 'scikit-learn', purpose: 'pacote.py.scikit-learn', optional: false, minPython: [3, 11] },
  { name: 'pandas', purpose: 'pacote.py.pandas', optional: false, minPython: [3, 11] },
  { name: 'matplotlib', purpose: 'pacote.py.matplotlib', optional: false, minPython: [3, 11] },
  { name: 'nilearn', purpose: 'pacote.py.nilearn', optional: true, minPython: [3, 10] },
  { name: 'dipy', purpose: 'pacote.py.dipy', optional: true, minPython: [3, 11] },
  { name: 'antspyx', purpose: 'pacote.py.antspyx', optional: true, minPython: [3, 8] },
  { name: 'onnxruntime', purpose: 'pacote.py.onnxruntime', optional: true, minPython: [3, 11] },
  {
    name: 'torch',
    purpose: 'pacote.py.torch',
    optional: true,
    minPython: [3, 10],
    // Elsewhere pip's own index has builds for graphics cards, of several gigabytes.
    indexUrl: { default: PYTORCH_CPU_INDEX, darwin: null },
  },
  { name: 'safetensors', purpose: 'pacote.py.safetensors', optional: true, minPython: [3, 10] },
]

/** Released together with torch, for one build of it. */
const PYTORCH_FAMILY = ['torch', 'torchvision', 'torchaudio']

/** Accepted at least, whatever the packages would run on. */
const PISO_DE_SEGURANCA: PyVersion = [3, 12]

/** The oldest Python that the packages of the managed environment run on. */
export const MINIMUM_VERSION = pisoDosObrigatorios(PY_PACKAGES)

export interface SkippedPackage {
  name: string
  /** The Python that it needs, like "3.12". */
  piso: string
  optional: boolean
}

export interface PyVersionVerdict {
  aceito: boolean
  encontrado: string
  exigido: string
  /** The packages that need a newer one. */
  pulados: SkippedPackage[]
}

export function avaliarVersaoPython(
  major: number,
  minor: number,
  packages: readonly PyPackage[] = PY_PACKAGES,
): PyVersionVerdict {
  const version: PyVersion = [major, minor]
  const floor = pisoDosObrigatorios(packages)
  return {
    aceito: reaches(version, floor),
    encontrado: version.join('.'),
    exigido: floor.join('.'),
    pulados: packages
      .filter(({ minPython }) => !reaches(version, minPython))
      .map(({ name, minPython, optional }) => ({ name, piso: minPython.join('.'), optional })),
  }
}

/** Null is pip's own index. */
export function indexUrlDoPacote(name: string): string | null {
  const wanted = name.toLowerCase()
  const row = PYTORCH_FAMILY.includes(wanted) ? 'torch' : wanted
  const index = PY_PACKAGES.find(({ name }) => name === row)?.indexUrl
  const own = index?.[process.platform]
  return own === undefined ? (index?.default ?? null) : own
}

function pisoDosObrigatorios(packages: readonly PyPackage[]): PyVersion {
  return packages
    .filter(({ optional }) => !optional)
    .reduce((floor, { minPython }) => (reaches(floor, minPython) ? floor : minPython), PISO_DE_SEGURANCA)
}

function reaches(version: PyVersion, floor: PyVersion): boolean {
  return version[0] === floor[0] ? version[1] >= floor[1] : version[0] > floor[0]
}
