import { stat } from 'node:fs/promises'
import {
  digestOf,
  discardPart,
  diskReason,
  log,
  Refusal,
  reasonOfNetwork,
  TransferFailure,
  t,
  transfer,
} from '../app'
import { USER_AGENT } from './hub'

const IDLE_TIMEOUT_MS = 120_000

/** Something of known size that is fetched whole: a weight file or a package. */
export interface Piece {
  /** Its name for the user. */
  arquivo: string
  address: string
  bytes: number
  sha256?: string
}

/** Brings a piece into `part` and proves it; a wrong one is deleted. Answers its SHA-256. */
export async function downloadPiece(
  piece: Piece,
  part: string,
  signal: AbortSignal,
  progress: (received: number) => void,
): Promise<string> {
  const { arquivo, address, bytes, sha256 } = piece
  const came = await transfer({
    address,
    part,
    expectedBytes: bytes,
    maxBytes: bytes,
    idleTimeoutMs: IDLE_TIMEOUT_MS,
    headers: USER_AGENT,
    signal,
    progress,
  }).catch((error) => {
    throw error instanceof TransferFailure ? worded(error, piece) : error
  })
  if (came.bytes === bytes && (!sha256 || came.sha256 === sha256)) {
    if (!sha256)
      log.warn(
        `[modelos] ${arquivo} aceito sem conferência de resumo (a fonte não publica sha256 para esta peça).`,
      )
    return came.sha256
  }
  await discardPart(part)
  throw came.bytes === bytes ? wrongDigest(arquivo) : wrongSize(arquivo, bytes, came.bytes)
}

/** The SHA-256 of a file that is already there, whole and the right one; null otherwise. */
export async function provenDigest(
  path: string,
  { bytes, sha256 }: { bytes: number; sha256?: string },
): Promise<string | null> {
  const found = await stat(path).catch(() => null)
  if (!found?.isFile() || found.size !== bytes) return null
  const digest = (await digestOf(path)).sha256
  return !sha256 || digest === sha256 ? digest : null
}

export function wrongSize(arquivo: string, esperado: number, obtido: number | string): Refusal {
  return new Refusal(
    'tamanho-divergente',
    t('erro.modelos.tamanho_divergente', { arquivo, esperado, obtido }),
  )
}

export function wrongDigest(arquivo: string): Refusal {
  return new Refusal('hash-divergente', t('erro.modelos.hash_divergente', { arquivo }))
}

/** What stopped a download, as far as the user can do something about it. */
export function reasonOf(error: unknown): string {
  if (error instanceof Refusal) return error.message
  // The platform's own class for everything that goes wrong on the way.
  if (error instanceof TypeError) return t('erro.modelos.conexao', { detalhe: reasonOfNetwork(error) })
  return t('erro.modelos.disco', { detalhe: diskReason(error) })
}

function worded({ reason, detail }: TransferFailure, { arquivo, bytes }: Piece): Refusal {
  const endereco = detail
  const esquema = () => new URL(detail).protocol.slice(0, -1)
  switch (reason) {
    case 'invalid-address':
      return new Refusal('endereco-invalido', t('erro.modelos.endereco_invalido', { endereco, arquivo }))
    case 'not-https':
      return new Refusal(
        'endereco-nao-https',
        t('erro.modelos.endereco_nao_https', { endereco, arquivo, esquema: esquema() }),
      )
    case 'redirect-not-https':
      return new Refusal(
        'redirecionamento-nao-https',
        t('erro.modelos.redirecionamento_nao_https', { endereco, arquivo, esquema: esquema() }),
      )
    case 'redirect-elsewhere':
    case 'redirect-without-target':
      return new Refusal(
        'redirecionamento-invalido',
        t('erro.modelos.redirecionamento_sem_destino', { status: detail }),
      )
    case 'too-many-redirects':
      return new Refusal(
        'redirecionamento-demais',
        t('erro.modelos.redirecionamento_demais', { limite: detail }),
      )
    case 'status':
      return failed(t('erro.modelos.http', { status: detail }))
    case 'no-body':
      return failed(t('erro.modelos.sem_conteudo'))
    case 'too-long':
      return wrongSize(arquivo, bytes, detail)
    case 'cut':
    case 'silent':
      return failed(t('erro.modelos.interrompido'))
  }
}

function failed(sentence: string): Refusal {
  return new Refusal('download-falhou', sentence)
}
