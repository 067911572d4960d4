/*
 * Draws the rows of a component table as a list in which a person votes to remove or keep, with
 * one component opened beside it. Votes are not stored here: a press goes up through onVote and
 * comes back as a new decisions array, from which the rows are drawn again. The state held here is
 * the number of the opened component and whether the list follows the table or puts the closest
 * scores first. A row opens its detail by a click or by focus on a vote button, so arrow keys that
 * move the focus move the detail too.
 */
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { Artifact } from '../../shared/jobs'
import { Button, classes, number, Tag, useI18n } from '../shell'
import type { IcaDecision, Vote } from './decisions'
import { FiguraDoCartao } from './FiguraDoCartao'
import { className, labelName, score } from './labels'
import { figuraDoComponente, figurasDeComponentes } from './run'
import { conferirLinha, type IcaComponentRow, type IcaTable, ordemDeRevisao } from './table'

interface ComponentsProps {
  table: IcaTable
  /** One for each row of the table. */
  decisions: IcaDecision[]
  artifacts: Artifact[]
  starting: boolean
  /**
   * A null vote takes back the one given before.
   */
  onVote: (componente: number, vote: Vote | null) => void
  onExport: () => void
  /**
   * Null leaves the button out altogether.
   */
  onSecondPass: (() => void) | null
}

/** Each component with its two answers, and beside them the pictures that decide. */
export function Components({
  table,
  decisions,
  artifacts,
  starting,
  onVote,
  onExport,
  onSecondPass,
}: ComponentsProps) {
  const { t } = useI18n()
  const list = useRef<HTMLDivElement>(null)
  const [byDoubt, setByDoubt] = useState(false)
  // Rows that share a number share one decision.
  const decisionOf = useMemo(
    () => new Map(decisions.toReversed().map((decision) => [decision.componente, decision])),
    [decisions],
  )
  // Component numbers by rising margin between the two best scores. Margins of 0.82, 0.1 and 0.2
  // for components 1, 2 and 3 give 2, 3, 1.
  const doubts = useMemo(() => ordemDeRevisao(table.linhas), [table])
  // The most doubtful component without a vote, or the most doubtful one overall once none is
  // left. The last fallback needs a table with at least one row; a table without usable rows is
  // refused when it is read.
  const nextDoubt = () => doubts.find((n) => decisionOf.get(n)!.voto === 'sem-decisao') ?? doubts[0]!
  // Passed as a function, so it runs for the first render only. Later votes leave the opened
  // component where it is, and it does not jump on while somebody is still looking at it.
  const [shown, setShown] = useState<number | null>(nextDoubt)
  // toSorted copies, so the table keeps its own order for the way back. Rows that share a number
  // get the same position and stay next to one another in table order.
  const rows = byDoubt
    ? table.linhas.toSorted((a, b) => doubts.indexOf(a.componente) - doubts.indexOf(b.componente))
    : table.linhas
  // Runs after the rows have been drawn in their new order; inside the click handler the active
  // row would still sit at its old place. Opening another row does not scroll.
  useEffect(() => {
    if (byDoubt) list.current?.querySelector('.active')?.scrollIntoView({ block: 'nearest' })
  }, [byDoubt])

  // Null matches no row, so a closed detail leaves this undefined and the list stands alone. With
  // a repeated number the first row is the one shown.
  const detail = table.linhas.find(({ componente }) => componente === shown)
  return (
    <>
      <div className="quick">
        <Button
          size="sm"
          pressed={byDoubt}
          title={t('ica.ordem.ajuda')}
          onClick={() => {
            setByDoubt(!byDoubt)
            // byDoubt still holds its value from before the click, so this runs when the order is
            // being switched on, not off.
            if (!byDoubt) setShown(nextDoubt())
          }}
        >
          {t('ica.ordem.por_margem')}
        </Button>
        <span className="spacer" />
        <Button size="sm" variant="subtle" onClick={onExport}>
          {t('ica.acao.exportar')}
        </Button>
        {onSecondPass && (
          <Button
            size="sm"
            title={t('ica.acao.segunda_passada.ajuda')}
            loading={starting}
            onClick={onSecondPass}
          >
            {t('ica.acao.segunda_passada')}
          </Button>
        )}
      </div>
      <div className={classes('pair', !detail && 'alone')}>
        {/* biome-ignore lint/a11y/useSemanticElements: these are no fields of a form */}
        <div
          className="components"
          role="group"
          aria-label={t('resultados.ica.titulo')}
          ref={list}
          onKeyDown={moveThroughComponents}
        >
          {rows.map((row) => (
            <Component
              key={table.linhas.indexOf(row)}
              row={row}
              decision={decisionOf.get(row.componente)!}
              shown={row.componente === shown}
              onShow={setShown}
              onVote={onVote}
            />
          ))}
        </div>
        {detail && (
          <Detail row={detail} artifacts={artifacts} classes={table.classes} onClose={() => setShown(null)} />
        )}
      </div>
    </>
  )
}

interface ComponentProps {
  row: IcaComponentRow
  decision: IcaDecision
  shown: boolean
  onShow: (componente: number | null) => void
  onVote: ComponentsProps['onVote']
}

/**
 * The name button opens and closes the detail, and the two vote buttons answer. The outcome and
 * its origin stand beside them, with a note where the scores do not add up or the suggested label
 * is not the best class. Both notes are left out when there is no best class to compare with.
 */
