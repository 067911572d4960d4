import { type KeyboardEvent, useDeferredValue, useMemo, useState } from 'react'
import type { TableData } from '../../../shared/workspace'
import {
  Alert,
  api,
  Button,
  baseName,
  Empty,
  Group,
  Icon,
  IconButton,
  number,
  openLab,
  SearchInput,
  sci,
  unwrap,
  useI18n,
  useReading,
} from '../../shell'
import { showInFolder } from '../actions'
import { NotOpened, Opening, ShowInFolder } from '../kit'
import type { ViewerProps } from '../panel'
import { Sheet } from './Sheet'
import { SummaryDialog } from './SummaryDialog'
import { formatCell, numericColumns, orderRows, rowTexts, type Sort, summarize } from './table'
import './documents.css'
import './table.css'

const MAX_ROWS = 5000
const PAGE_SIZE = 200

const readTable = async (path: string) => unwrap(await api.fs.readTable(path, MAX_ROWS))

/** A table of text, to be looked at: filtered, sorted and summed up, never changed. */
export function TableViewer({ path }: Pick<ViewerProps, 'path'>) {
  const { t } = useI18n()
  const [reading, again] = useReading(path, readTable)
  if (reading.state === 'reading') return <Opening text={t('tabela.carregando')} />
  if (reading.state === 'failed')
    return (
      <NotOpened
        title={t('tabela.erro.titulo')}
        reason={reading.reason}
        path={path}
        onRetry={again}
        actions={<ShowInFolder path={path} />}
      />
    )
  if (reading.data.columns.length === 0)
    return (
      <Empty icon="📊" title={t('tabela.vazio.titulo')} action={<ShowInFolder path={path} />}>
        {t('tabela.vazio.mensagem', { arquivo: baseName(path) })}
      </Empty>
    )
  return <LoadedTable path={path} data={reading.data} />
}

function LoadedTable({ path, data }: { path: string; data: TableData }) {
  const { t, tn, local } = useI18n()
  const { columns, rows, totalRows, truncated } = data
  const [filter, setFilter] = useState('')
  const [sort, setSort] = useState<Sort | null>(null)
  const [selectedCol, setSelectedCol] = useState<number | null>(null)
  const [wantedPage, setPage] = useState(0)
  const [summaryOpen, setSummaryOpen] = useState(false)

  const numeric = useMemo(() => numericColumns(data), [data])
  const texts = useMemo(() => rowTexts(rows), [rows])
  // All rows are sorted, not only those that pass the filter: so typing sorts nothing.
  const order = useMemo(() => (sort ? orderRows(rows, sort, local) : [...rows.keys()]), [rows, sort, local])
  // What is typed shows at once, and the rows when there is time.
  const wanted = useDeferredValue(filter.trim().toLowerCase())
  const shown = useMemo(
    () => (wanted ? order.filter((row) => texts[row]!.includes(wanted)) : order),
    [order, texts, wanted],
  )
  const pages = Math.max(1, Math.ceil(shown.length / PAGE_SIZE))
  const page = Math.min(wantedPage, pages - 1)
  const start = page * PAGE_SIZE
  const pageRows = useMemo(() => shown.slice(start, start + PAGE_SIZE), [shown, start])

  const search = (text: string) => {
    setFilter(text)
    setPage(0)
  }
  const cycleSort = (column: number) => {
    setPage(0)
    if (sort?.column !== column) setSort({ column, descending: false })
    else setSort(sort.descending ? null : { column, descending: true })
  }

  return (
    <>
      <div className="tools">
        <div>
          <span className="fact" title={t('tabela.info.linhas_titulo')}>
            <Icon>📊</Icon>
            {tn('tabela.info.linhas', rows.length, {
              exibidas: number(shown.length),
              total: number(rows.length),
            })}
            {totalRows > rows.length && ` ${t('tabela.info.arquivo_tem', { total: number(totalRows) })}`}
          </span>
          <span className="fact" title={t('tabela.info.colunas_titulo')}>
            <Icon>🧱</Icon>
            {tn('tabela.info.colunas', columns.length)}
          </span>
          <Filter value={filter} onChange={search} />
          {sort && (
            <Button
              size="sm"
              variant="subtle"
              icon="↕"
              title={t('tabela.ordem.original_titulo')}
              onClick={() => setSort(null)}
            >
              {t('tabela.ordem.original')}
            </Button>
          )}
          <Button
            size="sm"
            variant="subtle"
            icon="🧮"
            title={t('tabela.resumo.abrir_titulo')}
            onClick={() => setSummaryOpen(true)}
          >
            {t('tabela.resumo.titulo')}
          </Button>
          <span className="spacer" />
          <IconButton
            size="sm"
            title={t('visualizador.acao.mostrar_pasta_dica')}
            onClick={() => showInFolder(path)}
          >
            📁
          </IconButton>
          <IconButton
            size="sm"
            title={t('tabela.acao.analisar_r')}
            onClick={() => openLab({ files: [path] })}
          >
            📈
          </IconButton>
        </div>
      </div>
      {selectedCol !== null && (
        <SummaryBar
          data={data}
          shown={shown}
          column={selectedCol}
          numeric={numeric[selectedCol]!}
          onClose={() => setSelectedCol(null)}
        />
      )}
      {(truncated || totalRows > rows.length) && (
        <div className="document-notes">
          <Alert kind="warning" title={t('tabela.truncada.titulo')}>
            {totalRows > rows.length
              ? t('tabela.truncada.mensagem', { carregadas: number(rows.length), total: number(totalRows) })
              : t('tabela.truncada.inicio', { carregadas: number(rows.length) })}
          </Alert>
        </div>
      )}
      {shown.length > 0 ? (
        <Sheet
          data={data}
          numeric={numeric}
          shown={pageRows}
          sort={sort}
          selectedCol={selectedCol}
          onSort={cycleSort}
          onSelect={(column) => setSelectedCol(column === selectedCol ? null : column)}
        />
      ) : rows.length === 0 ? (
        <Empty icon="📊" title={t('tabela.sem_linhas.titulo')} action={<ShowInFolder path={path} />}>
          {tn('tabela.sem_linhas.mensagem', columns.length)}
        </Empty>
      ) : (
        <Empty
          icon="🔎"
          title={t('tabela.sem_correspondencia.titulo')}
          action={<Button onClick={() => search('')}>{t('tabela.filtro.limpar')}</Button>}
        >
          {tn('tabela.sem_correspondencia.mensagem', rows.length, { termo: filter })}
        </Empty>
      )}
      <div className="tools">
        <div>
          <Pages page={page} pages={pages} onChange={setPage} />
          <span>
            {t('tabela.paginacao.info', {
              pagina: number(page + 1),
              total: number(pages),
              de: number(shown.length && start + 1),
              ate: number(Math.min(shown.length, start + PAGE_SIZE)),
            })}
          </span>
          <span className="spacer" />
          <span className="faint">{t('tabela.paginacao.bloco', { n: PAGE_SIZE })}</span>
        </div>
      </div>
      {summaryOpen && (
        <SummaryDialog
          data={data}
          numeric={numeric}
          shown={shown}
          filtered={wanted !== ''}
          onClose={() => setSummaryOpen(false)}
        />
      )}
    </>
  )
}

