import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ConversionOptions, ConversionProgress, ConversionResult } from '../../shared/convert'
import { failure, type IpcFailure, type IpcResult } from '../../shared/result'
import { emit, isPathInside, log, paths, safeResolve } from '../app'
import { detectR, gerarInputR, rInstallUrl } from '../r'
import { lerResultado, MANIFEST_FILE, MAX_TEXT } from './manifest'
import { escolherLeitor, type Reader } from './readers'
import { rodarLeitor } from './run-reader'
import { resolverAlvo, type Target } from './target'

const CONVERTER_VERSION = 1
const SLOTS = 2

/** What other capabilities of the back end may ask besides what the page may. */
export interface ConvertRequest extends ConversionOptions {
  /** Convert even a format that the application reads itself. */
  forcarR?: boolean
  dicomComprimido?: boolean
  /** Handed on to the reader. */
  opcoes?: Record<string, unknown>
}

interface Conversion {
  target: Target
  reader: Reader
  opcoes: Record<string, unknown>
  folder: string
  key: string
}

const inFlight = new Map<string, Promise<IpcResult<ConversionResult>>>()

/** Turns a foreign file into one of the application's own formats, once for each state of the file. */
export async function convertFile(
  path: string,
  options: ConvertRequest = {},
): Promise<IpcResult<ConversionResult>> {
  try {
    const target = await resolverAlvo(path)
    if (!target.ok) return target
    const flags = { forcarR: options.forcarR === true, dicomComprimido: options.dicomComprimido === true }
    const reader = escolherLeitor(target.data, flags)
    if (!reader.ok) return reader
    const opcoes = { ...options.opcoes }
    const key = cacheKey(target.data, reader.data, flags, opcoes)
    const folder = join(paths.cacheDir(), 'convertidos', key)
    const conversion = { target: target.data, reader: reader.data, opcoes, folder, key }

    const running = inFlight.get(key)
    if (options.force !== true) {
      if (running) return await running
      const cached = await lerResultado(folder, true)
      if (cached.ok) {
        publish(conversion, {
          state: 'concluida',
          progress: 100,
          message: 'Conversão reaproveitada do cache.',
        })
        return cached
      }
      // Another caller may have started it while the cache was read.
      const started = inFlight.get(key)
      if (started) return await started
    }
    return await enqueue(conversion, running)
  } catch (error) {
    log.error('[conversão] Falha inesperada:', error)
    return failure('conversao-falhou', `Não foi possível converter o arquivo: ${reasonOf(error)}`)
  }
}

function reasonOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** Whatever changes one of these lines gives another output folder. */
function cacheKey(
  target: Target,
  reader: Reader,
  flags: { forcarR: boolean; dicomComprimido: boolean },
  opcoes: Record<string, unknown>,
): string {
  const lines = [
    `versao=${CONVERTER_VERSION}`,
    `leitor=${reader.script}`,
    `arquivo=${target.caminho}`,
    `mtime=${Math.round(target.mtimeMs)}`,
    `tamanho=${target.tamanho}`,
    `pasta=${target.diretorio ? 1 : 0}`,
    `forcarR=${flags.forcarR ? 1 : 0}`,
    `dicom=${flags.dicomComprimido ? 1 : 0}`,
    `opcoes=${stableJson(opcoes)}`,
    ...(target.companheiro ? [`companheiro=${target.companheiro}`] : []),
  ]
  return createHash('sha256').update(lines.join('\n')).digest('hex').slice(0, 32)
}

