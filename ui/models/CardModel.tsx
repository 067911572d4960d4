import type { ModelCatalogEntry } from '../../shared/models'
import { AcoesDoPeso } from './AcoesDoPeso'
import { FichaModelo } from './FichaModelo'
import { useModelStatus } from './useModelos'
import { useValidations } from './useValidations'
import type { Weights } from './useWeights'

/** A model that an analysis card uses: all that is known of it, and the way to its weights. */
export function CardModel({ entry, pesos }: { entry: ModelCatalogEntry; pesos: Weights }) {
  const status = useModelStatus(entry)
  const validacoes = useValidations(entry)
  return (
    <FichaModelo
      entry={entry}
      status={status}
      validacoes={validacoes}
      nivel="completa"
      cabecalho
      acoes={
        <AcoesDoPeso
          entry={entry}
          status={status}
          ocupado={pesos.ocupado === entry.id}
          cancelando={pesos.cancelando === entry.id}
          onBaixar={() => pesos.baixar(entry.id)}
          onCancelar={() => pesos.cancelar(entry.id)}
          onLerLicenca={() => pesos.readTerms(entry.id)}
        />
      }
    />
  )
}
