/*
 * Lays out the lab as three columns with two splitters between them: the card list, the open card
 * with its run bar and tabs, and a side panel for console, results and details. The parts hardly
 * pass data to each other; they read and write the useLab store, so choosing a card in one column
 * changes the others. LabView loads the models and their weights once and hands them down, and it
 * starts the hooks that must live as long as the view, among them the keyboard shortcuts. Which
 * panel is seen depends on abaCentro and abaDireita in the store.
 */
import { useEffect, useRef } from 'react'
import { modelosDeEtiquetas, useModelos, useWeights, type Weights } from '../models'
import { checkPackages, usePackages } from '../packages'
import { useWatched, useWholeRun } from '../runs'
import {
  Button,
  Empty,
  isCovered,
  Loading,
  Splitter,
  Tabs,
  tituloDoScript,
  useColumns,
  useI18n,
  useRoute,
  useStore,
} from '../shell'
import { useArrival } from './arrival'
import { Assistant } from './assistant/Assistant'
import { CardList } from './CardList'
import { Code } from './Code'
import { Console } from './Console'
import { salvarCopia, selecionarScript } from './cards'
import { Dialogs } from './Dialogs'
import { InputFiles } from './InputFiles'
import { useFileInfo } from './inputs'
import './lab.css'
import { OtherCode } from './OtherCode'
import { PainelResultados } from './PainelResultados'
import { PainelSobre } from './PainelSobre'
import { Parameters } from './Parameters'
import { installMissing, missingPackages } from './packages'
import { abrirCaminho, mostrarNaPasta } from './paths'
import { NoR, RunBar } from './RunBar'
import { executar, missingFields, useFollowedJob } from './run'
import { type CentreTab, type SideTab, useLab } from './state'

/**
 * Kept outside the component, so useColumns gets the same object at each render.
 */
const COLUMNS = {
  left: { first: 280, min: 220, max: 460 },
  right: { share: 0.36, min: 320, max: 900 },
  centreMin: 340,
}

/** Where an analysis is chosen, given its files and parameters, read, run and watched. */
export function LabView() {
  const modelos = useModelos()
  const pesos = useWeights(modelos)
  const box = useRef<HTMLDivElement>(null)
  // The two widths go into the grid template below, where the 5px tracks hold the splitters and
  // the centre takes what remains. Its minmax(0, 1fr) lets it shrink below the width of its
  // content, so a long line of code can't push the side column out.
  const { left, right, dragLeft, dragRight } = useColumns(box, COLUMNS)
  useArrival()
  useFileInfo()
  useLabKeys()
  useWatched(useLab((state) => state.jobId))

  return (
    <div
      className="lab side-by-side"
      ref={box}
      style={{ gridTemplateColumns: `${left}px 5px minmax(0, 1fr) 5px ${right}px` }}
    >
      <section>
        <CardList modelos={modelos} />
      </section>
      <Splitter direction="col" onResize={dragLeft} />
      <section>
        <NoR />
        <Title />
        <RunBar />
        <OtherCode />
        <Centre />
      </section>
      <Splitter direction="col" onResize={dragRight} />
      <section className="side">
        <Side modelos={modelos} pesos={pesos} />
      </section>
      <Dialogs pesos={pesos} />
    </div>
  )
}

function Title() {
  const { t } = useI18n()
  const meta = useLab((state) => state.meta)
  // With no card open there is no heading at all; Card explains the empty centre.
  if (!meta) return null
  const title = tituloDoScript(t, meta)
  return (
    <div className="toolbar head">
      <h2 className="cut" title={title}>
        {title}
      </h2>
    </div>
  )
}

function Centre() {
  const { t } = useI18n()
  const active = useLab((state) => state.abaCentro)
  // The selector returns the count and not the list, because a new array would differ from the
  // last one at each change of the store, while equal numbers compare as equal.
  const missing = useLab(({ meta, valores }) => (meta ? missingFields(meta, valores).length : 0))
  // Compares the texts themselves, so typing a change and undoing it by hand brings the plain
  // label back.
  const modified = useLab((state) => state.codigo !== state.codigoOriginal)
  return (
    <Tabs<CentreTab>
      active={active}
      onChange={(abaCentro) => useLab.setState({ abaCentro })}
      tabs={[
        { id: 'parametros', label: t('laboratorio.aba.parametros'), badge: missing },
        { id: 'codigo', label: t(modified ? 'laboratorio.aba.codigo_modificado' : 'laboratorio.aba.codigo') },
        { id: 'assistente', label: t('laboratorio.assistente.aba') },
      ]}
    >
      <Card aba={active} />
    </Tabs>
  )
}

/**
 * The order of the cases matters. The assistant comes first because it needs no card. An open card
 * comes before the loading notice, so while another card is being read the present one stays on
 * screen instead of flickering away. The error is reached only without a card and with no load
 * under way, which is the state that a failed load leaves behind. What remains is the invitation
 * to choose a card.
 */
