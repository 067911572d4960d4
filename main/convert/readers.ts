import { ENDINGS } from '../../shared/files'
import type { TextKey } from '../../shared/i18n'
import { Refusal, t } from '../app'
import type { Signature, Target } from './target'

type ReaderScript =
  | 'ler-eeglab'
  | 'ler-fif'
  | 'ler-ctf'
  | 'ler-kit-bti'
  | 'ler-snirf'
  | 'ler-superficie'
  | 'converter-volume'
  | 'converter-raster'
  | 'converter-dicom'

export interface Reader {
  script: ReaderScript
  /** A name, or the key of one that differs between the languages. */
  label: string
  /** Reads a file together with those beside it. */
  beside?: boolean
}

type ReaderKey = keyof typeof ENDINGS.readerInR

const READERS: Record<ReaderKey, Reader> = {
  eeglab: { script: 'ler-eeglab', label: 'EEGLAB (.set/.fdt)' },
  fif: { script: 'ler-fif', label: 'Neuromag/Elekta FIFF (.fif)' },
  ctf: { script: 'ler-ctf', label: 'CTF MEG (.ds)' },
  kit: { script: 'ler-kit-bti', label: 'conversao.formato.kit' },
  snirf: { script: 'ler-snirf', label: 'SNIRF / fNIRS' },
  surface: { script: 'ler-superficie', label: 'conversao.formato.superficie' },
  volume: { script: 'converter-volume', label: 'conversao.formato.volume' },
  raster: { script: 'converter-raster', label: 'conversao.formato.imagem' },
  dicom: { script: 'converter-dicom', label: 'conversao.formato.dicom', beside: true },
}

const BY_EXTENSION = new Map(
  Object.entries(ENDINGS.readerInR).flatMap(([key, endings]) =>
    endings.map((ending): [string, ReaderKey] => [ending, key as ReaderKey]),
  ),
)

const BY_SIGNATURE: Partial<Record<Signature, ReaderKey>> = {
  fiff: 'fif',
  gifti: 'surface',
  'freesurfer-malha': 'surface',
  'freesurfer-curv': 'surface',
  mgh: 'volume',
  nrrd: 'volume',
  netcdf: 'volume',
  tiff: 'raster',
  dicom: 'dicom',
  'ctf-res4': 'ctf',
  matlab5: 'eeglab',
  hdf5: 'snirf',
}

const WITHOUT_READER = new Map(
  Object.entries({
    cnt: 'Neuroscan (.cnt)',
    nwb: 'Neurodata Without Borders (.nwb)',
    mefd: 'MEF3 (.mefd)',
    bdfz: 'conversao.formato.bdfz',
    mff: 'EGI (.mff)',
    gdf: 'GDF (.gdf)',
  } satisfies Record<(typeof ENDINGS.withoutReader)[number], string>),
)

/** The reader itself, which people hear of with what it has made. */
export function readerName({ script }: Reader): string {
  return t(`conversao.leitor.${script}`)
}

export function labelOf({ label }: Reader): string {
  return nameOf(label)
}

function nameOf(label: string): string {
  return label.startsWith('conversao.') ? t(label as TextKey) : label
}

/** Chooses by name, then by the file's first bytes, or refuses with the reason. */
export function escolherLeitor(
  target: Target,
  options: { dicomComprimido?: boolean; forcarR?: boolean; superficie?: boolean } = {},
): Reader {
  const { nome, ext } = target
  if (options.dicomComprimido) return READERS.dicom
  if (target.diretorio) {
    if (ext === 'ds') return READERS.ctf
    throw new Refusal('pasta-nao-suportada', t('erro.conversao.e_pasta', { nome }))
  }
  if (nome.startsWith('c,rf')) return READERS.kit

  const formatLabel = WITHOUT_READER.get(ext)
  if (formatLabel) {
    throw new Refusal(
      'formato-sem-leitor',
      t('erro.conversao.formato_sem_leitor', { formato: nameOf(formatLabel) }),
    )
  }
  const key =
    BY_EXTENSION.get(ext) ??
    (/^[lr]h\./i.test(nome) ? 'surface' : undefined) ??
    (target.assinatura ? BY_SIGNATURE[target.assinatura] : undefined) ??
    (options.superficie ? 'surface' : undefined)
  if (!key) {
    throw new Refusal(
      'formato-nao-suportado',
      t('erro.conversao.formato', { formato: ext ? `".${ext}"` : `"${nome}"` }),
    )
  }
  // The application reads SNIRF itself; the older fNIRS formats need R, also where MATLAB has stored them as HDF5.
  const isSnirf = key === 'snirf' && (ext === 'snirf' || (target.assinatura === 'hdf5' && ext !== 'nirs'))
  if (isSnirf && !options.forcarR) {
    throw new Refusal('nativo', t('erro.conversao.nativo', { nome }))
  }
  return READERS[key]
}