function Filter({ value, onChange }: { value: string; onChange(text: string): void }) {
  const { t } = useI18n()
  const press = (event: KeyboardEvent) => event.key === 'Escape' && onChange('')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the field inside
    <span className="filter" onKeyDown={press}>
      <SearchInput
        value={value}
        onChange={onChange}
        placeholder={t('tabela.filtro.placeholder')}
        label={t('tabela.filtro.aria')}
      />
      {value && (
        <IconButton size="sm" title={t('tabela.filtro.limpar')} onClick={() => onChange('')}>
          ✕
        </IconButton>
      )}
    </span>
  )
}

interface SummaryBarProps {
  data: TableData
  shown: number[]
  column: number
  numeric: boolean
  onClose(): void
}

function SummaryBar({ data, shown, column, numeric, onClose }: SummaryBarProps) {
  const { t, tn } = useI18n()
  const name = data.columns[column]!
  const summary = useMemo(
    () => summarize(data.rows, shown, column, name, numeric),
    [data, shown, column, name, numeric],
  )
  const counts = { n: number(summary.n), ausentes: number(summary.missing) }
  return (
    <div className="tools">
      <div className="column-summary">
        <Icon>📌</Icon>
        <b title={t('tabela.coluna.selecionada_titulo')}>{name}</b>
        <span className="cut">
          {numeric
            ? t('tabela.coluna.resumo_numerico', {
                ...counts,
                media: sci(summary.mean),
                desvio: sci(summary.sd),
                mediana: formatCell(summary.median, t),
                minimo: formatCell(summary.min, t),
                maximo: formatCell(summary.max, t),
              })
            : t('tabela.coluna.resumo_texto', {
                ...counts,
                distintos: tn('tabela.coluna.valores_distintos', summary.distinct),
              })}
        </span>
        <span className="spacer" />
        <IconButton size="sm" title={t('tabela.coluna.remover_selecao')} onClick={onClose}>
          ✕
        </IconButton>
      </div>
    </div>
  )
}

interface PagesProps {
  page: number
  pages: number
  onChange(page: number): void
}

function Pages({ page, pages, onChange }: PagesProps) {
  const { t } = useI18n()
  const last = pages - 1
  const buttons = [
    ['⏮', 'primeira', 0, page === 0],
    ['◀', 'anterior', page - 1, page === 0],
    ['▶', 'proxima', page + 1, page === last],
    ['⏭', 'ultima', last, page === last],
  ] as const
  return (
    <Group label={t('tabela.paginacao.aria')}>
      {buttons.map(([sign, name, target, disabled]) => (
        <IconButton
          key={name}
          size="sm"
          title={t(`tabela.paginacao.${name}`)}
          disabled={disabled}
          onClick={() => onChange(target)}
        >
          {sign}
        </IconButton>
      ))}
    </Group>
  )
}
