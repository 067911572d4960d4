/*
 * Lays out the dictionary of a cohort as a table, with the recoding form at its side. `rowOf`
 * makes an array of cells for each variable, and these are matched to the headings by position
 * alone, so a column has to be added or moved in both places. Both are memoized and made again
 * when `t` changes, as they hold translated text. One variable with a suspect code is enough for
 * the warning above the table.
 */
import { useMemo } from 'react'
import type { Cohort, DataDictionaryEntry } from '../../shared/cohorts'
import { Alert, DataTable, type Translate, useI18n } from '../shell'
import type { Save } from './cohorts'
import { PainelRecodificacao } from './PainelRecodificacao'

interface PainelDicionarioProps {
  coorte: Cohort
  onGravar: Save
}

/** What is known of each variable; beside it, new columns are made of them. */
export function PainelDicionario({ coorte, onGravar }: PainelDicionarioProps) {
  const { t } = useI18n()
  const { dicionario } = coorte
  const columns = useMemo(
    () => [
      t('coorte.col.variavel'),
      t('coorte.col.tipo'),
      t('coorte.col.unidade'),
      t('coorte.col.origem'),
      t('coorte.col.preenchidos'),
      t('coorte.col.ausentes'),
      t('coorte.col.suspeitos'),
    ],
    [t],
  )
  const rows = useMemo(() => dicionario.map((entry) => rowOf(entry, t)), [dicionario, t])
  return (
    <div className="work form-last">
      <div className="dictionary">
        <h3 className="unseen">{t('coorte.dicionario.titulo')}</h3>
        <p className="lead">{t('coorte.dicionario.explicacao')}</p>
        {dicionario.some(({ codigosSuspeitos }) => codigosSuspeitos.length > 0) && (
          <Alert kind="warning" title={t('coorte.dicionario.suspeito_titulo')}>
            {t('coorte.dicionario.suspeito_aviso')}
          </Alert>
        )}
        {dicionario.length === 0 ? (
          <p className="nothing dim">{t('coorte.dicionario.vazio')}</p>
        ) : (
          <DataTable flush columns={columns} rows={rows} />
        )}
      </div>
      <PainelRecodificacao coorte={coorte} onGravar={onGravar} />
    </div>
  )
}

/**
 * Leads from an origin as it is stored to the last part of its text key: 'tabela-clinica' ends up
 * as `coorte.origem.clinica`. A new origin needs an entry here.
 */
const ORIGINS = { 'participants.tsv': 'participants', 'tabela-clinica': 'clinica' } as const

/**
 * Empty absence codes are dropped, so '', 'NA' and '-9' show as "NA, -9". Suspect codes carry
 * their count: '-99' with an `n` of 3 reads "-99 (3)".
 */
function rowOf(entry: DataDictionaryEntry, t: Translate) {
  return [
    entry.nome,
    t(`coorte.tipo.${entry.tipo}`),
    entry.unidade ?? t('coorte.dicionario.sem_unidade'),
    t(`coorte.origem.${ORIGINS[entry.origem]}`),
    entry.nPreenchidos,
    entry.codigosAusencia.filter(Boolean).join(', '),
    entry.codigosSuspeitos.map(({ codigo, n }) => `${codigo} (${n})`).join(', '),
  ]
}
