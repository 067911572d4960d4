/*
 * Shows the outcome of a finished search: advice when it is empty, otherwise a grid or a table
 * with a foot for more pages. Both layouts get the same nodes and the same way to open one. The
 * foot calls loadMore, which writes the longer list to the results store, and that comes back here
 * as a new results prop.
 */
import { Button, Empty, navigate, number, ROUTES, useI18n } from '../shell'
import { DatasetCard } from './DatasetCard'
import { ResultTable } from './ResultTable'
import { canLoadMore, type Found, type Layout, loadMore, MAX_RESULTS } from './results'
import { Terms } from './Start'

const TERMS_WHEN_EMPTY = 8

/**
 * onClear and onTerm are used only when nothing was found.
 */
export interface FoundDatasetsProps {
  results: Found
  layout: Layout
  onClear: () => void
  onTerm: (term: string) => void
}

/** What a search has found, or what to do when that is nothing. */
export function FoundDatasets({ results, layout, onClear, onTerm }: FoundDatasetsProps) {
  const { t } = useI18n()
  const { nodes } = results
  if (nodes.length === 0)
    return (
      <div className="nothing">
        <Empty
          icon="🔎"
          title={t('explorar.vazio.titulo')}
          action={
            <Button variant="ghost" onClick={onClear}>
              {t('explorar.vazio.limpar')}
            </Button>
          }
        >
          {t('explorar.vazio.texto')}
        </Empty>
        <Terms limit={TERMS_WHEN_EMPTY} onTerm={onTerm} />
      </div>
    )
  return (
    <>
      {layout === 'grid' ? (
        <div className="tiles results">
          {nodes.map((node) => (
            <DatasetCard key={node.id} node={node} onOpen={openDataset} />
          ))}
        </div>
      ) : (
        <ResultTable nodes={nodes} onOpen={openDataset} />
      )}
      <More results={results} />
    </>
  )
}

/**
 * Stands outside the component so that it is the same function at each drawing, as the memo of
 * DatasetCard needs.
 */
function openDataset(id: string) {
  navigate(ROUTES.dataset, { id })
}

/**
 * The button stays in place while a page is loading. Once no more can be loaded, 300 or more
 * datasets give the text about the limit, and fewer give the one about the end of the list.
 */
function More({ results }: { results: Found }) {
  const { t } = useI18n()
  return (
    <div className="more">
      {canLoadMore(results) ? (
        <Button variant="ghost" loading={results.loadingMore} onClick={loadMore}>
          {t(results.loadingMore ? 'estado.carregando' : 'explorar.mais.carregar')}
        </Button>
      ) : (
        <p className="small faint">
          {results.nodes.length >= MAX_RESULTS
            ? t('explorar.mais.limite', { total: number(MAX_RESULTS) })
            : t('explorar.mais.fim')}
        </p>
      )}
    </div>
  )
}
