import type { ConversionResult } from '../../../shared/convert'
import type { SignalRecording } from '../../../shared/signals'
import { api, t, unwrap } from '../../shell'
import { precisaConverter } from './kinds'

export interface OpenedRecording {
  recording: SignalRecording
  /** The file that is read: the opened one, or what it was converted into. */
  origem: string
  conversao: ConversionResult | null
}

/** What takes long enough to be told: an R reader at work, and then reading what it wrote. */
export type OpeningStep = 'abrindo' | 'convertendo' | 'lendo'

/** Opens a recording. One that only an R reader knows is converted first. */
export async function openRecording(
  path: string,
  onStep: (step: OpeningStep) => void,
): Promise<OpenedRecording> {
  onStep('abrindo')
  const answer = await api.img.signalOpen(path)
  if (answer.ok || !precisaConverter(answer.code, path))
    return { recording: unwrap(answer), origem: path, conversao: null }

  onStep('convertendo')
  const conversao = unwrap(await api.img.convert(path))
  onStep('lendo')
  const { kind, sourceFormat, reader } = conversao
  if (kind !== 'signal')
    throw new Error(t('sinal.conversao.tipo_inesperado', { formato: sourceFormat, tipo: kind }))
  const converted = await api.img.signalOpen(conversao.path)
  if (!converted.ok)
    throw new Error(t('sinal.conversao.canonico_ilegivel', { leitor: reader, erro: converted.error }))
  return { recording: converted.data, origem: conversao.path, conversao }
}
