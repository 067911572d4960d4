/** Reads recordings: EDF, BDF, BrainVision, SNIRF, and what a conversion made of other formats. */

import { type IpcResult, messageOf } from '../../shared/result'
import type {
  RecordingFormat,
  SignalRecording,
  SignalWindow,
  SignalWindowRequest,
} from '../../shared/signals'
import { envelope, fileReasonOf, log, Refusal, t } from '../app'
import { parseBrainVision } from './brainvision'
import { convertedReader } from './converted'
import { parseEdfOrBdf } from './edf'
import { loadRecording } from './load'
import { readMontage } from './montage'
import { parseSnirf, resolveSnirf } from './snirf'
import type { SignalReader, SignalSource } from './source'
import { formatOf, resolveSignalTarget } from './target'
import { readWindow } from './window'

const usual = { readWindow, openFailed, windowFailed }

/** The first that takes a file reads it. The last takes all, also to say why a file cannot be read. */
const READERS: SignalReader[] = [
  convertedReader,
  { ...usual, resolve: resolveSnirf, parse: parseSnirf },
  { ...usual, resolve: async (path) => path, parse: parseByName },
]

export async function openRecording(path: string): Promise<IpcResult<SignalRecording>> {
  const { reader, source } = await loadRecording(path, READERS)
  return envelope(async () => (await source).recording, reader.openFailed)
}

export async function readRecordingWindow(request: SignalWindowRequest): Promise<IpcResult<SignalWindow>> {
  const { reader, source } = await loadRecording(request.path, READERS)
  const { montage } = request
  return envelope(
    async () =>
      montage ? readMontage(await source, request, montage) : reader.readWindow(await source, request),
    reader.windowFailed,
  )
}

const PARSERS: Record<RecordingFormat, (header: string) => Promise<SignalSource>> = {
  edf: parseEdfOrBdf,
  bdf: parseEdfOrBdf,
  brainvision: parseBrainVision,
  snirf: parseSnirf,
}

async function parseByName(path: string): Promise<SignalSource> {
  const header = await resolveSignalTarget(path)
  return PARSERS[formatOf(header)!](header)
}

function openFailed(error: unknown): Refusal {
  const detalhe = fileReasonOf(error)
  log.error('[sinais] Falha ao abrir:', messageOf(error))
  return new Refusal('signal-open-failed', t('erro.sinal.abrir_falhou', { detalhe }))
}

function windowFailed(error: unknown): Refusal {
  const detalhe = fileReasonOf(error)
  log.error('[sinais] Falha ao ler a janela:', messageOf(error))
  return new Refusal('signal-window-failed', t('erro.sinal.janela_falhou', { detalhe }))
}
