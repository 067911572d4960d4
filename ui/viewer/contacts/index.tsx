/*
 * Builds the panel for a table of contacts, with a bench for the review and the plain table behind
 * two buttons. The bench makes one store, and control goes down a chain of components, each
 * settling one thing: the file is read, its rows become contacts or a refusal, and the review
 * works out the analysis that map, tabs and notes share. Selection, open tab, plane and typed
 * pairs live in the store, so they outlast a tab that is taken down. A new `turn` in the store
 * starts the chain below it anew.
 */
import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import {
  Alert,
  Button,
  baseName,
  ConfirmDialog,
  Group,
  listenToKeys,
  number,
  openViewer,
  Splitter,
  Tabs,
  Tag,
  useI18n,
  useReading,
} from '../../shell'
import { TableViewer } from '../documents/TableViewer'
import { Choice, NotOpened, Opening } from '../kit'
import type { ViewerProps } from '../panel'
import { type Analysis, useAnalysis } from './analysis'
import { ContactsTab } from './ContactsTab'
import { PairsTab } from './PairsTab'
import { COR_REVISAR, corDoEletrodo, PainelProjecao, PLANOS } from './Projection'
import { conferirPares } from './pairs'
import { QueueTab } from './QueueTab'
import {
  type AxisPair,
  andar,
  type Contacts,
  chooseCt,
  createContacts,
  openAnother,
  type ReadTable,
  readContacts,
} from './state'
import { type ContactTable, lerTabelaDeContatos } from './table'
import '../kit/controls.css'
import './contacts.css'

/** A table of contacts in the brain: under review, or as it is. */
export function PainelDeContatos({ path, ...props }: ViewerProps) {
  const { t } = useI18n()
  const [mode, setMode] = useState<'bancada' | 'tabela'>('bancada')
  // The plain table is made when it is first asked for and then stays, hidden or not. It shows
  // `path`, the document's own file, whatever table the bench has open.
  const [hasTable, setHasTable] = useState(false)
  return (
    <>
      <div className="tools">
        <div>
          <Group>
            <Choice
              chosen={mode === 'bancada'}
              title={t('visualizador.contatos.bancada_dica')}
              onClick={() => setMode('bancada')}
            >
              {t('visualizador.contatos.bancada')}
            </Choice>
            <Choice
              chosen={mode === 'tabela'}
              title={t('visualizador.contatos.tabela_dica', { arquivo: baseName(path) })}
              onClick={() => {
                setMode('tabela')
                setHasTable(true)
              }}
            >
              {t('visualizador.contatos.tabela')}
            </Choice>
          </Group>
          <span className="divider" />
          <span className="cut faint" title={t('visualizador.contatos.porque')}>
            {t('visualizador.contatos.porque')}
          </span>
        </div>
      </div>
      {/* Both keep their state while the other is in front. */}
      <div className="contacts-mode" hidden={mode !== 'bancada'}>
        <ContatosBench path={path} {...props} inUse={props.inUse && mode === 'bancada'} />
      </div>
      {hasTable && (
        <div className="contacts-mode" hidden={mode !== 'tabela'}>
          <TableViewer path={path} />
        </div>
      )}
    </>
  )
}

/**
 * Owns the store of this panel and tells the surroundings when decisions are not kept.
 */
function ContatosBench({ path, inUse, onMark }: Omit<ViewerProps, 'displayed' | 'resting'>) {
  const { t } = useI18n()
  // Made once, by the function form of `useState`; calling `createContacts` in the body would make
  // a new store at each drawing. A later change of `path` does not replace it.
  const [contacts] = useState(() => createContacts(path))
  // The timer is read when the panel goes away, not when the effect runs, so the one that is
  // pending at that moment is stopped.
  useEffect(() => () => clearTimeout(contacts.timer), [contacts])
  const isKept = useStore(contacts, (state) => state.isKept)
  // Null takes the mark away. Otherwise the mark carries a function that gives the text, which is
  // thus made when it is asked for.
  useEffect(() => {
    onMark(isKept ? null : { unsaved: () => t('ieeg.rascunho.nao_guardado') })
  }, [isKept, onMark, t])
  // As a key, a new turn takes down all below and builds it again: the file is read anew, and
  // local state such as the splitter's place is lost. The store stays.
  const turn = useStore(contacts, (state) => state.turn)
  return <Opened key={turn} contacts={contacts} inUse={inUse} />
}

/**
 * Reads the file the store points to, which need not be the document's own. If that fails, another
 * table can still be opened from the message, besides trying again.
 */
