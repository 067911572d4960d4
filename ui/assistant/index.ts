/** What the Lab and the Playground share of the assistant: what it knows, and what they tell of the data it learns about. */
export { contarPorTipo, detalheDaColuna, nivelDoEnvio, rotuloDoTipo, tabelasDoContexto } from './context'
export { createAssistant } from './state'
