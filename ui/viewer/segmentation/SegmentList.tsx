import { type CSSProperties, type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { Button, ConfirmDialog, classes, IconButton, useI18n } from '../../shell'
import { length, type Segment } from '../kit'
import { useView } from '../planes/view'
import { measureOf } from './algorithms/statistics'
import { withInner, withLesions } from './review/proposal'
import { alterarSegmento, apagarSegmento, criarSegmento, PALETA } from './segments'
import { editorOf, isBusy, useEditor } from './state'

export function SegmentList() {
  const view = useView()
  const { t, tn } = useI18n()
  const segments = useEditor((state) => state.estado!.segmentos)
  const active = useEditor((state) => state.segmentoAtivo)
  const statistics = useEditor((state) => state.estatisticas)
  const proposed = useEditor((state) => state.revisao?.proposta.segmentos)
  const measures = useMemo(() => {
    const sizeOf = (id: number) => measureOf(statistics, withInner(segments, proposed ?? [], id))
    return new Map(segments.map(({ id }) => [id, sizeOf(id)]))
  }, [segments, statistics, proposed])
  /** One row at a time has its colours or its name open. */
  const [open, setOpen] = useState<{ id: number; what: 'colour' | 'name' } | null>(null)
  const [deleting, setDeleting] = useState<Segment | null>(null)
  const choose = (segmentoAtivo: number) => editorOf(view).setState({ segmentoAtivo })
  const whatLeaves = ({ id, nome }: Segment) => {
    const leaving = withLesions(segments, id)
    const isIn = (inner: number, outer: number) => withInner(segments, proposed ?? [], outer).includes(inner)
    const others = segments.filter((one) => !leaving.includes(one.id) && measures.get(one.id)!.voxels > 0)
    const inner = others.filter((one) => isIn(one.id, id))
    const outer = others.filter((one) => isIn(id, one.id))
    const namesOf = (some: Segment[]) => some.map(({ nome }) => nome).join(', ')
    const ml = length(measureOf(statistics, leaving).volumeMm3 / 1000, 2)
    return [
      leaving.length > 1
        ? tn('segmentacao.segmento.apagar_lesoes', leaving.length - 1, { nome })
        : t('segmentacao.segmento.apagar_confirma', { nome }),
      inner.length > 0 && t('revisao.gravar.so_o_proprio', { nome, ml, outros: namesOf(inner) }),
      outer.length > 0 && t('revisao.gravar.sai_de', { nome, outros: namesOf(outer) }),
    ]
      .filter(Boolean)
      .join(' ')
  }
  // One row is reached by Tab, the others from there by the arrow keys.
  const reachable = segments.find(({ id }) => id === active) ?? segments[0]

  const moveThroughList = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    const at = segments.findIndex(({ id }) => id === active)
    const next = (Math.max(at, step < 0 ? 0 : at) + step + segments.length) % segments.length
    choose(segments[next]!.id)
    event.currentTarget.querySelectorAll<HTMLElement>('.name')[next]?.focus()
  }
  // Who has the pointer over a plane means its slices by ↑ and ↓, not the list that was clicked before.
  const list = useRef<HTMLUListElement>(null)
  useEffect(
    () =>
      view.subscribe(({ hover }, before) => {
        const { activeElement } = document
        if (!hover || hover === before.hover || !list.current?.contains(activeElement)) return
        if (activeElement instanceof HTMLButtonElement) activeElement.blur()
      }),
    [view],
  )
  return (
    <section className="segments">
      <div className="section-head">
        <h3>{t('segmentacao.segmentos.titulo')}</h3>
        <span className="spacer" />
        <Button size="sm" variant="subtle" disabled={useEditor(isBusy)} onClick={() => criarSegmento(view)}>
          {t('segmentacao.segmentos.novo')}
        </Button>
      </div>
      {segments.length === 0 && <p className="small dim">{t('segmentacao.segmentos.vazio')}</p>}
      <ul ref={list} aria-label={t('segmentacao.segmentos.aria')} onKeyDown={moveThroughList}>
        {segments.map((segment) => (
          <Row
            key={segment.id}
            segment={segment}
            measure={measures.get(segment.id)!}
            isActive={segment.id === active}
            tabIndex={segment === reachable ? 0 : -1}
            open={open?.id === segment.id ? open.what : null}
            onOpen={(what) => setOpen(what && { id: segment.id, what })}
            onChoose={() => choose(segment.id)}
            onDelete={() => setDeleting(segment)}
          />
        ))}
      </ul>
      <ConfirmDialog
        open={deleting !== null}
        danger
        title={t('segmentacao.segmento.apagar_titulo')}
        message={deleting && whatLeaves(deleting)}
        confirmLabel={t('acao.remover')}
        onCancel={() => setDeleting(null)}
        onConfirm={() => {
          if (deleting) apagarSegmento(view, deleting.id)
          setDeleting(null)
        }}
      />
    </section>
  )
}

type Size = ReturnType<typeof measureOf>

interface RowProps {
  segment: Segment
  measure: Size
  isActive: boolean
  tabIndex: number
  open: 'colour' | 'name' | null
  onOpen(what: RowProps['open']): void
  onChoose(): void
  onDelete(): void
}

