import { useMemo } from 'react'
import type { TableData } from '../../../shared/workspace'
import { Alert, Button, Modal, number, Scroll, sci, useI18n } from '../../shell'
import { summarize } from './table'

interface SummaryDialogProps {
  data: TableData
  numeric: boolean[]
  /** The rows that count, by their positions in the file. */
  shown: number[]
  filtered: boolean
  onClose(): void
}

/** Every column summed up. */
export function SummaryDialog({ data, numeric, shown, filtered, onClose }: SummaryDialogProps) {
  const { t } = useI18n()
  const summaries = useMemo(
    () => data.columns.map((name, column) => summarize(data.rows, shown, column, name, numeric[column]!)),
    [data, numeric, shown],
  )
  const numbers = summaries.filter((summary) => summary.numeric)
  const texts = summaries.filter((summary) => !summary.numeric)
  const filtro = filtered ? ` ${t('tabela.resumo.com_filtro')}` : ''
  return (
    <Modal
      open
      width="wide"
      title={t('tabela.resumo.titulo')}
      onClose={onClose}
      footer={<Button onClick={onClose}>{t('acao.fechar')}</Button>}
    >
      <div className="column-summaries">
        <p className="dim">{t('tabela.resumo.base', { n: number(shown.length), filtro })}</p>
        {numbers.length > 0 ? (
          <Summaries
            heads={['media', 'desvio', 'mediana', 'minimo', 'maximo', 'ausentes'].map((head) =>
              t(`tabela.resumo.col_${head as 'media'}`),
            )}
            first="n"
            rows={numbers.map(({ name, n, mean, sd, median, min, max, missing }) => [
              name,
              number(n),
              ...[mean, sd, median, min, max].map((value) => sci(value)),
              number(missing),
            ])}
          />
        ) : (
          <Alert title={t('tabela.resumo.sem_numericas_titulo')}>
            {t('tabela.resumo.sem_numericas_mensagem')}
          </Alert>
        )}
        {texts.length > 0 && (
          <>
            <h3>{t('tabela.resumo.texto_titulo')}</h3>
            <Summaries
              heads={[t('tabela.resumo.col_distintos'), t('tabela.resumo.col_ausentes')]}
              first={t('tabela.resumo.col_preenchidas')}
              rows={texts.map(({ name, n, distinct, missing }) => [
                name,
                number(n),
                number(distinct),
                number(missing),
              ])}
            />
          </>
        )}
      </div>
    </Modal>
  )
}

interface SummariesProps {
  first: string
  heads: string[]
  rows: string[][]
}

function Summaries({ first, heads, rows }: SummariesProps) {
  const { t } = useI18n()
  return (
    <Scroll className="table">
      <table>
        <thead>
          <tr>
            <th>{t('tabela.resumo.col_coluna')}</th>
            {[first, ...heads].map((head) => (
              <th key={head} className="number">
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([name, ...values], row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two columns may share a name
            <tr key={row}>
              <td title={name}>{name}</td>
              {values.map((value, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: as above
                <td key={column} className="number">
                  {value}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </Scroll>
  )
}
