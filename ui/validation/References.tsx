import { REFERENCIAS } from '../../shared/rigor'
import { Alert, number, type Reading, useI18n } from '../shell'
import {
  LIMITE_DE_REVISOES,
  nomes,
  type ProvenanceReading,
  type ReferenceOrigin,
  type ReferenceVerdict,
} from './provenance'

interface ReferencesProps {
  declared: ReferenceOrigin
  onDeclare: (origin: ReferenceOrigin) => void
  disabled: boolean
  /** How many references there are. */
  count: number
  reading: Reading<ProvenanceReading>
  verdict: ReferenceVerdict
}

/** Where the references come from: what the person says, and what the files tell. */
export function References({ declared, onDeclare, disabled, count, reading, verdict }: ReferencesProps) {
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('validar.secao.referencia')}</h3>
      <div className="origins" role="radiogroup" aria-label={t('validar.secao.referencia')}>
        {REFERENCIAS.map((origin) => (
          <label key={origin} className="choice">
            <input
              type="radio"
              name="origin"
              checked={origin === declared}
              disabled={disabled}
              onChange={() => onDeclare(origin)}
            />
            {t(`validar.origem.${origin}`)}
            <span>{t(`validar.origem.${origin}.ajuda`)}</span>
          </label>
        ))}
      </div>
      {count > 0 && reading.state === 'reading' ? (
        <p className="dim small" role="status">
          {t('validar.referencia.conferindo')}
        </p>
      ) : (
        <Verdict verdict={verdict} count={count} />
      )}
      {count > LIMITE_DE_REVISOES && (
        <Alert kind="warning">
          {t('validar.referencia.teto', {
            n: number(count - LIMITE_DE_REVISOES),
            limite: LIMITE_DE_REVISOES,
          })}
        </Alert>
      )}
      {(reading.state === 'failed' || (reading.state === 'read' && reading.data.lacksHistory)) && (
        <Alert kind="warning">{t('validar.referencia.sem_historico')}</Alert>
      )}
    </section>
  )
}

function Verdict({ verdict, count }: Pick<ReferencesProps, 'verdict' | 'count'>) {
  const { t } = useI18n()
  const { circular, inflada, chave, arquivos, outroModelo = '' } = verdict
  const sentence = t(chave, { arquivos: nomes(arquivos), modelo: outroModelo })
  if (circular)
    return (
      <Alert kind="error" title={t('validar.referencia.circular.titulo')}>
        {sentence} {t('validar.referencia.circular.saida_texto')}
      </Alert>
    )
  if (inflada)
    return (
      <Alert kind="warning" title={t('validar.referencia.inflada.titulo')}>
        {sentence}
      </Alert>
    )
  return count > 0 && <p className="dim small">✓ {sentence}</p>
}
