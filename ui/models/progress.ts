import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { Translate } from '../shell'

/** Stands in for a model of which the back end has said nothing yet. */
export function estadoAusente({ id, bytes, usoComercial }: ModelCatalogEntry): ModelStatus {
  return {
    id,
    state: 'ausente',
    bytesTotal: bytes,
    bytesProntos: 0,
    ...(!usoComercial && { licencaRestrita: true }),
  }
}

/** How much of a model's weights is here, in whole percent. */
export function porcentagem({ bytesProntos, bytesTotal }: ModelStatus): number {
  if (!(bytesTotal > 0 && bytesTotal < Infinity)) return 0
  return Math.min(100, Math.max(0, Math.round((100 * bytesProntos) / bytesTotal)))
}

/** Which piece is coming, for weights that come in several. */
export function pecaEmCurso({ arquivoAtual }: ModelStatus, t: Translate): string | null {
  return arquivoAtual && arquivoAtual.total > 1 ? t('modelos.estado.peca', { ...arquivoAtual }) : null
}
