import type { ItemDaPaleta, PaletteKind } from '../../shared/palette'

// Scores of one word against one text go from 0 to 1000; see `pontuarTexto`.
const PESO_TITULO = 1
const PESO_DETALHE = 0.45
const PESO_TERMO = 0.7
const BONUS_DO_TIPO: Record<PaletteKind, number> = {
  tela: 60,
  acao: 40,
  card: 30,
  modelo: 20,
  ferramenta: 10,
}
const DESCONTO_DE_ABA = 40
const BONUS_RECENTE = 80
const PISO_RELATIVO = 0.4
const MAX_RESULTADOS = 50

/** An item with its texts ready for comparison: made once, not at every keystroke. */
export interface Target {
  item: ItemDaPaleta
  titulo: string
  detalhe: string
  termos: string[]
  ordem: number
}

export interface Resultado {
  item: ItemDaPaleta
  pontos: number
}

export interface Group {
  kind: PaletteKind
  resultados: Resultado[]
}

/** Lower case, without accents. */
export function normalizar(text: string): string {
  return text.normalize('NFD').replaceAll(/\p{M}/gu, '').toLowerCase()
}

export function palavras(query: string): string[] {
  return normalizar(query).split(/\s+/).filter(Boolean)
}

export function preparar(index: ItemDaPaleta[]): Target[] {
  return index.map((item, ordem) => ({
    item,
    titulo: normalizar(item.titulo),
    detalhe: normalizar(item.detalhe ?? ''),
    termos: item.termos.map(normalizar),
    ordem,
  }))
}

export interface SearchOptions {
  /** Ids of items chosen lately. */
  recentes?: string[]
  limite?: number
}

/** The items that match every word of the query, the best first. */
export function buscar(targets: Target[], query: string, options: SearchOptions = {}): Resultado[] {
  const words = palavras(query)
  if (words.length === 0) return []
  const recentes = new Set(options.recentes)
  const results: (Resultado & { ordem: number })[] = []
  for (const alvo of targets) {
    const pontos = scoreAll(words, alvo)
    if (pontos === null) continue
    const { item, ordem } = alvo
    const isTab = item.kind === 'tela' && item.params !== undefined
    results.push({
      item,
      ordem,
      pontos:
        pontos +
        BONUS_DO_TIPO[item.kind] -
        (isTab ? DESCONTO_DE_ABA : 0) +
        (recentes.has(item.id) ? BONUS_RECENTE : 0),
    })
  }
  const best = results.reduce((most, { pontos }) => Math.max(most, pontos), 0)
  return results
    .filter(({ pontos }) => pontos >= best * PISO_RELATIVO)
    .sort((a, b) => b.pontos - a.pontos || a.ordem - b.ordem)
    .slice(0, options.limite ?? MAX_RESULTADOS)
}

/** Neighbours of one kind stand under one heading; the ranking isn't disturbed for it. */
export function agrupar(resultados: Resultado[]): Group[] {
  const groups: Group[] = []
  for (const resultado of resultados) {
    const last = groups.at(-1)
    if (last?.kind === resultado.item.kind) last.resultados.push(resultado)
    else groups.push({ kind: resultado.item.kind, resultados: [resultado] })
  }
  return groups
}

/** The rows on the screen. */
export function achatar(groups: { resultados: Resultado[] }[]): ItemDaPaleta[] {
  return groups.flatMap((group) => group.resultados.map(({ item }) => item))
}

/** null when a word matches nothing: every word has to. */
function scoreAll(words: string[], alvo: Target): number | null {
  let total = 0
  for (const word of words) {
    const pontos = pontuarPalavra(word, alvo)
    if (pontos <= 0) return null
    total += pontos
  }
  return total
}

function pontuarPalavra(word: string, { titulo, detalhe, termos }: Target): number {
  const title = pontuarTexto(word, titulo)
  let best = title > 0 ? PESO_TITULO * (title + brevidade(titulo)) : 0
  best = Math.max(best, PESO_DETALHE * pontuarTexto(word, detalhe))
  for (const termo of termos) {
    const pontos = pontuarTexto(word, termo)
    if (pontos > 0) best = Math.max(best, PESO_TERMO * (pontos + brevidade(termo)))
    if (pontos >= 1000) break
  }
  return best
}

/** Short texts are a little better. */
function brevidade(text: string): number {
  return Math.max(0, 48 - text.length) / 4
}

export function pontuarTexto(word: string, text: string): number {
  if (!word || !text) return 0
  if (text === word) return 1000
  const at = text.indexOf(word)
  if (at === 0) return 800
  if (at > 0) return alfanumerico(text, at - 1) ? 420 : 620
  return subsequencia(word, text)
}

/** The word's characters in their order, with others between them: "lbca" in "lesões de substância branca". */
function subsequencia(word: string, text: string): number {
  let score = 0
  let run = 0
  let matched = 0
  let first = -1
  let last = -1
  for (let i = 0; i < text.length && matched < word.length; i++) {
    if (text[i] !== word[matched]) {
      run = 0
      continue
    }
    score += (i === 0 || !alfanumerico(text, i - 1) ? 20 : 6) + 4 * run
    run++
    matched++
    if (first < 0) first = i
    last = i
  }
  if (matched < word.length || last - first + 1 > 8 * word.length + 8) return 0
  return Math.min(300, score)
}

function alfanumerico(text: string, at: number): boolean {
  const code = text.charCodeAt(at)
  return (code >= 97 && code <= 122) || (code >= 48 && code <= 57)
}