function Opened({ contacts, inUse }: { contacts: Contacts; inUse: boolean }) {
  const { t } = useI18n()
  const caminho = useStore(contacts, (state) => state.caminho)
  const [reading, again] = useReading(caminho, readContacts)
  if (reading.state === 'reading') return <Opening text={t('estado.carregando')} />
  if (reading.state === 'failed') {
    return (
      <NotOpened
        title={t('ieeg.erro.leitura')}
        reason={reading.reason}
        path={caminho}
        onRetry={again}
        actions={<OpenOther contacts={contacts} />}
      />
    )
  }
  return <Read contacts={contacts} table={reading.data} inUse={inUse} />
}

/** Asks before decisions would go that no draft holds. */
function OpenOther({ contacts }: { contacts: Contacts }) {
  const { t } = useI18n()
  // Set only when `isKept` is false at the moment of the click; otherwise the other table is
  // opened without a question.
  const [asking, setAsking] = useState(false)
  return (
    <>
      <Button
        size="sm"
        variant="subtle"
        icon="📂"
        title={t('ieeg.abrir.dica')}
        onClick={() => (contacts.getState().isKept ? openAnother(contacts) : setAsking(true))}
      >
        {t('ieeg.abrir')}
      </Button>
      <ConfirmDialog
        open={asking}
        danger
        title={t('ieeg.abrir.perder')}
        message={t('ieeg.rascunho.nao_guardado')}
        confirmLabel={t('ieeg.abrir')}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          // The dialog is closed first, as opening another table may take this component down.
          setAsking(false)
          openAnother(contacts)
        }}
      />
    </>
  )
}

function Read({ contacts, table, inUse }: { contacts: Contacts; table: ReadTable; inUse: boolean }) {
  const { t } = useI18n()
  // The memo does more than save work: `leitura` must stay the same object from one drawing to the
  // next, because the steps of `useAnalysis` compare it by identity.
  const leitura = useMemo(() => lerTabelaDeContatos(table.data, table.mmPerUnit), [table])
  // A refusal is told by its `problema`, which also picks the texts. The review is a component of
  // its own, so that its hooks run only with a table that could be read.
  if ('problema' in leitura) {
    const { problema, detalhe } = leitura
    return (
      <div className="contacts-notes">
        <Alert
          kind="error"
          title={t(`ieeg.recusa.${problema}.titulo`)}
          action={<OpenOther contacts={contacts} />}
        >
          {t(`ieeg.recusa.${problema}.texto`, { detalhe })}
        </Alert>
      </div>
    )
  }
  return <Review contacts={contacts} table={table} leitura={leitura} inUse={inUse} />
}

interface ReviewProps {
  contacts: Contacts
  table: ReadTable
  leitura: ContactTable
  inUse: boolean
}

/**
 * Other keys give undefined, and the listener below then has nothing to do.
 */
const STEPS: Record<string, 1 | -1> = { ArrowLeft: -1, ArrowRight: 1 }

/**
 * Holds what the parts of the review share: one analysis, one check of the pairs, and the keys
 * that step through the queue.
 */
function Review({ contacts, table, leitura, inUse }: ReviewProps) {
  const { t } = useI18n()
  const analysis = useAnalysis(contacts, leitura)
  const { eletrodos, fila } = analysis
  const aba = useStore(contacts, (state) => state.aba)
  const paresTexto = useStore(contacts, (state) => state.paresTexto)
  // Checked here and not in the tab, since the badge must count the refusals while another tab is
  // open.
  const pairs = useMemo(() => conferirPares(paresTexto, eletrodos), [paresTexto, eletrodos])
  // Pixels added to the layout's own share. The splitter reports how far it moved, not where it
  // stands, so the moves are summed: 30 and then -10 leave 20, handed to the styles as `--share:
  // 20px`.
  const [share, setShare] = useState(0)
  useEffect(() => {
    // Without this a bench that is not in front would also step at each arrow key.
    if (!inUse) return
    // What `listenToKeys` returns becomes the clean-up, so a changed queue replaces the listener
    // instead of adding one.
    return listenToKeys(({ key }) => {
      const step = STEPS[key]
      // The move is handed back as a function rather than made here. The test by `&&` holds
      // because a step is 1 or -1, never 0.
      return step && (() => andar(contacts, fila, step))
    })
  }, [contacts, fila, inUse])
  // Three elements are made, but only the one of the open tab is mounted. Leaving a tab drops its
  // local state, so what must last belongs in the store.
  const body: Record<typeof aba, ReactNode> = {
    mapa: <ContactsTab contacts={contacts} analysis={analysis} />,
    fila: <QueueTab contacts={contacts} analysis={analysis} />,
    bipolar: <PairsTab contacts={contacts} analysis={analysis} pairs={pairs} />,
  }
  return (
    <div className="contacts">
      <Summary contacts={contacts} analysis={analysis} />
      <Notes contacts={contacts} analysis={analysis} table={table} />
      <div className="bench" style={{ '--share': `${share}px` } as CSSProperties}>
        <Work contacts={contacts} analysis={analysis} map={table.mapaSugerido} />
        <Splitter direction="col" onResize={(pixels) => setShare((now) => now + pixels)} />
        <div className="side">
          <Tabs
            label={t('ieeg.titulo')}
            tabs={[
              { id: 'mapa', label: t('ieeg.aba.mapa') },
              { id: 'fila', label: t('ieeg.aba.fila'), badge: fila.length },
              { id: 'bipolar', label: t('ieeg.aba.bipolar'), badge: pairs.recusados.length },
            ]}
            active={aba}
            onChange={(next) => contacts.setState({ aba: next })}
          >
            {body[aba]}
          </Tabs>
        </div>
      </div>
    </div>
  )
}

