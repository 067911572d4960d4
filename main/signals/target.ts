import { basename, extname } from 'node:path'
import { Refusal, safeResolve, t } from '../app'
import { findSibling, statFile } from './files'

/** What an R reader turns into a converted signal first, and what the refusal calls it. */
const NEEDS_CONVERSION = new Map([
  ['set', 'EEGLAB (.set/.fdt)'],
  ['fdt', 'EEGLAB (.set/.fdt)'],
  ['fif', 'MEG/FIFF (.fif)'],
  ['cnt', 'Neuroscan (.cnt)'],
  ['mff', 'EGI (.mff)'],
  ['gdf', 'GDF (.gdf)'],
  ['nwb', 'NWB (.nwb)'],
  ['mat', 'MATLAB (.mat)'],
  ['bdfz', 'BDF compactado (.bdfz)'],
])
const EDF_EXTENSIONS = ['edf', 'rec']
const BRAINVISION_EXTENSIONS = ['vhdr', 'vmrk', 'eeg', 'dat', 'seg', 'avg']

/** The file that holds the header of the recording to which a file belongs. */
export async function resolveSignalTarget(asked: string): Promise<string> {
  const path = safeResolve(asked)
  if (!path) throw new Refusal('invalid-path', t('erro.sinal.caminho_invalido'))
  const extension = extname(path).slice(1).toLowerCase()
  if (!extension) throw new Refusal('unknown-format', t('erro.sinal.sem_extensao'))
  const formato = NEEDS_CONVERSION.get(extension)
  if (formato) throw new Refusal('needs-conversion', t('erro.sinal.precisa_conversao', { formato }))
  const isBrainVision = BRAINVISION_EXTENSIONS.includes(extension)
  if (!isBrainVision && !EDF_EXTENSIONS.includes(extension) && !extension.startsWith('bdf')) {
    throw new Refusal('unknown-format', t('erro.sinal.formato_nao_reconhecido', { extensao: extension }))
  }
  await statFile(path)
  if (!isBrainVision || extension === 'vhdr') return path
  const header = await findSibling(path, ['vhdr', 'VHDR', 'Vhdr'])
  if (header) return header
  const arquivo = basename(path)
  throw new Refusal('brainvision-missing-header', t('erro.sinal.brainvision_sem_cabecalho', { arquivo }))
}
