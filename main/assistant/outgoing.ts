import { basename } from 'node:path'
import type { AssistantContext, AssistantRequest } from '../../shared/assistant'
import { failure, type IpcFailure } from '../../shared/result'
import { log, numero, t, tn } from '../app'
import {
  consumirConfirmacao,
  descreverAchados,
  digestoDoEnvio,
  HELD_BACK,
  type PrivacyFinding,
  varrerEnvioDoAssistente,
} from '../privacy'
import { codeWithoutPeople, promptWithoutPeople, withPeople } from './file-names'

/** What a request carries out of this machine, under the names that the portal knows. */
export interface AssistantSendBody {
  prompt: string
  destino: AssistantRequest['destino']
  contexto: AssistantContext | null
  codigo_atual?: string
}

export const NOT_CONFIRMED = 'envio-nao-confirmado'

export function montarCorpo(
  { prompt, destino, contexto, codigoAtual }: AssistantRequest,
  ocultos: string[],
): AssistantSendBody {
  const told = contexto?.files.map(({ relPath }) => relPath) ?? []
  return {
    prompt: promptWithoutPeople(prompt, told, contexto?.ocultos ?? []),
    destino,
    contexto: contexto && contextoParaEnvio(contexto),
    ...(codigoAtual?.trim() && { codigo_atual: codeWithoutPeople(codigoAtual, told, ocultos) }),
  }
}

/** Of the folder only its name goes, and details of tables only at the whole level. What "‹1›" stands for stays here. */
function contextoParaEnvio(context: AssistantContext): AssistantContext {
  const { nivel, folderPath, fileCount, files, bids, amostrado, colunas, tabelas } = context
  return {
    nivel,
    folderPath: basename(folderPath) || folderPath,
    fileCount,
    files,
    bids,
    amostrado,
    ...(colunas && { colunas }),
    ...(nivel === 'completo' && tabelas?.length && { tabelas }),
  }
}

/** Null when the body may leave. One consent to exactly this body lets it through once. */
export async function conferirSaida(body: AssistantSendBody, ocultos: string[]): Promise<IpcFailure | null> {
  const findings = await varrerEnvioDoAssistente(body)
  if (findings.length > 0) {
    const found = findings.map(({ campo, padrao }) => `${campo}:${padrao}`).join(', ')
    log.warn(`[assistente] Envio bloqueado pela política de saída: ${findings.length} achado(s) — ${found}`)
    const placed = findings.map((finding) => ({ ...finding, campo: placeOf(finding, body, ocultos) }))
    const values = { achados: descreverAchados(placed) }
    return failure('identificador-encontrado', t('privacidade.egresso.bloqueado', values))
  }
  if (body.contexto?.nivel !== 'completo') return null
  const digesto = digestoDoEnvio(body)
  if (consumirConfirmacao(digesto)) return null
  log.info(`[assistente] Envio no nível completo à espera de confirmação (digesto ${digesto}).`)
  const values = { itens: itensDoEnvio(body).join('; '), digesto }
  return failure(NOT_CONFIRMED, t('privacidade.envio.confirmacao_necessaria', values))
}

/** Where people find it: in which file, and in which of its columns. */
function placeOf(
  { campo, colunas = [] }: PrivacyFinding,
  { contexto }: AssistantSendBody,
  ocultos: string[],
): string {
  const [, list, i, column] = /^contexto\.(files|tabelas)\[(\d+)\](?:\.colunas\[(\d+)\])?/.exec(campo) ?? []
  const table = list === 'tabelas' ? contexto?.tabelas?.[Number(i)] : undefined
  const arquivo = withPeople((list === 'files' ? contexto?.files[Number(i)] : table)?.relPath ?? '', ocultos)
  const names = column ? [table?.colunas[Number(column)]?.nome ?? ''] : colunas
  if (!arquivo) return campo
  return names.length
    ? tn('privacidade.egresso.coluna', names.length, { arquivo, colunas: names.join('”, “') })
    : arquivo
}

/** What the body carries, item by item. */
export function itensDoEnvio({ prompt, codigo_atual, contexto }: AssistantSendBody): string[] {
  const items: (string | false | null | undefined)[] = [
    prompt !== '' && t('privacidade.envio.item.prompt', { caracteres: numero(prompt.length) }),
    codigo_atual && t('privacidade.envio.item.codigo', { caracteres: numero(codigo_atual.length) }),
  ]
  if (contexto) {
    const { folderPath, files, colunas, bids, tabelas = [] } = contexto
    const summaries = files.filter(({ resumo }) => resumo).length
    const names = Object.values(colunas ?? {})
    const samples = tabelas.flatMap(({ amostra }) => (amostra?.length ? [amostra.length] : []))
    const columns = tabelas.flatMap((table) => table.colunas)
    const levels = columns.flatMap(({ niveis }) =>
      niveis?.length ? [niveis.filter((level) => level !== HELD_BACK).length] : [],
    )
    const ranges = columns.filter(({ faixa }) => faixa).length
    items.push(
      t('privacidade.envio.item.pasta', { nome: folderPath }),
      t('privacidade.envio.item.arquivos', { n: numero(files.length) }),
      summaries > 0 && t('privacidade.envio.item.resumos', { n: numero(summaries) }),
      colunas &&
        t('privacidade.envio.item.colunas', {
          colunas: numero(names.flat().length),
          tabelas: numero(names.length),
        }),
      bids &&
        t('privacidade.envio.item.bids', {
          sujeitos: numero(bids.subjects),
          sessoes: numero(bids.sessions),
        }),
      samples.length > 0 &&
        t('privacidade.envio.item.amostra', {
          linhas: numero(sum(samples)),
          tabelas: numero(samples.length),
        }),
      levels.length > 0 &&
        t('privacidade.envio.item.niveis', { valores: numero(sum(levels)), colunas: numero(levels.length) }),
      ranges > 0 && t('privacidade.envio.item.faixas', { colunas: numero(ranges) }),
    )
  }
  return items.filter((item) => typeof item === 'string')
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, n) => total + n, 0)
}
