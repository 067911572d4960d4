import { basename, extname } from 'node:path'
import { ENDINGS } from '../../shared/files'
import type { RecordingFormat } from '../../shared/signals'
import { Refusal, safeResolve, t } from '../app'
import { findSibling, statFile } from './files'

/** What an R reader turns into a converted signal first, and what the refusal calls it. */
const NEEDS_CONVERSION = new Map(
  Object.entries({
    set: 'EEGLAB (.set/.fdt)',
    fdt: 'EEGLAB (.set/.fdt)',
    fif: 'MEG/FIFF (.fif)',
    cnt: 'Neuroscan (.cnt)',
    mff: 'EGI (.mff)',
    gdf: 'GDF (.gdf)',
    nwb: 'NWB (.nwb)',
    mat: 'MATLAB (.mat)',
    bdfz: 'BDF compactado (.bdfz)',
  } satisfies Record<(typeof ENDINGS.recordingToConvert)[number], string>),
)

/** The file that holds the header of the recording to which a file belongs. */
export async function resolveSignalTarget(asked: string): Promise<string> {
  const path = safeResolve(asked)
  if (!path) throw new Refusal('invalid-path', t('erro.sinal.caminho_invalido'))
  const extension = extname(path).slice(1).toLowerCase()
  if (!extension) throw new Refusal('unknown-format', t('erro.sinal.sem_extensao'))
  const formato = NEEDS_CONVERSION.get(extension)
  if (formato) throw new Refusal('needs-conversion', t('erro.sinal.precisa_conversao', { formato }))
  const format = formatOf(path)
  if (!format) {
    throw new Refusal('unknown-format', t('erro.sinal.formato_nao_reconhecido', { extensao: extension }))
  }
  await statFile(path)
  if (format !== 'brainvision' || extension === 'vhdr') return path
  const header = await findSibling(path, ['vhdr', 'VHDR', 'Vhdr'])
  if (header) return header
  const arquivo = basename(path)
  throw new Refusal('brainvision-missing-header', t('erro.sinal.brainvision_sem_cabecalho', { arquivo }))
}

/** What the name of a recording tells of its format. */
export function formatOf(path: string): RecordingFormat | undefined {
  const extension = extname(path).slice(1).toLowerCase()
  if (extension.startsWith('bdf')) return 'bdf'
  const formats = Object.keys(ENDINGS.recording) as RecordingFormat[]
  return formats.find((format) => ENDINGS.recording[format].includes(extension))
}
