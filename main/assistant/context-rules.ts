import { isAbsolute } from 'node:path'
import type {
  AssistantBidsSummary,
  AssistantContext,
  AssistantContextColumn,
  AssistantContextFile,
  AssistantContextTable,
  ContextLevel,
} from '../../shared/assistant'
import { IMAGE_KINDS } from '../../shared/files'
import { isRecord } from '../../shared/values'
import { MAX_CAMINHO, recusar, withoutUndefined } from '../app'

const MAX_ARQUIVOS = 400
const MAX_TABELAS = 100
const MAX_COLUNAS = 60
const MAX_NOME_COLUNA = 200
const MAX_RESUMO: Record<ContextLevel, number> = { estrutura: 300, completo: 1200 }
const MAX_NIVEIS = 40
const MAX_LEVEL = 80
const MAX_SAMPLE = 12
const MAX_SAMPLE_ROW = 600
const MAX_MODALITIES = 40
const MAX_MODALITY = 40
const MAX_OCULTOS = 100_000

const COLUMN_TYPES = ['numero', 'texto', 'fator', 'logico', 'data'] as const
const FILE_KINDS = [...IMAGE_KINDS, 'other'] as const

/**
 * The description of a data folder, as it comes back from the page. It is rebuilt within the limits
 * of its level, because a generation request carries it out of this machine.
 */
export function validarContextoDoAssistente(valor: unknown): AssistantContext {
  const contexto = objeto(valor)
  const folderPath = textoDoContexto(contexto.folderPath, MAX_CAMINHO) ?? refuseMalformed()
  const nivel = contexto.nivel === 'completo' ? 'completo' : 'estrutura'
  const files = lista(contexto.files, MAX_ARQUIVOS).map((arquivo) => parseFile(arquivo, nivel))
  return withoutUndefined({
    nivel,
    folderPath,
    files,
    fileCount: contagem(contexto.fileCount) ?? files.length,
    bids: ausente(contexto.bids) ? null : parseBids(objeto(contexto.bids)),
    amostrado: contexto.amostrado === true,
    colunas: ausente(contexto.colunas) ? undefined : parseColumns(objeto(contexto.colunas)),
    tabelas: unlessEmpty(
      optionalList(contexto.tabelas, MAX_TABELAS).map((tabela) => parseTable(tabela, nivel)),
    ),
    ocultos: unlessEmpty(optionalList(contexto.ocultos, MAX_OCULTOS).map(String)),
  })
}

function parseFile(valor: unknown, nivel: ContextLevel): AssistantContextFile {
  const { relPath, kind, sizeBytes, resumo } = objeto(valor)
  return withoutUndefined({
    relPath: caminhoRelativo(relPath),
    kind: FILE_KINDS.find((tipo) => tipo === kind) ?? refuseMalformed(),
    sizeBytes: contagem(sizeBytes) ?? refuseMalformed(),
    resumo: textoDoContexto(resumo, MAX_RESUMO[nivel]),
  })
}

function parseBids({ subjects, sessions, modalities }: Record<string, unknown>): AssistantBidsSummary {
  return {
    subjects: contagem(subjects) ?? 0,
    sessions: contagem(sessions) ?? 0,
    modalities: Array.isArray(modalities) ? texts(modalities.slice(0, MAX_MODALITIES), MAX_MODALITY) : [],
  }
}

/** From a table's path to the names of its columns. */
function parseColumns(valor: Record<string, unknown>): Record<string, string[]> | undefined {
  const tabelas = Object.entries(valor)
  if (tabelas.length > MAX_TABELAS) refuseTooLarge()
  const colunas = tabelas
    .map(([tabela, nomes]) => [
      textoDoContexto(tabela, MAX_CAMINHO),
      texts(lista(nomes, MAX_COLUNAS), MAX_NOME_COLUNA),
    ])
    .filter(([tabela, nomes]) => tabela && nomes?.length)
  return colunas.length ? Object.fromEntries(colunas) : undefined
}

