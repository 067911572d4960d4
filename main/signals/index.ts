/** Reads recordings: EDF, BDF, BrainVision, SNIRF, and what a conversion made of other formats. */

import { type IpcResult, messageOf } from '../../shared/result'
import type { SignalRecording, SignalWindow, SignalWindowRequest } from '../../shared/signals'
import { envelope, log, Refusal, t } from '../app'
import { parseBrainVision } from './brainvision'
import { openCanonicalSignal, readCanonicalSignalWindow, resolverCabecalho } from './converted'
import { parseEdfOrBdf } from './edf'
import { loadSource } from './header-cache'
import { parseSnirf, resolveSnirf } from './snirf'
import type { SignalSource } from './source'
import { resolveSignalTarget } from './target'
import { readWindow } from './window'

export async function openRecording(path: string): Promise<IpcResult<SignalRecording>> {
  const converted = await resolverCabecalho(path)
  return converted ? openCanonicalSignal(converted) : openSignal(path)
}

export async function readRecordingWindow(request: SignalWindowRequest): Promise<IpcResult<SignalWindow>> {
  const converted = await resolverCabecalho(request.path)
  return converted ? readCanonicalSignalWindow(converted, request) : readSignalWindow(request)
}

function openSignal(path: string): Promise<IpcResult<SignalRecording>> {
  return envelope(
    async () => (await sourceOf(path)).recording,
    (error) => {
      const detalhe = messageOf(error)
      log.error('[sinais] Falha ao abrir:', detalhe)
      return new Refusal('signal-open-failed', t('erro.sinal.abrir_falhou', { detalhe }))
    },
  )
}

function readSignalWindow(request: SignalWindowRequest): Promise<IpcResult<SignalWindow>> {
  return envelope(
    async () => readWindow(await sourceOf(request.path), request),
    (error) => {
      const detalhe = messageOf(error)
      log.error('[sinais] Falha ao ler a janela:', detalhe)
      return new Refusal('signal-window-failed', t('erro.sinal.janela_falhou', { detalhe }))
    },
  )
}

async function sourceOf(path: string): Promise<SignalSource> {
  const light = await resolveSnirf(path)
  if (light) return loadSource(light, parseSnirf)
  const header = await resolveSignalTarget(path)
  return loadSource(header, header.toLowerCase().endsWith('.vhdr') ? parseBrainVision : parseEdfOrBdf)
}
