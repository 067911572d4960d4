/*
 * Shows a model's demands as a table with what was found, the state and, where there is one, a
 * button to a card that helps. The report comes ready from the parent; preparationFor only looks
 * for a card for each check. A press on a button goes up through onPrepare, and a report without
 * checks gives a notice in place of the table.
 */
import type { ModelCatalogEntry, ModelCompatibilityReport } from '../../shared/models'
import { Alert, Spinner, Tag, useI18n } from '../shell'
import { type CardRequest, preparationFor } from './handover'
import { PrepareButton } from './PrepareButton'

interface DemandsProps {
  modelo: ModelCatalogEntry
  relatorio: ModelCompatibilityReport
  files: string[]
  /**
   * True while details of the files are still on their way. It changes only the rows at
   * "indeterminado"; the others show their state at once.
   */
  reading: boolean
  onPrepare: (request: CardRequest) => void
}

/**
 * The tag's look by state. An undecided check is a warning and not an error, since a person can
 * still confirm it before the run.
 */
const COLOUR = { ok: 'ok', indeterminado: 'warn', falha: 'err' } as const

/** Each demand of the model, what was found, and the card that would help. */
export function Demands({ modelo, relatorio: { verificacoes }, files, reading, onPrepare }: DemandsProps) {
  const { t } = useI18n()
  return (
    <section>
      <div className="section-head">
        <h3>{t('aplicar_ia.pre.tabela_titulo')}</h3>
        {reading && <span className="dim small">{t('aplicar_ia.pre.lendo')}</span>}
      </div>
      {verificacoes.length === 0 ? (
        <Alert title={t('aplicar_ia.pre.sem_exigencia_titulo')}>{t('aplicar_ia.pre.sem_exigencia')}</Alert>
      ) : (
        <div className="table demands">
          <table>
            <thead>
              <tr>
                <th>{t('aplicar_ia.pre.col_exigencia')}</th>
                <th>{t('aplicar_ia.pre.col_detectado')}</th>
                <th>{t('aplicar_ia.pre.col_estado')}</th>
                <th>{t('aplicar_ia.pre.col_prepara')}</th>
              </tr>
            </thead>
            <tbody>
              {verificacoes.map((check) => {
                const { chave, exigido, detectado, estado, motivo } = check
                // Until the files are read, nobody knows whether it is met.
                const isPending = reading && estado === 'indeterminado'
                // A pending check gets no card, because the reading may yet settle it. One that
                // already stands at "falha" gets its offer even while the reading goes on. Without
                // a request the last column shows a dash.
                const request = isPending ? null : preparationFor(check, modelo, files)
                return (
                  <tr key={chave}>
                    <td>{exigido}</td>
                    <td>
                      {detectado ??
                        (!isPending && <span className="faint">{t('aplicar_ia.pre.nao_lido')}</span>)}
                      {motivo && !isPending && <div className="dim">{motivo}</div>}
                    </td>
                    <td>
                      {isPending ? (
                        <Spinner />
                      ) : (
                        <Tag variant={COLOUR[estado]}>{t(`aplicar_ia.estado.${estado}`)}</Tag>
                      )}
                    </td>
                    <td>{request ? <PrepareButton request={request} onPrepare={onPrepare} /> : '—'}</td>
                  </tr>
                )
              })}
            </tbody>
          </table>
        </div>
      )}
    </section>
  )
}
