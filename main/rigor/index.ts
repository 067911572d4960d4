/** Records that let an analysis be audited and run again. */
export {
  bloqueioDeRemocao,
  conferirCongelamento,
  limparCongelamento,
  pesoEstaCongelado,
  resumosCongelados,
} from './frozen'
export { conferirDestinoDeGravacao, desmarcarOriginais, listarOriginais, marcarOriginais } from './originals'