/**
 * The counts at the top, and where the reasons come from: the table itself when it has them, else
 * the criteria worked out on screen.
 */
function Summary({ contacts, analysis }: { contacts: Contacts; analysis: Analysis }) {
  const { t, tn } = useI18n()
  const { leitura, contatos, eletrodos, fila, espacamento } = analysis
  const caminho = useStore(contacts, (state) => state.caminho)
  return (
    <div className="summary">
      <h1>{t('ieeg.titulo')}</h1>
      {/* The tab names the document's own table only. */}
      {caminho !== contacts.path && (
        <span className="cut" title={caminho}>
          {baseName(caminho)}
        </span>
      )}
      <Tag>{tn('ieeg.resumo.eletrodos', eletrodos.length)}</Tag>
      <Tag>{tn('ieeg.resumo.contatos', contatos.length)}</Tag>
      <Tag variant={fila.length ? 'warn' : 'ok'}>{tn('ieeg.resumo.fila', fila.length)}</Tag>
      <Tag title={t('ieeg.resumo.espacamento.dica')}>
        {espacamento === null
          ? t('ieeg.resumo.espacamento.ausente')
          : t('ieeg.resumo.espacamento', { valor: number(espacamento, 2) })}
      </Tag>
      {leitura.temMotivo ? (
        <Tag variant="ok" title={t('ieeg.origem.cartao.dica')}>
          {t('ieeg.origem.cartao')}
        </Tag>
      ) : (
        <Tag variant="mod exact" title={t('ieeg.origem.tela.dica')}>
          {t('ieeg.origem.tela')}
        </Tag>
      )}
      <span className="spacer" />
      <OpenOther contacts={contacts} />
      <p>
        <b>{t('ieeg.limites.titulo')}</b> {t('ieeg.limites.texto')}
      </p>
    </div>
  )
}

/** What the table lacks, before anything is believed that was made of it. */
function Notes({ contacts, analysis, table }: { contacts: Contacts; analysis: Analysis; table: ReadTable }) {
  const { t } = useI18n()
  // `grupoDerivado` cannot be true when the table names its electrodes, so the offer to derive
  // them and the note that they were derived never stand together.
  const { leitura, semDerivacao, grupoDerivado, eletrodos } = analysis
  const { data, inPixels } = table
  // Each entry is an alert or false, and the falsy ones are filtered out so that the length counts
  // real notes. Each alert has a key because it is an item of an array. Long lists of names are
  // cut, to 12 for contacts without a place and 8 for names that yield no electrode, while the
  // count of the first stays the full one.
  const notes = [
    inPixels && (
      <Alert key="unit" kind="warning" title={t('ieeg.unidade.titulo')}>
        {t('ieeg.unidade.texto')}
      </Alert>
    ),
    data.totalRows > data.rows.length && (
      <Alert key="cut" kind="warning">
        {t('ieeg.linhas_demais', { lidas: number(data.rows.length), total: number(data.totalRows) })}
      </Alert>
    ),
    leitura.unplaced.length > 0 && (
      <Alert key="lost" kind="warning">
        {t('ieeg.sem_lugar', { n: leitura.unplaced.length, nomes: leitura.unplaced.slice(0, 12).join(', ') })}
      </Alert>
    ),
    !leitura.temEletrodo && !grupoDerivado && (
      <Alert
        key="group"
        kind="warning"
        title={t('ieeg.grupo.ausente.titulo')}
        action={
          <Button variant="primary" size="sm" onClick={() => contacts.setState({ derivarGrupo: true })}>
            {t('ieeg.grupo.derivar')}
          </Button>
        }
      >
        <p>{t('ieeg.grupo.ausente.texto', { colunas: leitura.colunas.join(', ') })}</p>
        {semDerivacao.length > 0 && (
          <p>{t('ieeg.grupo.sem_derivacao', { nomes: semDerivacao.slice(0, 8).join(', ') })}</p>
        )}
      </Alert>
    ),
    grupoDerivado && (
      <Alert key="derived" kind="warning" title={t('ieeg.grupo.derivado.titulo')}>
        {t('ieeg.grupo.derivado.texto', { n: eletrodos.length })}
      </Alert>
    ),
    eletrodos.some(({ ordemPorProjecao }) => ordemPorProjecao) && (
      <Alert key="order" title={t('ieeg.ordem.projecao.titulo')}>
        {t('ieeg.ordem.projecao.texto')}
      </Alert>
    ),
  ].filter(Boolean)
  // Without notes this gives false, which React draws as nothing, so no empty box is left behind.
  return notes.length > 0 && <div className="contacts-notes">{notes}</div>
}

