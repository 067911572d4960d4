import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import {
  discardPart,
  formatSize,
  log,
  openFollowing,
  paths,
  Refusal,
  TransferFailure,
  t,
  transfer,
} from '../../app'
import { motivoDeRede } from '../packages'
import { definir } from './state'

const PAGE_TIMEOUT_MS = 20_000
const DOWNLOAD_TIMEOUT_MS = 45 * 60_000
const IDLE_TIMEOUT_MS = 60_000
const USER_AGENT = 'Trevalion-Lumacrest/1.0 (preparo da máquina)'

export interface InstallerSource {
  url: string
  /** The name that it is kept under. */
  arquivo: string
  versao: string
  md5?: string
}

/** Reads a page of CRAN's. */
export async function lerTexto(address: string, cancelled: AbortSignal): Promise<string> {
  const limit = AbortSignal.timeout(PAGE_TIMEOUT_MS)
  const signal = AbortSignal.any([cancelled, limit])
  const headers = { Accept: 'text/html,text/plain', 'User-Agent': USER_AGENT }
  try {
    const response = await openFollowing(address, { headers, signal })
    if (response.ok) return await response.text()
    await response.body?.cancel()
    throw new TransferFailure('status', String(response.status))
  } catch (error) {
    cancelled.throwIfAborted()
    const detalhe = limit.aborted ? t('erro.pacotes.rede_sem_resposta') : reasonOf(error)
    throw new Refusal('cran', t('preparo.cran_indisponivel', { url: address, detalhe }))
  }
}

/** Brings R's installer into the cache folder; nothing partial stays there. Answers its path. */
export async function baixarInstalador(
  { url, arquivo, versao, md5 }: InstallerSource,
  [from, to]: [number, number],
  cancelled: AbortSignal,
): Promise<string> {
  const target = join(paths.cacheDir(), 'instaladores', arquivo)
  const part = `${target}.part`
  const limit = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS)
  await discardPart(part)
  try {
    const { bytes } = await transfer({
      address: url,
      part,
      expectedBytes: null,
      idleTimeoutMs: IDLE_TIMEOUT_MS,
      headers: { Accept: 'application/octet-stream', 'User-Agent': USER_AGENT },
      signal: AbortSignal.any([cancelled, limit]),
      progress(received, total) {
        const far = total ? received / total : 0
        const tamanho = formatSize(received) + (total ? ` / ${formatSize(total)}` : '')
        definir('r', {
          state: 'instalando',
          progresso: from + (to - from) * far,
          detalhe: t('preparo.download_andamento', { versao, tamanho }),
        })
      },
    })
    if (bytes === 0) throw new TransferFailure('cut', '0')
    if (md5 && (await md5Of(part)) !== md5.toLowerCase()) {
      throw new Refusal('download', t('preparo.download_md5', { arquivo }))
    }
    await rename(part, target)
    log.info(`[preparo] Instalador baixado em "${target}" (${bytes} bytes).`)
    return target
  } catch (error) {
    await discardPart(part)
    cancelled.throwIfAborted()
    if (error instanceof Refusal) throw error
    const detalhe = limit.aborted ? t('erro.pacotes.rede_sem_resposta') : reasonOf(error)
    throw new Refusal('download', t('preparo.download_interrompido', { url, detalhe }))
  }
}

/** CRAN tells no other digest. */
async function md5Of(path: string): Promise<string> {
  const hash = createHash('md5')
  for await (const piece of createReadStream(path)) hash.update(piece)
  return hash.digest('hex')
}

function reasonOf(error: unknown): string {
  if (!(error instanceof TransferFailure)) return motivoDeRede(error)
  if (error.reason === 'status') return t('preparo.http_status', { status: error.detail })
  return t(error.reason === 'silent' ? 'erro.pacotes.rede_sem_resposta' : 'erro.pacotes.rede_interrompida')
}
