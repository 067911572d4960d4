/** Records that let an analysis be audited and run again. */
export { conferirCongelamento, limparCongelamento, nomearProjetos } from './frozen'
export { conferirDestinoDeGravacao, desmarcarOriginais, listarOriginais, marcarOriginais } from './originals'
