import { envelope, recusar } from '../app'
import { type Combination, expandirGrade, MAX_COMBINATIONS } from '../batches'
import { conteudoVigente, requirePlan } from './plans'
import type { Multiverse, Scalar } from './records'

function tamanhoDoMultiverso(multiverso: Multiverse | null): number {
  const eixos = multiverso?.eixos ?? []
  return eixos.length > 0 ? eixos.reduce((size, { valores }) => size * valores.length, 1) : 0
}

/** Every universe's parameters. Throws when there are too many: a part of them would be another plan. */
function expandirMultiverso(multiverso: Multiverse | null): Combination[] {
  const size = tamanhoDoMultiverso(multiverso)
  if (!multiverso || size === 0) recusar('erro.prereg.sem_multiverso', undefined, 'SEM_MULTIVERSO')
  if (size > MAX_COMBINATIONS) {
    const values = { total: String(size), teto: String(MAX_COMBINATIONS) }
    recusar('erro.prereg.multiverso_grande', values, 'MULTIVERSO_GRANDE')
  }
  return expandirGrade(multiverso.base, gridOf(multiverso))
}

function gridOf({ eixos }: Multiverse): Record<string, Scalar[]> {
  return Object.fromEntries(eixos.map(({ nome, valores }) => [nome, [...valores]]))
}

/** Whether these analysis choices are those of the universe that counts as confirmatory. */
function isConfirmatory({ eixos, confirmatoria }: Multiverse, choices: Record<string, unknown>): boolean {
  return eixos.every(
    ({ nome }) => Object.hasOwn(confirmatoria, nome) && choices[nome] === confirmatoria[nome],
  )
}

/**
 * Whether what is known of an analysis agrees with the plan: its card, where one is named, and its choices, where any
 * are. What the plan doesn't name is free, but each choice that varies must be the confirmatory one.
 */
export function isPlanned(
  multiverso: Multiverse | null,
  scriptId: string,
  choices: Record<string, unknown> | null,
): boolean {
  if (!multiverso) return true
  if (scriptId && scriptId !== multiverso.scriptId) return false
  if (!choices) return true
  const varies = (nome: string) => multiverso.eixos.some((eixo) => eixo.nome === nome)
  const fixed = Object.entries(multiverso.base).filter(([nome]) => !varies(nome))
  return (
    fixed.every(([nome, value]) => !Object.hasOwn(choices, nome) || choices[nome] === value) &&
    isConfirmatory(multiverso, choices)
  )
}

/** The confirmatory universe's place among all, from 1; 0 when the plan names none. */
export function indiceDaConfirmatoria(multiverso: Multiverse | null): number {
  const size = tamanhoDoMultiverso(multiverso)
  if (!multiverso || size === 0 || size > MAX_COMBINATIONS) return 0
  return expandirMultiverso(multiverso).findIndex((universe) => isConfirmatory(multiverso, universe)) + 1
}

/** The multiverse in force as a step that a protocol can run. */
export function passoDeProtocolo(id: unknown) {
  return envelope(() => {
    const { multiverso, titulo } = conteudoVigente(requirePlan(id))
    expandirMultiverso(multiverso)
    const { scriptId, base, mapeamento } = multiverso!
    return {
      scriptId,
      params: { ...base },
      mapeamento: { ...mapeamento },
      rotulo: titulo,
      grade: gridOf(multiverso!),
    }
  })
}
