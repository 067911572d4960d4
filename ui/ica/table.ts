/*
 * Turns the tab-separated text of a component table into typed rows, and measures how clearly the
 * scores of each row point to one class. Parsing throws ErroDeTabela when nothing can be reviewed
 * and collects warnings about what it can read past. The checks work on a finished row:
 * conferirLinha compares its scores, and the margin it finds gives ordemDeRevisao its order.
 * Nothing is kept between calls.
 */
import type { TextKey } from '../../shared/i18n'
import { numberIn } from '../../shared/values'

/** How far a component's scores may be from a sum of 1. */
export const TOLERANCIA_SOMA = 5e-6

/**
 * className builds its text key from an entry here, so each needs a text under ica.classe. A table
 * may still bring other classes.
 */
export const CLASSES_CONHECIDAS = [
  'cerebro',
  'musculo',
  'olho',
  'coracao',
  'linha',
  'canal',
  'outro',
] as const

/** One component as the analysis labelled it. */
export interface IcaComponentRow {
  componente: number
  rotuloSugerido: string
  /** NaN when missing, as each class's score. */
  escoreDoRotulo: number
  escores: ReadonlyMap<string, number>
  /**
   * Anything but the exact word "removido" counts as "mantido", even an empty cell or a table
   * without that column.
   */
  decisaoDoCartao: 'removido' | 'mantido'
  varianciaPct: number | null
}

export type IcaWarning = Extract<TextKey, `ica.aviso.${string}`>

export interface IcaTable {
  linhas: IcaComponentRow[]
  classes: string[]
  avisos: IcaWarning[]
}

export interface IcaRowCheck {
  soma: number
  somaFecha: boolean
  classeDeMaiorEscore: string | null
  rotuloBate: boolean
  /** From the best class to the second: the smaller, the more doubtful. */
  margem: number
}

/** A table that cannot be reviewed, with the text that says why. */
export class ErroDeTabela extends Error {
  constructor(
    readonly chave: Extract<TextKey, `ica.erro.${string}`>,
    readonly valores: Record<string, string> = {},
  ) {
    // The message is the text key itself; valores holds what the text has to name, such as the
    // missing columns.
    super(chave)
  }
}

const REQUIRED = ['componente', 'rotulo_sugerido', 'escore_do_rotulo']
const PREFIXO = 'escore_'

export function lerTabelaDeComponentes(text: string): IcaTable {
  const [head, ...rows] = text.split(/\r?\n/).filter((line) => line.trim())
  if (!head || rows.length === 0) throw new ErroDeTabela('ica.erro.tabela_vazia')
  const names = head.split('\t').map((name) => name.trim())
  const missing = REQUIRED.filter((name) => !names.includes(name))
  if (missing.length > 0) throw new ErroDeTabela('ica.erro.colunas_faltando', { colunas: missing.join(', ') })

  // The label's own score shares the prefix but is no class. From "escore_olho" comes the class
  // "olho".
  const classes = names
    .filter((name) => name.startsWith(PREFIXO) && name !== PREFIXO && name !== 'escore_do_rotulo')
    .map((name) => name.slice(PREFIXO.length))
  const avisos = new Set<IcaWarning>()
  if (classes.length === 0) avisos.add('ica.aviso.sem_classes')

  const linhas: IcaComponentRow[] = []
  const seen = new Set<number>()
  for (const row of rows) {
    const cells = row.split('\t')
    // A missing column gives index -1 and a short row has no such cell; both read as empty text.
    const text = (name: string) => cells[names.indexOf(name)]?.trim() ?? ''
    const number = (name: string) => numberIn(text(name)) ?? Number.NaN
    const componente = number('componente')
    if (!Number.isInteger(componente) || componente < 1) {
      avisos.add('ica.aviso.linha_sem_componente')
      continue
    }
    // A repeated number only warns: both rows stay, so numbers in linhas need not be unique.
    if (seen.has(componente)) avisos.add('ica.aviso.componente_repetido')
    seen.add(componente)
    linhas.push({
      componente,
      rotuloSugerido: text('rotulo_sugerido'),
      escoreDoRotulo: number('escore_do_rotulo'),
      escores: new Map(classes.map((name) => [name, number(PREFIXO + name)])),
      decisaoDoCartao: text('decisao') === 'removido' ? 'removido' : 'mantido',
      varianciaPct: numberIn(text('variancia_pct')),
    })
  }
  // There were rows, but none had a whole component number from 1 up.
  if (linhas.length === 0) throw new ErroDeTabela('ica.erro.tabela_vazia')
  return { linhas, classes, avisos: [...avisos] }
}

export function conferirLinha({ escores, rotuloSugerido }: IcaComponentRow): IcaRowCheck {
  // Missing scores are left out, since one NaN would spoil both the sum and the sorting.
  const known = [...escores].filter(([, score]) => Number.isFinite(score))
  const soma = known.reduce((sum, [, score]) => sum + score, 0)
  // Scores of 0.7, 0.2 and 0.1 give a soma of 1 and a margem of 0.5. A lone score is measured
  // against 0, and with equal scores the earlier column wins.
  const [best, second] = known.sort(([, a], [, b]) => b - a)
  return {
    soma,
    somaFecha: known.length > 0 && Math.abs(soma - 1) <= TOLERANCIA_SOMA,
    classeDeMaiorEscore: best?.[0] ?? null,
    rotuloBate: best?.[0] === rotuloSugerido,
    margem: best ? best[1] - (second?.[1] ?? 0) : Number.NaN,
  }
}

export function margemDeDecisao(row: IcaComponentRow): number {
  return conferirLinha(row).margem
}

/** The numbers of the components, the most doubtful first. */
export function ordemDeRevisao(rows: IcaComponentRow[]): number[] {
  // NaN would make the comparison inconsistent, so a row without scores gets Infinity and goes
  // last. Equal margins, Infinity included, are ordered by number: margins of 0.5, 0.1 and NaN for
  // components 1, 2 and 3 give 2, 1, 3.
  return rows
    .map((row) => ({ componente: row.componente, margem: margemDeDecisao(row) }))
    .map(({ componente, margem }) => ({ componente, margem: Number.isFinite(margem) ? margem : Infinity }))
    .sort((a, b) => (a.margem === b.margem ? a.componente - b.componente : a.margem - b.margem))
    .map(({ componente }) => componente)
}
