/** What both places that ask the assistant tell of the data it learns about. */
export { contarPorTipo, detalheDaColuna, nivelDoEnvio, rotuloDoTipo, tabelasDoContexto } from './context'