function parseTable(valor: unknown, nivel: ContextLevel): AssistantContextTable {
  const { relPath, linhas, colunas, amostra } = objeto(valor)
  return withoutUndefined({
    relPath: caminhoRelativo(relPath),
    linhas: contagem(linhas) ?? null,
    colunas: lista(colunas, MAX_COLUNAS).map((coluna) => parseColumn(coluna, nivel)),
    amostra: nivel === 'completo' ? parseSample(amostra) : undefined,
  })
}

function parseColumn(valor: unknown, nivel: ContextLevel): AssistantContextColumn {
  const { nome, tipo, ausentes, niveis, faixa } = objeto(valor)
  const coluna: AssistantContextColumn = {
    nome: textoDoContexto(nome, MAX_NOME_COLUNA) ?? refuseMalformed(),
    tipo: COLUMN_TYPES.find((conhecido) => conhecido === tipo) ?? '',
    ausentes: contagem(ausentes),
  }
  // Values of the data themselves, which the other level keeps on this machine.
  if (nivel === 'completo') {
    coluna.niveis = unlessEmpty(texts(optionalList(niveis, MAX_NIVEIS), MAX_LEVEL))
    coluna.faixa = ausente(faixa) ? undefined : parseRange(objeto(faixa))
  }
  return withoutUndefined(coluna)
}

function parseRange({ min, max }: Record<string, unknown>): AssistantContextColumn['faixa'] {
  return isFiniteNumber(min) && isFiniteNumber(max) ? { min, max } : undefined
}

function parseSample(valor: unknown): string[] | undefined {
  const linhas = optionalList(valor, MAX_SAMPLE).map((linha) => linhaDoContexto(linha, MAX_SAMPLE_ROW))
  return unlessEmpty(linhas.filter((linha) => linha !== undefined))
}

function caminhoRelativo(valor: unknown): string {
  const caminho = textoDoContexto(valor, MAX_CAMINHO) ?? refuseMalformed()
  return isAbsolute(caminho) || caminho.includes('..') ? refuseMalformed() : caminho
}

/** On one line, with single blanks; nothing when no text is left. */
function textoDoContexto(valor: unknown, maximo: number): string | undefined {
  if (typeof valor !== 'string') return undefined
  const texto = valor
    .replace(/[\0-\x1f\x7f]/g, ' ')
    .replace(/\s{2,}/g, ' ')
    .trim()
  return texto.slice(0, maximo) || undefined
}

/** A row of a table: on one line, but with its tabs and runs of blanks. It may begin with an empty cell. */
function linhaDoContexto(valor: unknown, maximo: number): string | undefined {
  if (typeof valor !== 'string') return undefined
  const linha = valor
    .replace(/[\r\n]/g, ' ')
    .replace(/[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/g, '')
    .trimEnd()
  return linha.slice(0, maximo) || undefined
}

function texts(valores: unknown[], maximo: number): string[] {
  return valores.map((valor) => textoDoContexto(valor, maximo)).filter((texto) => texto !== undefined)
}

function contagem(valor: unknown): number | undefined {
  return isFiniteNumber(valor) && valor >= 0 ? Math.trunc(valor) : undefined
}

function isFiniteNumber(valor: unknown): valor is number {
  return typeof valor === 'number' && Number.isFinite(valor)
}

function ausente(valor: unknown): valor is null | undefined {
  return valor === null || valor === undefined
}

function unlessEmpty<T>(itens: T[]): T[] | undefined {
  return itens.length ? itens : undefined
}

function objeto(valor: unknown): Record<string, unknown> {
  return isRecord(valor) ? valor : refuseMalformed()
}

function lista(valor: unknown, maximo: number): unknown[] {
  if (!Array.isArray(valor)) refuseMalformed()
  return valor.length > maximo ? refuseTooLarge() : valor
}

function optionalList(valor: unknown, maximo: number): unknown[] {
  return ausente(valor) ? [] : lista(valor, maximo)
}

function refuseMalformed(): never {
  recusar('erro.assistente.contexto_invalido', undefined, 'invalid-context')
}

function refuseTooLarge(): never {
  recusar('erro.assistente.contexto_grande', undefined, 'context-too-large')
}
