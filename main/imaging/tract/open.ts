/*
 * Turns a path into a TractSource with its size, format and parsed header, or throws a Refusal.
 * Path, kind and size are checked before the file is opened, and the first bytes, not the file's
 * extension, then decide between TRK and TCK.
 */
import { open, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { numero, Refusal, readAt, safeResolve, t } from '../../app'
import { montarTck, TCK_ASSINATURA, TCK_MAX_CABECALHO } from './tck'
import { montarTrk } from './trk'
import type { TractSource } from './types'

const MAX_ARQUIVO_BYTES = 8 * 1024 ** 3

export async function abrirArquivo(path: unknown): Promise<TractSource> {
  const caminho = safeResolve(path)
  if (!caminho) throw new Refusal('caminho-invalido', t('erro.tract.caminho_invalido'))
  const arquivo = basename(caminho)
  const encontrado = await stat(caminho).catch(() => null)
  if (!encontrado?.isFile()) {
    throw new Refusal('arquivo-ausente', t('erro.tract.arquivo_ausente', { arquivo }))
  }
  const tamanho = encontrado.size
  if (tamanho === 0) throw new Refusal('arquivo-vazio', t('erro.tract.arquivo_vazio', { arquivo }))
  if (tamanho > MAX_ARQUIVO_BYTES) {
    const medidas = { arquivo, bytes: numero(tamanho), limite: numero(MAX_ARQUIVO_BYTES) }
    throw new Refusal('arquivo-grande', t('erro.tract.arquivo_grande', medidas))
  }
  // One reading serves both formats, so it takes as much as the longest TCK header allowed, or the
  // whole file if that is shorter.
  const head = await readHead(caminho, Math.min(tamanho, TCK_MAX_CABECALHO))
  const texto = head.toString('latin1', 0, TCK_ASSINATURA.length)
  if (texto.startsWith('TRACK') && head.length >= 6) {
    return { caminho, tamanho, formato: 'trk', cabecalho: montarTrk(head, arquivo) }
  }
  if (texto.toLowerCase() === TCK_ASSINATURA) {
    return { caminho, tamanho, formato: 'tck', cabecalho: montarTck(head, arquivo, tamanho) }
  }
  throw new Refusal('formato-desconhecido', t('erro.tract.formato_desconhecido', { arquivo }))
}

async function readHead(caminho: string, bytes: number): Promise<Buffer> {
  const handle = await open(caminho)
  try {
    // The await matters: without it, `finally` would close the handle while the reading is still
    // under way.
    return await readAt(handle, 0, Buffer.alloc(bytes))
  } finally {
    await handle.close()
  }
}
