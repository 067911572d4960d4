/** Records that let an analysis be audited and run again. */
export { resumoDe } from './digests'
export { apresentarProjetos, limparCongelamento } from './frozen'
export { marcasDasEntradas } from './inputs'
export { conferirDestinoDeGravacao, desmarcarOriginais, listarOriginais, marcarOriginais } from './originals'
