import { useMemo } from 'react'
import type { TableData } from '../../../shared/workspace'
import { Alert, Button, DataTable, Modal, number, sci, useI18n } from '../../shell'
import { summarize, writeNumber } from './table'

const NUMBERS = ['media', 'desvio', 'mediana', 'minimo', 'maximo'] as const
const count = (value: number) => number(value)
const computed = (value: number) => sci(value)
const WRITERS = [count, count, computed, computed, writeNumber, writeNumber, writeNumber, count]
/** Thousands of columns are drawn as they come into view. */
const MAX_HEIGHT_PX = 440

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
          <DataTable
            columns={[
              t('tabela.resumo.col_coluna'),
              'n',
              ...NUMBERS.map((head) => t(`tabela.resumo.col_${head}`)),
              t('tabela.resumo.col_ausentes'),
            ]}
            rows={numbers.map(({ name, n, mean, sd, median, min, max, missing }) => [
              name,
              n,
              ...[mean, sd, median, min, max],
              missing,
            ])}
            writers={WRITERS}
            maxHeight={MAX_HEIGHT_PX}
          />
        ) : (
          <Alert title={t('tabela.resumo.sem_numericas_titulo')}>
            {t('tabela.resumo.sem_numericas_mensagem')}
          </Alert>
        )}
        {texts.length > 0 && (
          <>
            <h3>{t('tabela.resumo.texto_titulo')}</h3>
            <DataTable
              columns={[
                t('tabela.resumo.col_coluna'),
                t('tabela.resumo.col_preenchidas'),
                t('tabela.resumo.col_distintos'),
                t('tabela.resumo.col_ausentes'),
              ]}
              rows={texts.map(({ name, n, distinct, missing }) => [name, n, distinct, missing])}
              maxHeight={MAX_HEIGHT_PX}
            />
          </>
        )}
      </div>
    </Modal>
  )
}
