/** Records that let an analysis be audited and run again. */
export { findProjectsWith, limparCongelamento } from './frozen'
export { inputMarks } from './inputs'
export { conferirDestinoDeGravacao, desmarcarOriginais, listarOriginais, marcarOriginais } from './originals'
export { wouldReadTheSame } from './reuse'