function Row({ segment, measure, isActive, tabIndex, open, onOpen, onChoose, onDelete }: RowProps) {
  const view = useView()
  const { t } = useI18n()
  const busy = useEditor(isBusy)
  const { id, nome, cor, visivel, bloqueado } = segment
  const change = (values: Partial<Segment>) => alterarSegmento(view, id, values)
  const row = useRef<HTMLLIElement>(null)
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isActive])
  return (
    <li
      ref={row}
      className={classes('item segment', isActive && 'active')}
      style={{ '--colour': cor } as CSSProperties}
    >
      <button
        type="button"
        className="swatch"
        tabIndex={tabIndex}
        aria-label={t('segmentacao.segmento.cor_aria', { nome })}
        title={t('segmentacao.segmento.cor')}
        aria-expanded={open === 'colour'}
        disabled={busy}
        onClick={() => onOpen(open === 'colour' ? null : 'colour')}
      />
      {open === 'name' ? (
        <Name
          nome={nome}
          onRename={(nome) => change({ nome })}
          onEnd={(byKey) => {
            onOpen(null)
            // The focus would go with the field.
            if (byKey) requestAnimationFrame(() => row.current?.querySelector<HTMLElement>('.name')?.focus())
          }}
        />
      ) : (
        <button
          type="button"
          className="name"
          tabIndex={tabIndex}
          aria-pressed={isActive}
          title={t('segmentacao.segmento.selecionar', { nome })}
          onClick={onChoose}
          onDoubleClick={() => onOpen('name')}
        >
          {nome}
        </button>
      )}
      <span className="acts">
        <IconButton
          size="sm"
          title={t('segmentacao.segmento.renomear')}
          tabIndex={tabIndex}
          disabled={busy}
          onClick={() => onOpen('name')}
        >
          ✎
        </IconButton>
        <Toggle
          isOn={visivel}
          isUsual={visivel}
          tabIndex={tabIndex}
          title={t(visivel ? 'segmentacao.segmento.esconder' : 'segmentacao.segmento.mostrar')}
          onClick={() => change({ visivel: !visivel })}
        >
          {visivel ? '👁' : '🚫'}
        </Toggle>
        <Toggle
          isOn={bloqueado}
          isUsual={!bloqueado}
          tabIndex={tabIndex}
          title={t(bloqueado ? 'segmentacao.segmento.destravar' : 'segmentacao.segmento.travar')}
          onClick={() => change({ bloqueado: !bloqueado })}
        >
          {bloqueado ? '🔒' : '🔓'}
        </Toggle>
        <IconButton
          size="sm"
          title={t('segmentacao.segmento.apagar')}
          tabIndex={tabIndex}
          disabled={busy}
          onClick={onDelete}
        >
          ✕
        </IconButton>
      </span>
      <Measure measure={measure} segment={segment} />
      {open === 'colour' && (
        <fieldset className="colours" aria-label={t('segmentacao.segmento.cor_aria', { nome })}>
          {PALETA.map(([colour, name]) => (
            <button
              key={colour}
              type="button"
              className="swatch"
              style={{ '--colour': colour } as CSSProperties}
              aria-label={t(name)}
              title={t(name)}
              aria-pressed={colour === cor.toLowerCase()}
              onClick={() => {
                change({ cor: colour })
                onOpen(null)
              }}
            />
          ))}
        </fieldset>
      )}
    </li>
  )
}

interface ToggleProps {
  isOn: boolean
  /** Then it stands back. */
  isUsual: boolean
  tabIndex: number
  title: string
  onClick(): void
  children: string
}

function Toggle({ isOn, isUsual, ...button }: ToggleProps) {
  return <IconButton size="sm" className={isUsual ? 'usual' : 'unusual'} aria-pressed={isOn} {...button} />
}

function Measure({ measure, segment }: { measure: Size; segment: Segment }) {
  const { t, tn } = useI18n()
  const isStale = useEditor((state) => state.statsSujas)
  const parts = [
    measure.voxels > 0
      ? t('segmentacao.segmento.medida', {
          voxels: tn('mascara.voxels', measure.voxels),
          volume: length(measure.volumeMm3 / 1000, 2),
        })
      : t('segmentacao.segmento.vazio_medida'),
    isStale && t('segmentacao.segmentos.atualizando'),
    t('segmentacao.segmento.numero', { valor: segment.valor }),
    segment.bloqueado && t('segmentacao.segmento.travado_dica'),
  ]
  return <span className="size">{parts.filter(Boolean).join(' · ')}</span>
}

interface NameProps {
  nome: string
  onRename(nome: string): void
  onEnd(byKey: boolean): void
}

function Name({ nome, onRename, onEnd }: NameProps) {
  const { t } = useI18n()
  const [text, setText] = useState(nome)
  const end = (typed: string, byKey: boolean) => {
    if (typed.trim()) onRename(typed.trim())
    onEnd(byKey)
  }
  return (
    <input
      className="input small"
      // biome-ignore lint/a11y/noAutofocus: the person has just asked to type here
      autoFocus
      aria-label={t('segmentacao.segmento.nome_aria')}
      value={text}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => setText(target.value)}
      onBlur={() => end(text, false)}
      onKeyDown={(event) => {
        if (event.key === 'Enter') end(text, true)
        else if (event.key === 'Escape') end('', true)
      }}
    />
  )
}
