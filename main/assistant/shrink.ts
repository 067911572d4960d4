import type { AssistantContext } from '../../shared/assistant'
import { log } from '../app'

const MAX_CONTEXTO_JSON = 480_000

/** What a context can do without, the least important first. */
const STEPS: [what: string, without: (context: AssistantContext) => AssistantContext][] = [
  [
    'níveis',
    (context) => ({
      ...context,
      tabelas: context.tabelas?.map((table) => ({
        ...table,
        colunas: table.colunas.map(({ niveis, ...column }) => column),
      })),
    }),
  ],
  [
    'amostras',
    (context) => ({ ...context, tabelas: context.tabelas?.map(({ amostra, ...table }) => table) }),
  ],
  ['descrição rica das tabelas', ({ tabelas, ...context }) => context],
  ['nomes de coluna', ({ colunas, ...context }) => context],
]

/** Leaves out as much as it takes for the context to pass through a request. */
export function encolherAteCaber(context: AssistantContext): AssistantContext {
  let smaller = context
  for (const [what, without] of STEPS) {
    if (JSON.stringify(smaller).length <= MAX_CONTEXTO_JSON) break
    log.warn(`[assistente] Resumo grande demais para a rota: ${what} descartado(s).`)
    smaller = { ...without(smaller), amostrado: true }
  }
  return smaller
}