function stableJson(options: Record<string, unknown>): string {
  const pairs = Object.keys(options)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${jsonOf(options[key])}`)
  return `{${pairs.join(',')}}`
}

function jsonOf(value: unknown): string {
  try {
    return JSON.stringify(value) ?? 'null'
  } catch {
    return '"[não serializável]"'
  }
}

function enqueue(conversion: Conversion, previous?: Promise<unknown>): Promise<IpcResult<ConversionResult>> {
  const { key, reader } = conversion
  const run = (async () => {
    await previous?.catch(() => {})
    publish(conversion, { state: 'fila', progress: 0, message: `Preparando a conversão de ${reader.label}…` })
    await takeSlot()
    try {
      return await executarConversao(conversion)
    } finally {
      releaseSlot()
    }
  })()
  inFlight.set(key, run)
  const forget = () => {
    if (inFlight.get(key) === run) inFlight.delete(key)
  }
  run.then(forget, forget)
  return run
}

let slotsInUse = 0
const waiting: (() => void)[] = []

function takeSlot(): Promise<void> {
  if (slotsInUse < SLOTS) {
    slotsInUse++
    return Promise.resolve()
  }
  return new Promise((resolve) => waiting.push(resolve))
}

/** The oldest waiter takes the slot over. */
function releaseSlot(): void {
  const next = waiting.shift()
  if (next) next()
  else slotsInUse--
}

async function executarConversao(conversion: Conversion): Promise<IpcResult<ConversionResult>> {
  const { reader, folder } = conversion
  const refuse = (refusal: IpcFailure, progress: number) => {
    publish(conversion, { state: 'erro', progress, message: refusal.error, level: 'error' })
    return refusal
  }
  const prepared = await prepare(conversion)
  if (!prepared.ok) return refuse(prepared, 0)

  publish(conversion, { state: 'executando', progress: 1, message: `Convertendo ${reader.label} com o R…` })
  log.info(`[conversão] ${reader.script}.R → ${folder}`)
  const ran = await rodarLeitor({
    ...prepared.data,
    folder,
    onProgress: (progress, message, level) =>
      publish(conversion, { state: 'executando', progress, message, level }),
  })
  if (!ran.ok) {
    // A reader can fail after it has written its manifest, which would then pass for a good result.
    await rm(join(folder, MANIFEST_FILE), { force: true }).catch((error) => {
      log.warn('[conversão] Falha ao remover o manifesto de uma conversão que falhou:', reasonOf(error))
    })
    return refuse(ran, 100)
  }
  const result = await lerResultado(folder, false)
  if (!result.ok) return refuse(result, 100)
  publish(conversion, { state: 'concluida', progress: 100, message: 'Conversão concluída.' })
  return result
}

async function prepare({ target, reader, opcoes, folder }: Conversion) {
  const r = await detectR().catch((error) => {
    log.warn('[conversão] Falha ao detectar o R:', reasonOf(error))
    return null
  })
  const rscript = r?.available ? safeResolve(r.rscriptPath) : null
  if (!rscript || !(await stat(rscript).catch(() => null))?.isFile()) {
    return failure(
      'r-indisponivel',
      `Este formato precisa do R para ser convertido, e o R não foi encontrado neste computador. Instale o R 4.0 ou superior a partir de ${rInstallUrl()} e, se já estiver instalado, indique o caminho do Rscript em Configurações › R.`,
    )
  }
  const libDir = join(paths.rLibraryDir(), 'lib')
  const script = join(libDir, 'leitores', `${reader.script}.R`)
  if (!existsSync(script)) {
    return failure(
      'leitor-ausente',
      `O leitor "${reader.script}.R" não foi encontrado na biblioteca R do aplicativo (${script}). Reinstale o Trevalion Lumacrest para restaurar os leitores.`,
    )
  }
  try {
    if (isPathInside(folder, paths.cacheDir())) await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true })
  } catch (error) {
    return failure('cache-indisponivel', `Não foi possível preparar a pasta de conversão: ${reasonOf(error)}`)
  }
  // R code, whatever the file's extension says.
  const input = join(folder, 'entrada.json')
  const values = {
    arquivo: target.caminho,
    saida_dir: folder,
    lib_dir: libDir,
    user_lib: paths.rUserLibDir(),
    opcoes: {
      ...opcoes,
      nome_arquivo: target.nome,
      extensao: target.ext,
      assinatura: target.assinatura,
      diretorio: target.diretorio,
      tamanho_bytes: target.tamanho,
    },
  }
  try {
    await writeFile(input, gerarInputR(values))
  } catch (error) {
    return failure(
      'entrada-nao-gravada',
      `Não foi possível gravar a entrada da conversão: ${reasonOf(error)}`,
    )
  }
  return { ok: true as const, data: { script, input, rscript } }
}

function publish(conversion: Conversion, progress: Omit<ConversionProgress, 'path'>): void {
  const { message, level, state } = progress
  try {
    emit('conversionProgress', {
      path: conversion.target.caminho,
      state,
      progress: progress.progress,
      ...(message ? { message: message.slice(0, MAX_TEXT) } : {}),
      ...(level ? { level } : {}),
    })
  } catch (error) {
    log.warn('[conversão] Falha ao emitir progresso:', reasonOf(error))
  }
}