function Card({ aba }: { aba: CentreTab }) {
  const { t, tn } = useI18n()
  const { params } = useRoute()
  const meta = useLab((state) => state.meta)
  const carregando = useLab((state) => state.carregando)
  const erro = useLab((state) => state.cardError)
  // Used when no card is open, to mention the input files that are already waiting for one.
  const files = useLab((state) => state.entradas.length)

  if (aba === 'assistente') return <Assistant />
  if (meta && aba === 'codigo') return <Code meta={meta} />
  if (meta)
    return (
      <div className="scroll">
        <div className="form">
          <InputFiles meta={meta} />
          <Parameters meta={meta} />
        </div>
      </div>
    )
  if (carregando)
    return (
      <div className="notice">
        <Loading text={t('laboratorio.script.carregando')} />
      </div>
    )
  // Trying again takes the id from the route, since the failed load has set meta to null; without
  // a script in the route the button does nothing.
  if (erro)
    return (
      <Empty
        icon="⚠"
        title={t('laboratorio.script.erro.titulo')}
        action={
          <Button onClick={() => params.script && selecionarScript(params.script)}>
            {t('acao.tentar_novamente')}
          </Button>
        }
      >
        {erro}
      </Empty>
    )
  return (
    <Empty icon="⚗" title={t('laboratorio.script.escolha.titulo')}>
      {files > 0
        ? tn('laboratorio.script.escolha.com_entradas', files)
        : t('laboratorio.script.escolha.texto')}
    </Empty>
  )
}

interface SideProps {
  modelos: ReturnType<typeof useModelos>
  pesos: Weights
}

/**
 * Only the active tab's panel is mounted, so whatever a panel must remember across a change of tab
 * has to be kept in a store. The job is worked out here, above the panels, because the badge needs
 * its number of artifacts even while the results are hidden.
 */
function Side({ modelos, pesos }: SideProps) {
  const { t } = useI18n()
  const active = useLab((state) => state.abaDireita)
  const job = useWholeRun(useFollowedJob())
  // A click also sets isTabChosen, which marks the tab as the user's own choice.
  return (
    <Tabs<SideTab>
      active={active}
      onChange={(abaDireita) => useLab.setState({ abaDireita, isTabChosen: true })}
      tabs={[
        { id: 'console', label: t('laboratorio.aba.console') },
        { id: 'resultados', label: t('laboratorio.aba.resultados'), badge: job?.artifacts.length },
        { id: 'sobre', label: t('laboratorio.aba.sobre') },
      ]}
    >
      {active === 'console' && <Console />}
      {active === 'resultados' && (
        <PainelResultados
          job={job}
          onAbrirPasta={abrirCaminho}
          onMostrarNaPasta={mostrarNaPasta}
          onAmpliar={(enlarged) => useLab.setState({ enlarged })}
        />
      )}
      {active === 'sobre' && <About modelos={modelos} pesos={pesos} />}
    </Tabs>
  )
}

function About({ modelos, pesos }: SideProps) {
  const meta = useLab((state) => state.meta)
  const instalando = useLab((state) => state.instalando)
  // While rInfo is still empty, R counts as not available.
  const rDisponivel = useStore(({ rInfo }) => rInfo?.available === true)
  const { all, error, checking } = usePackages()
  // One list serves both the display and the install button, so what gets installed is what the
  // panel shows as missing.
  const ausentes = missingPackages(meta, all)
  return (
    <PainelSobre
      meta={meta}
      pacotes={all}
      pacotesErro={error}
      pacotesCarregando={checking}
      instalando={instalando}
      ausentes={ausentes}
      rDisponivel={rDisponivel}
      onAtualizar={checkPackages}
      onInstalar={() => installMissing(ausentes)}
      modelosDoCartao={modelosDeEtiquetas(meta?.tags ?? [], modelos.porId)}
      pesos={pesos}
    />
  )
}

/** Ctrl+Enter runs and Ctrl+S saves the code, wherever the cursor is, unless something there has taken the key. */
function useLabKeys() {
  // The empty dependency list is enough, because the handler calls module functions and closes
  // over no props or state. salvarCopia, for one, reads the store when it is called.
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // metaKey stands for Command on a Mac. Alt is refused because AltGr can arrive as Ctrl+Alt,
      // and typing a character with it must not start anything.
      if (
        event.defaultPrevented ||
        isCovered() ||
        !(event.ctrlKey || event.metaKey) ||
        event.shiftKey ||
        event.altKey
      )
        return
      // With Caps Lock on, the letter is a capital.
      const action = { enter: executar, s: salvarCopia }[event.key.toLowerCase()]
      // Other combinations leave before preventDefault, so Ctrl+C and the like keep their usual
      // effect.
      if (!action) return
      // Keeps the browser from opening its own save dialog. This happens even when the code is
      // unchanged, in which case salvarCopia returns without saving.
      event.preventDefault()
      action()
    }
    // Listening on the window in the bubbling phase puts this after the handlers of the elements
    // inside, which is what makes the test of defaultPrevented work.
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [])
}
