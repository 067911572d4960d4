import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ConversionOptions, ConversionProgress, ConversionResult } from '../../shared/convert'
import { type IpcResult, messageOf } from '../../shared/result'
import {
  diskReason,
  emit,
  envelope,
  fileReasonOf,
  isPathInside,
  log,
  paths,
  Refusal,
  safeResolve,
  t,
} from '../app'
import { detectR, gerarInputR, type RScript, rInstallUrl } from '../r'
import { lerResultado, MANIFEST_FILE, MAX_TEXT } from './manifest'
import { conversionsDir, writeOrigin } from './origin'
import { escolherLeitor, labelOf, type Reader } from './readers'
import { rodarLeitor } from './run-reader'
import { resolverAlvo, stateBeside, type Target } from './target'

/** To be raised with a reader whose results differ: what was converted before is then made anew. */
const CONVERTER_VERSION = 7
const SLOTS = 2

/** What other capabilities of the back end may ask besides what the page may. */
export interface ConvertRequest extends ConversionOptions {
  /** Convert even a format that the application reads itself. */
  forcarR?: boolean
  dicomComprimido?: boolean
  /** It lies over a surface: a file that says of itself what it is by neither name nor content is a map. */
  superficie?: boolean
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

const inFlight = new Map<string, Promise<ConversionResult>>()

/** Turns a foreign file into one of the application's own formats, once for each state of the file. */
export function convertFile(
  path: string,
  options: ConvertRequest = {},
): Promise<IpcResult<ConversionResult>> {
  return envelope(
    () => convert(path, options),
    (error) => {
      log.error('[conversão] Falha inesperada:', error)
      return new Refusal('conversao-falhou', t('erro.conversao.falhou', { detalhe: fileReasonOf(error) }))
    },
  )
}

async function convert(path: string, options: ConvertRequest): Promise<ConversionResult> {
  const target = await resolverAlvo(path)
  const flags = { forcarR: options.forcarR === true, dicomComprimido: options.dicomComprimido === true }
  const reader = escolherLeitor(target, { ...flags, superficie: options.superficie })
  const opcoes = { ...options.opcoes }
  // Callers that name the files tell their state too.
  if (reader.beside && !opcoes.arquivos) target.companions = await stateBeside(target.caminho)
  const key = cacheKey(target, reader, flags, opcoes)
  const folder = join(conversionsDir(), key)
  const conversion = { target, reader, opcoes, folder, key }

  const running = inFlight.get(key)
  if (options.force !== true) {
    if (running) return running
    const cached = await lerResultado(folder, reader, true).catch(() => null)
    if (cached) {
      publish(conversion, {
        state: 'concluida',
        progress: 100,
        message: t('conversao.do_cache'),
      })
      return cached
    }
    // Another caller may have started it while the cache was read.
    const started = inFlight.get(key)
    if (started) return started
  }
  return enqueue(conversion, running)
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
    ...(target.companions ? [`companheiro=${target.companions}`] : []),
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

function enqueue(conversion: Conversion, previous?: Promise<unknown>): Promise<ConversionResult> {
  const { key, reader } = conversion
  const run = (async () => {
    await previous?.catch(() => {})
    publish(conversion, {
      state: 'fila',
      progress: 0,
      message: t('conversao.preparando', { formato: labelOf(reader) }),
    })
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

async function executarConversao(conversion: Conversion): Promise<ConversionResult> {
  let progress = 0
  try {
    const script = await prepare(conversion)
    progress = 100
    await runReader(conversion, script)
    const result = await lerResultado(conversion.folder, conversion.reader, false)
    publish(conversion, { state: 'concluida', progress, message: t('conversao.concluida') })
    return result
  } catch (error) {
    publish(conversion, { state: 'erro', progress, message: messageOf(error), level: 'error' })
    throw error
  }
}

async function runReader(conversion: Conversion, script: RScript): Promise<void> {
  const { reader, folder } = conversion
  publish(conversion, {
    state: 'executando',
    progress: 1,
    message: t('conversao.convertendo', { formato: labelOf(reader) }),
  })
  log.info(`[conversão] ${reader.script}.R → ${folder}`)
  try {
    await rodarLeitor({
      ...script,
      folder,
      onProgress: (progress, message, level) =>
        publish(conversion, { state: 'executando', progress, message, level }),
    })
  } catch (failed) {
    // A reader can fail after it has written its manifest, which would then pass for a good result.
    await rm(join(folder, MANIFEST_FILE), { force: true }).catch((error) => {
      log.warn('[conversão] Falha ao remover o manifesto de uma conversão que falhou:', messageOf(error))
    })
    throw failed
  }
}

async function prepare({ target, reader, opcoes, folder }: Conversion): Promise<RScript> {
  const r = await detectR().catch((error) => {
    log.warn('[conversão] Falha ao detectar o R:', messageOf(error))
    return null
  })
  const rscript = r?.available ? safeResolve(r.rscriptPath) : null
  if (!rscript || !(await stat(rscript).catch(() => null))?.isFile()) {
    throw new Refusal('r-indisponivel', t('erro.conversao.sem_r', { endereco: rInstallUrl() }))
  }
  const libDir = join(paths.rLibraryDir(), 'lib')
  const script = join(libDir, 'leitores', `${reader.script}.R`)
  if (!existsSync(script)) {
    throw new Refusal(
      'leitor-ausente',
      t('erro.conversao.sem_leitor', { leitor: reader.script, caminho: script }),
    )
  }
  try {
    if (isPathInside(folder, paths.cacheDir())) await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true })
  } catch (error) {
    throw new Refusal('cache-indisponivel', t('erro.conversao.pasta', { detalhe: diskReason(error) }))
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
    await writeOrigin(folder, target.caminho)
  } catch (error) {
    throw new Refusal('entrada-nao-gravada', t('erro.conversao.entrada', { detalhe: diskReason(error) }))
  }
  return { script, input, rscript }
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
    log.warn('[conversão] Falha ao emitir progresso:', messageOf(error))
  }
}