function Component({ row, decision, shown, onShow, onVote }: ComponentProps) {
  const { t } = useI18n()
  const { componente, rotuloSugerido, escoreDoRotulo } = row
  const { voto, final, origem } = decision
  const check = conferirLinha(row)
  // Opens but does not close, since a press on a vote button can bring both a focus and a click
  // here.
  const show = () => !shown && onShow(componente)
  // Pressing the vote that already stands takes it back: on a component voted remover, remover
  // sends null and manter sends manter.
  const answer = (vote: Vote) => onVote(componente, voto === vote ? null : vote)
  const name = t('ica.componente.numero', { n: componente })
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its first button does the same
    // biome-ignore lint/a11y/useKeyWithClickEvents: its first button does the same
    <div
      className={classes('item component', shown && 'active', voto !== 'sem-decisao' && 'decided')}
      onClick={show}
    >
      <button
        type="button"
        className="name"
        aria-expanded={shown}
        title={t(shown ? 'ica.acao.fechar_detalhe' : 'ica.acao.abrir_detalhe')}
        onClick={(event) => {
          // Keeps the click from also reaching the row, whose own handler opens the detail.
          event.stopPropagation()
          onShow(shown ? null : componente)
        }}
      >
        {name}
      </button>
      <span className="cut" title={t('ica.escore.ajuda')}>
        {labelName(t, rotuloSugerido)}{' '}
        <span className="faint small">{t('ica.escore.valor', { escore: score(escoreDoRotulo) })}</span>
      </span>
      <span className="group">
        <Button
          size="sm"
          variant={voto === 'remover' ? 'danger' : 'subtle'}
          aria-pressed={voto === 'remover'}
          aria-label={`${t('ica.acao.remover')} ${name}`}
          title={t('ica.acao.remover.ajuda')}
          onFocus={show}
          onClick={() => answer('remover')}
        >
          {t('ica.acao.remover')}
        </Button>
        <Button
          size="sm"
          variant={voto === 'manter' ? 'ok' : 'subtle'}
          aria-pressed={voto === 'manter'}
          aria-label={`${t('ica.acao.manter')} ${name}`}
          onFocus={show}
          onClick={() => answer('manter')}
        >
          {t('ica.acao.manter')}
        </Button>
      </span>
      <span className="small dim cut" title={t('ica.margem.ajuda')}>
        <span className={final}>{t(`ica.decisao.${final}`)}</span> ·{' '}
        {t('ica.margem.valor', { margem: score(check.margem) })}
        <span className="who"> · {t(`ica.origem.${origem}`)}</span>
      </span>
      {check.classeDeMaiorEscore !== null && !check.somaFecha && (
        <span className="small odd">{t('ica.conferencia.soma', { soma: number(check.soma, 4) })}</span>
      )}
      {check.classeDeMaiorEscore !== null && !check.rotuloBate && (
        <span className="small odd">
          {t('ica.conferencia.rotulo', { classe: className(t, check.classeDeMaiorEscore) })}
        </span>
      )}
    </div>
  )
}

interface DetailProps {
  row: IcaComponentRow
  classes: string[]
  artifacts: Artifact[]
  onClose: () => void
}

function Detail({ row, classes, artifacts, onClose }: DetailProps) {
  const { t } = useI18n()
  const figures = useMemo(() => figurasDeComponentes(artifacts), [artifacts])
  // The figure whose range holds this number, both ends counted: 20 is found in 1–20, 25 in 21–40.
  // Without one, a text takes its place.
  const figure = figuraDoComponente(figures, row.componente)
  return (
    <div className="look">
      <header>
        <h3>{t('ica.componente.numero', { n: row.componente })}</h3>
        <Tag>{labelName(t, row.rotuloSugerido)}</Tag>
        <span className="spacer" />
        <Button size="sm" variant="subtle" title={t('ica.acao.fechar_detalhe')} onClick={onClose}>
          {t('acao.fechar')}
        </Button>
      </header>
      <div className="scores">
        {classes.map((name) => (
          <Tag key={name} title={t('ica.escore.ajuda')}>
            {className(t, name)} {score(row.escores.get(name)!)}
          </Tag>
        ))}
      </div>
      <p className="small dim">{t('ica.acao.remover.ajuda')}</p>
      {figure ? <FiguraDoCartao figura={figure} /> : <p className="small dim">{t('ica.figura.ausente')}</p>}
    </div>
  )
}

/** Up and down lead to the same button of the next component, so that two keys decide on each. */
function moveThroughComponents(event: KeyboardEvent<HTMLDivElement>) {
  // Other keys give undefined and leave here with their usual effect, so Enter and Space still
  // press the focused button.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const row = (event.target as HTMLElement).closest('.component')
  if (!step || !row) return
  const buttonsOf = (one: Element) => Array.from(one.querySelectorAll('button'))
  // Before the first row and after the last the index finds no child, and the focus stays where it
  // is.
  const next = event.currentTarget.children[Array.from(event.currentTarget.children).indexOf(row) + step]
  // Buttons are matched by position, the third of one row to the third of the next, so the rows
  // have to hold their buttons in the same order.
  if (next) buttonsOf(next)[buttonsOf(row).indexOf(event.target as HTMLButtonElement)]?.focus()
  // Also reached at both ends of the list, so an arrow key does not scroll the page there either.
  event.preventDefault()
}
