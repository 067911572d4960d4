/*
 * Turns the rows of a component table and people's votes into one decision per row, and derives
 * from these what the review shows and hands on. aplicarDecisoes comes first; the counts, the
 * removed variance, the parameter lists and the exported text take its result. The functions hold
 * no state and leave their input unchanged.
 */
import { conferirLinha, type IcaComponentRow } from './table'

export type Vote = 'remover' | 'manter'
/** What people decided, by the component's number. */
export type Votes = ReadonlyMap<number, Vote>

export interface IcaDecision {
  componente: number
  rotuloSugerido: string
  escoreDoRotulo: number
  margem: number
  /**
   * Kept apart from final, so that a component kept by default can be told from one that somebody
   * chose to keep.
   */
  voto: Vote | 'sem-decisao'
  final: 'removido' | 'mantido'
  origem: 'pesquisador-recusou' | 'pesquisador-manteve' | 'cartao-sugestao' | 'cartao-padrao'
  /**
   * Null where the table gives no number, such as n/a.
   */
  varianciaPct: number | null
}

export interface IcaReviewSummary {
  removidos: number
  mantidos: number
  decididosPorPessoa: number
  /** Taken out by the analysis's suggestion, without a vote. */
  removidosHerdados: number
}

/** The votes over the analysis's own decisions. */
export function aplicarDecisoes(rows: IcaComponentRow[], votes: Votes): IcaDecision[] {
  return rows.map((row) => {
    const { componente, rotuloSugerido, escoreDoRotulo, varianciaPct } = row
    const voto = votes.get(componente) ?? 'sem-decisao'
    const { margem } = conferirLinha(row)
    return { componente, rotuloSugerido, escoreDoRotulo, margem, voto, ...outcomeOf(voto, row), varianciaPct }
  })
}

/**
 * A vote wins over the analysis. Without one, exactly 'removido' takes the component out and
 * another value keeps it, so an unclear entry does not remove anything.
 */
function outcomeOf(
  voto: IcaDecision['voto'],
  { decisaoDoCartao }: IcaComponentRow,
): Pick<IcaDecision, 'final' | 'origem'> {
  if (voto === 'remover') return { final: 'removido', origem: 'pesquisador-recusou' }
  if (voto === 'manter') return { final: 'mantido', origem: 'pesquisador-manteve' }
  if (decisaoDoCartao === 'removido') return { final: 'removido', origem: 'cartao-sugestao' }
  return { final: 'mantido', origem: 'cartao-padrao' }
}

export function resumoDaRevisao(decisions: IcaDecision[]): IcaReviewSummary {
  const count = (is: (decision: IcaDecision) => boolean) => decisions.filter(is).length
  const removidos = count(({ final }) => final === 'removido')
  return {
    removidos,
    mantidos: decisions.length - removidos,
    decididosPorPessoa: count(({ voto }) => voto !== 'sem-decisao'),
    removidosHerdados: count(({ origem }) => origem === 'cartao-sugestao'),
  }
}

/** In per cent; null when it was not measured for every component that is taken out. */
export function varianciaDosRemovidos(decisions: IcaDecision[]): number | null {
  let sum = 0
  for (const { final, varianciaPct } of decisions) {
    if (final !== 'removido') continue
    // One gap makes the sum unknown: 40.5 and an unmeasured component give null, not 40.5. With
    // nothing removed the sum is 0.
    if (varianciaPct === null) return null
    sum += varianciaPct
  }
  return sum
}

/** What a second pass gets: all that is taken out, and what somebody expressly keeps. */
export function listasDeParametros(decisions: IcaDecision[]): { recusados: string; mantidos: string } {
  // The set drops repeated numbers. The comparison is numeric because a plain sort goes by text
  // and would put 10 before 2.
  const list = (is: (decision: IcaDecision) => boolean) =>
    [...new Set(decisions.filter(is).map(({ componente }) => componente))].sort((a, b) => a - b).join(', ')
  // A component kept without a vote is in neither list.
  return {
    recusados: list(({ final }) => final === 'removido'),
    mantidos: list(({ voto }) => voto === 'manter'),
  }
}

export function revisaoParaTsv(decisions: IcaDecision[]): string {
  // Six decimals, so 0.55 is written as 0.550000, and NaN as n/a.
  const number = (value: number) => (Number.isFinite(value) ? value.toFixed(6) : 'n/a')
  const rows = decisions.map(({ componente, rotuloSugerido, escoreDoRotulo, margem, final, origem }) => [
    componente,
    rotuloSugerido,
    number(escoreDoRotulo),
    number(margem),
    final,
    origem,
  ])
  const head = ['componente', 'rotulo_sugerido', 'escore_do_rotulo', 'margem', 'decisao', 'origem_da_decisao']
  // The line break belongs to each line, so the text ends with one too.
  return [head, ...rows].map((cells) => `${cells.join('\t')}\n`).join('')
}
