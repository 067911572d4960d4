import { type FileHandle, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { messageOf } from '../../../shared/result'
import type { SignalRecording, SignalWindow, SignalWindowRequest } from '../../../shared/signals'
import {
  fileReasonOf,
  isPathInside,
  log,
  numero,
  pause,
  Refusal,
  readAt,
  readJson,
  safeResolve,
  t,
} from '../../app'
import { MinMaxDecimator } from '../decimator'
import { type FileState, stateOf } from '../files'
import { withHandle } from '../open-files'
import type { SignalReader, SignalSource, WindowPlan } from '../source'
import { buildWindow } from '../window'
import { validarCabecalho } from './header'

const NOME_CABECALHO = 'sinal.json'
const NOME_DADOS = 'sinal.f32'
const MAX_CHANNELS_PER_WINDOW = 512
const USUAL_CHANNELS = 64
const MAX_POINTS = 16_000
const SAMPLE_BYTES = 4
const READ_BYTES = 1024 * 1024

export const convertedReader: SignalReader = {
  resolve: resolverCabecalho,
  parse: carregar,
  readWindow,
  openFailed(error) {
    const detalhe = fileReasonOf(error)
    log.error('[sinal-canônico] Falha ao abrir:', messageOf(error))
    return new Refusal('canonical-open-failed', t('erro.sinal.abrir_convertido_falhou', { detalhe }))
  },
  windowFailed(error) {
    const detalhe = fileReasonOf(error)
    log.error('[sinal-canônico] Falha ao ler a janela:', messageOf(error))
    return new Refusal('canonical-window-failed', t('erro.sinal.janela_convertida_falhou', { detalhe }))
  },
}

async function resolverCabecalho(asked: string): Promise<string | null> {
  const path = safeResolve(asked)
  const found = path && (await stat(path).catch(() => null))
  if (!found) return null
  const name = basename(path).toLowerCase()
  if (!found.isDirectory() && name === NOME_CABECALHO) return path
  if (!found.isDirectory() && name !== 'conversao.json' && name !== NOME_DADOS) return null
  const header = join(found.isDirectory() ? path : dirname(path), NOME_CABECALHO)
  return (await stat(header).catch(() => null)) && header
}

async function readWindow(
  { recording, read }: SignalSource,
  request: SignalWindowRequest,
): Promise<SignalWindow> {
  const plans = planChannels(recording, request)
  await read(plans)
  const { samplingRate } = recording.channels[0]!
  const { startSample, count } = plans[0]!
  return buildWindow(plans, {
    startSeconds: startSample / samplingRate,
    durationSeconds: count / samplingRate,
  })
}

async function carregar(path: string): Promise<SignalSource> {
  const file = await stateOf(path)
  const { nSamples, record } = validarCabecalho(await readHeader(path), basename(path))
  const data = await findData(path, record.channels.length, nSamples)
  const places = placesOf(record)
  return {
    recording: {
      filePath: path,
      format: 'canonico',
      ...record,
      sampleCountPerChannel: record.channels.map(() => nSamples),
    },
    files: [file, data],
    async read(plans) {
      // A link may lead to a file that has nothing to do with the recording.
      if (!isPathInside(data.path, dirname(path))) {
        throw new Refusal('invalid-path', t('erro.sinal.dados_fora_da_pasta'))
      }
      await withHandle(data, async (handle) => {
        for (const plan of plans) await readChannel(handle, places.get(plan.index)! * nSamples, plan)
      })
    },
  }
}

async function readHeader(path: string): Promise<unknown> {
  try {
    return await readJson(path)
  } catch (error) {
    const detalhe = fileReasonOf(error)
    throw new Refusal('canonical-invalid', t('erro.sinal.cabecalho_ilegivel', { detalhe }))
  }
}

async function findData(headerPath: string, canais: number, amostras: number): Promise<FileState> {
  const path = join(dirname(headerPath), NOME_DADOS)
  await stat(path).catch(() => {
    throw new Refusal('canonical-missing-data', t('erro.sinal.dados_ausentes', { arquivo: NOME_DADOS }))
  })
  const data = await stateOf(path)
  const esperado = canais * amostras * SAMPLE_BYTES
  if (data.size >= esperado) return data
  const counts = {
    tamanho: numero(data.size),
    canais,
    amostras: numero(amostras),
    esperado: numero(esperado),
  }
  throw new Refusal('canonical-truncated', t('erro.sinal.dados_truncados', counts))
}

/** In the order of the request, repeats included. A start past the end gives the last sample. */
function planChannels(
  recording: SignalRecording,
  request: SignalWindowRequest,
): WindowPlan<MinMaxDecimator>[] {
  const { samplingRate } = recording.channels[0]!
  const samples = recording.sampleCountPerChannel[0]!
  const startSample = Math.min(Math.round(request.startSeconds * samplingRate), samples - 1)
  const wanted = Math.max(1, Math.round(request.durationSeconds * samplingRate))
  const count = Math.min(wanted, samples - startSample)
  const maxPoints = Math.min(request.maxPoints, MAX_POINTS)

  const places = placesOf(recording)
  const asked = request.channels.flatMap((index) => {
    const place = places.get(index)
    return place === undefined ? [] : recording.channels[place]!
  })
  const chosen = asked.length
    ? asked.slice(0, MAX_CHANNELS_PER_WINDOW)
    : recording.channels.slice(0, USUAL_CHANNELS)
  return chosen.map(({ index, label }) => {
    return { index, label, startSample, count, decimator: new MinMaxDecimator(count, maxPoints, 'kept') }
  })
}

/** Where each channel stands in the file, by its index. */
function placesOf({ channels }: Pick<SignalRecording, 'channels'>): Map<number, number> {
  return new Map(channels.map(({ index }, place) => [index, place]))
}

/** `before` is how many samples the file has before the channel. */
async function readChannel(
  file: FileHandle,
  before: number,
  { startSample, count, decimator }: WindowPlan,
): Promise<void> {
  const memory = Buffer.allocUnsafeSlow(Math.min(count * SAMPLE_BYTES, READ_BYTES))
  for (let done = 0; done < count; done += READ_BYTES / SAMPLE_BYTES) {
    const position = (before + startSample + done) * SAMPLE_BYTES
    const bytes = await readAt(file, position, memory.subarray(0, (count - done) * SAMPLE_BYTES))
    decimator.pushRun(new Float32Array(memory.buffer, 0, bytes.length >> 2))
    await pause.ifDue()
  }
}
