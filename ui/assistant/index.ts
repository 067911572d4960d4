/** What the Lab and the Playground share of the assistant: what it knows, and what they tell of the data it learns about. */
export { contarPorTipo, contextTables, detalheDaColuna, nivelDoEnvio, rotuloDoTipo } from './context'
export { createAssistant } from './state'