/** The map stays in sight whatever tab is open. */
function Work({ contacts, analysis, map }: { contacts: Contacts; analysis: Analysis; map: string | null }) {
  const { t } = useI18n()
  const plano = useStore(contacts, (state) => state.plano)
  const selecionado = useStore(contacts, (state) => state.selecionado)
  // Drawing and legend both take an electrode's colour from its index in this one list. Filtering
  // or sorting it for one of them alone would give the names wrong colours.
  const { eletrodos, emRevisao } = analysis
  // The axes are needed for their labels: plane `xz` gives x across and z up, the same order in
  // which the drawing uses them.
  const [a, b] = PLANOS[plano]
  return (
    <div className="work">
      <div className="tools">
        <div>
          <Group label={t('ieeg.plano')}>
            {(Object.keys(PLANOS) as AxisPair[]).map((each) => (
              <Choice key={each} chosen={each === plano} onClick={() => contacts.setState({ plano: each })}>
                {t(`ieeg.plano.${each}`)}
              </Choice>
            ))}
          </Group>
          <span className="spacer" />
          <span className="faint cut" title={t('ieeg.mapa.aviso')}>
            {t('ieeg.mapa.aviso')}
          </span>
        </div>
      </div>
      <PainelProjecao
        plano={plano}
        eletrodos={eletrodos}
        selecionado={selecionado}
        emRevisao={emRevisao}
        label={t('ieeg.mapa.aria')}
        rotuloA={t(`ieeg.eixo.${a}`)}
        rotuloB={t(`ieeg.eixo.${b}`)}
        onSelecionar={(nome) => contacts.setState({ selecionado: nome })}
      />
      <div className="shafts">
        {eletrodos.map(({ nome, contatos }, i) => (
          <Tag key={nome} title={t('ieeg.legenda.dica', { n: contatos.length })}>
            <i style={{ background: corDoEletrodo(i) }} />
            {nome} ({contatos.length})
          </Tag>
        ))}
        <span className="queued">
          <i style={{ borderColor: COR_REVISAR }} />
          {t('ieeg.detalhe.marcado')}
        </span>
      </div>
      <Ct contacts={contacts} map={map} />
    </div>
  )
}

/**
 * Picks a CT and opens it in the viewer, with the map suggested for the table laid over it. The
 * map is optional, the CT is not.
 */
function Ct({ contacts, map }: { contacts: Contacts; map: string | null }) {
  const { t } = useI18n()
  // Empty until one is chosen, and the button is disabled for as long. The check within its
  // handler is what lets the compiler take the path as present.
  const tc = useStore(contacts, (state) => state.tcEscolhida)
  // A missing map is told in words here, and goes to the viewer as undefined, since null is turned
  // into that below.
  const found = map ? t('ieeg.imagem.mapa_achado', { arquivo: baseName(map) }) : t('ieeg.imagem.mapa_ausente')
  return (
    <div className="ct">
      <div className="section-head">
        <h3 title={t('ieeg.imagem.texto')}>{t('ieeg.imagem.titulo')}</h3>
        <span className="spacer" />
        <Button size="sm" variant="subtle" icon="🧠" onClick={() => chooseCt(contacts)}>
          {t('ieeg.imagem.escolher_tc')}
        </Button>
        <Button size="sm" disabled={!tc} onClick={() => tc && openViewer(tc, { overlay: map ?? undefined })}>
          {t('ieeg.imagem.abrir')}
        </Button>
      </div>
      <p>
        {tc ? baseName(tc) : t('ieeg.imagem.sem_tc')} · {found}
      </p>
    </div>
  )
}
