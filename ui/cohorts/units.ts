import { hasRole } from '../../shared/cohort-tables'
import type { Cohort, CohortExclusion, CohortSession } from '../../shared/cohorts'
import { type Cell, normalizeText, type Translate } from '../shell'

/** Rows that a table of this screen shows; what goes into a file has them all. */
export const MAX_LINHAS_TELA = 400

/** A session of a participant, as the table shows it and as it is searched for. */
export interface Unit extends Pick<CohortSession, 'arquivos'> {
  row: Cell[]
  excluido: boolean
  /** All that a search looks at, normalised. */
  searched: string
}

export interface UnitFilter {
  busca: string
  /** A role that the session must have; empty for any. */
  papel: string
  soIncluidos: boolean
}

export function unitsOf({ participantes, pseudonimos, exclusoes }: Cohort, t: Translate): Unit[] {
  const isExcluded = exclusionTest(exclusoes)
  const [included, out] = [t('coorte.estado.incluido'), t('coorte.estado.excluido')]
  return participantes.flatMap(({ id, atributos, sessoes }) => {
    const pseudonimo = pseudonimos[id] ?? ''
    const textOf = (told: object) => normalizeText(Object.values(told).join(' '))
    const common = textOf(atributos)
    return sessoes.map((session) => {
      const values = session.atributos ? textOf({ ...atributos, ...session.atributos }) : common
      const papeis = Object.keys(session.arquivos).sort()
      const excluido = isExcluded(id, session.id)
      const names = normalizeText([id, pseudonimo, session.id ?? '', ...papeis].join(' '))
      return {
        row: [id, pseudonimo, session.id, session.data, papeis.join(', '), excluido ? out : included],
        arquivos: session.arquivos,
        excluido,
        searched: `${names} ${values}`,
      }
    })
  })
}

/** The units that the table shows: the first of those that pass. */
export function filterUnits(units: Unit[], { busca, papel, soIncluidos }: UnitFilter): Unit[] {
  const words = normalizeText(busca.trim())
  const found: Unit[] = []
  for (const unit of units) {
    if (found.length === MAX_LINHAS_TELA) break
    if (soIncluidos && unit.excluido) continue
    if (papel && !hasRole(unit.arquivos, papel)) continue
    if (unit.searched.includes(words)) found.push(unit)
  }
  return found
}

function exclusionTest(exclusoes: CohortExclusion[]) {
  const active = exclusoes.filter(({ ativa }) => ativa)
  const participants = new Set(
    active.filter(({ sessaoId }) => sessaoId === null).map(({ participanteId }) => participanteId),
  )
  const sessions = new Set(active.map(({ participanteId, sessaoId }) => `${participanteId}/${sessaoId}`))
  return (participanteId: string, sessaoId: string | null) =>
    participants.has(participanteId) || (sessaoId !== null && sessions.has(`${participanteId}/${sessaoId}`))
}
