import { canonizar } from '../../shared/compat'
import type {
  ModelCatalogEntry,
  ModelCompatibilityCheck,
  ModelCompatibilityInput,
  ModelCompatibilityReport,
} from '../../shared/models'
import type { RScriptMeta } from '../../shared/scripts'
import { openLab, useStore } from '../shell'

/** The sequence that a person named, by file. */
export type NamedSequences = Record<string, string>

/** A card to open in the Lab, and what with. */
export interface CardRequest {
  card: string
  files: string[]
  params?: Record<string, unknown>
}

/** Takes all sequences of an examination; most cards that prepare data take one. */
const SET_CARD = 'preparo-brats'

/** Those that fill a role, in the roles' order, and after them those that might. */
export function deliveryOrder(
  { mapeamento = {} }: ModelCompatibilityReport,
  chosen: ModelCompatibilityInput[],
): string[] {
  return [...new Set([...Object.values(mapeamento), ...chosen.map(({ path }) => path)])]
}

/** What prepares these files for a demand that they don't meet; null when no card does. */
export function preparationFor(
  { chave, preparaCom }: ModelCompatibilityCheck,
  { requisitos = {} }: ModelCatalogEntry,
  files: string[],
): CardRequest | null {
  if (!preparaCom) return null
  if (files.length > 1)
    return {
      card: SET_CARD,
      files,
      params: requisitos.espaco ? { espaco: requisitos.espaco } : {},
    }
  const demanded: Partial<Record<typeof chave, Record<string, string>>> = {
    resolucao_mm: { tamanho_voxel: String(requisitos.resolucaoMm) },
    matriz: { matriz: requisitos.matriz ?? '' },
  }
  return { card: preparaCom, files, params: demanded[chave] }
}

/** Opens a card with files, and tells it what the person said of them where their names don't. */
export function abrirCartao({ card, files, params = {} }: CardRequest, named: NamedSequences = {}) {
  const meta = useStore.getState().scripts.find(({ id }) => id === card)
  openLab({ card, files, params: parametersOf(meta, { ...sequenceNumbers(files, named), ...params }) })
}

/** "mapa_t2" is "3" when the third file was said to be T2. */
function sequenceNumbers(files: string[], named: NamedSequences): Record<string, string> {
  return Object.fromEntries(
    files.flatMap((path, index) => {
      const sequence = named[path]
      return sequence ? [[`mapa_${canonizar(sequence)}`, String(index + 1)]] : []
    }),
  )
}

/**
 * The card's own defaults beside what is given: what was said of other files must not pass over to these. A card that
 * takes none of it opens as it was left.
 */
function parametersOf(meta: RScriptMeta | undefined, given: Record<string, unknown>) {
  const params = meta?.params ?? []
  const takes = params.some(({ name }) => name in given || name.startsWith('mapa_'))
  if (!takes) return undefined
  return Object.fromEntries(params.map((param) => [param.name, given[param.name] ?? param.default]))
}
