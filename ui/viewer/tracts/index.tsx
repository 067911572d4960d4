/*
 * Shows one tract file, from reading it to the stage with its controls. The outer component
 * creates the view and provides it to everything below, which reads it through hooks. The middle
 * one loads the file and shows progress, failure or an empty file in place of the stage. Only once
 * there are streamlines does the bench mount, with the scene, the small captions over it and a
 * notice about the drawing engine.
 */
import { useEffect, useRef, useState } from 'react'
import type { TextKey } from '../../../shared/i18n'
import { Alert, baseName, classes, number, tn, useI18n, useReading } from '../../shell'
import { Bench, NotOpened, Opening, Scene, type Stage, useRereading } from '../kit'
import type { ViewerProps } from '../panel'
import { Controls } from './Controls'
import { followMasks, rereadMask } from './regions'
import { mountStage } from './stage'
import { createTractView, load, TractProvider, useTract, useTractState } from './state'
import { Toolbar } from './Toolbar'
import { isPartial, MOTOR_LABEL, useChosen, useSampling } from './words'
import './tracts.css'

/** Fibre tracts in space. */
export function TractViewer({ path, displayed, resting }: ViewerProps) {
  // The initializer runs on the first render alone, so one view lasts as long as the component.
  // Another path needs a new mount, for instance through a key.
  const [view] = useState(() => createTractView(path))
  // What followMasks returns becomes the effect's cleanup, so it has to be a function that stops
  // the following, or nothing.
  useEffect(() => followMasks(view), [view])
  return (
    <TractProvider value={view}>
      <Opened displayed={displayed} resting={resting} />
    </TractProvider>
  )
}

/**
 * Needs the provider above it. The order of the checks matters: reading and failure come before
 * emptiness, which is judged by the buffers of a load.
 */
function Opened({ displayed, resting }: Pick<ViewerProps, 'displayed' | 'resting'>) {
  const view = useTract()
  const { t } = useI18n()
  const tetoPontos = useTractState((state) => state.tetoPontos)
  // While nobody needs it for long, it is only on the disk.
  const isAway = resting && !displayed
  // The point ceiling serves as the key of the reading, so another ceiling asks for another load.
  // Null stands for no reading wanted: resting and not displayed gives null, while resting but
  // displayed still gives the ceiling.
  const [reading, again] = useReading(isAway ? null : `${tetoPontos}`, (_, ended) => load(view, ended))
  // The info can be there before the points are, which tells the two progress texts apart.
  const isCounted = useTractState((state) => state.info !== null)
  // Without buffers the comparison is with undefined and gives false, so a file not yet loaded
  // doesn't count as empty.
  const isEmpty = useTractState(({ buffers }) => buffers?.nFeixes === 0)
  const arquivo = baseName(view.path)
  if (reading.state === 'reading') {
    const text = t(`tratos.carregando.${isCounted ? 'pontos' : 'resumo'}`, { arquivo })
    return <Opening title={t('tratos.carregando.titulo')} text={text} />
  }
  if (reading.state === 'failed')
    return (
      <NotOpened title={t('tratos.erro.abrir')} reason={reading.reason} path={view.path} onRetry={again} />
    )
  if (isEmpty) {
    return (
      <div className="bench-notice">
        <Alert kind="warning" title={t('tratos.erro.vazio_titulo')}>
          {t('tratos.erro.vazio_texto', { arquivo })}
        </Alert>
      </div>
    )
  }
  return <Tracts displayed={displayed} />
}

function Tracts({ displayed }: { displayed: boolean }) {
  const view = useTract()
  const { t } = useI18n()
  // Shared by two children: the scene receives it as its stage, and the engine notice calls retry
  // through it. The optional call does nothing while no stage is mounted.
  const stage = useRef<Stage>(null)
  const shown = useTractState((state) => state.buffers?.nFeixes ?? 0)
  // Undefined unless the mask came from a file. In that case the list below is empty and names
  // nothing to reread.
  const labels = useTractState((state) => state.mascaraDeArquivo?.chave)
  useRereading(displayed, labels ? [labels] : [], () => rereadMask(view))
  return (
    <div className="bench-view tracts">
      <Toolbar />
      <Bench
        title={t('tratos.painel.controles')}
        aside={tn('tratos.feixes', shown, { n: number(shown) })}
        controls={<Controls />}
      >
        <EngineAlert onRetry={() => stage.current?.retry()} />
        <Scene view={view} mountStage={mountStage} stage={stage} displayed={displayed}>
          <span className="name">
            <Sampling />
            <Strays />
            <Chosen />
          </span>
          <Drawn />
        </Scene>
        <div className="keys">
          <span>{t('tratos.rodape.ajuda_1')}</span>
          <span>
            <kbd>Shift</kbd> {t('tratos.rodape.ajuda_2')}
          </span>
          <span className="spacer" />
          <Budget />
        </div>
      </Bench>
    </div>
  )
}

/**
 * The ceiling that loading was asked to keep to, not the number of points on display.
 */
function Budget() {
  const { t } = useI18n()
  const pontos = useTractState((state) => state.tetoPontos)
  return <span>{t('tratos.rodape.orcamento', { pontos: number(pontos) })}</span>
}

/**
 * A null vista means that no named view applies, and is worded as the free one.
 */
function Drawn() {
  const { t } = useI18n()
  const vista = useTractState((state) => state.vista)
  const motor = useTractState((state) => state.motor)
  return (
    <div className="read">
      <span>{t(`tratos.vista.${vista ?? 'livre'}`)}</span>
      <span>{t(MOTOR_LABEL[motor])}</span>
    </div>
  )
}

function Sampling() {
  const text = useSampling()
  return <span className={classes(useTractState(isPartial) && 'warn')}>{text}</span>
}

/**
 * Renders nothing for zero as well as for missing buffers.
 */
function Strays() {
  const { tn } = useI18n()
  const strays = useTractState((state) => state.buffers?.caixa.strays)
  return strays ? <span className="warn">{tn('tratos.longe', strays, { n: number(strays) })}</span> : null
}

/**
 * Null means no choice to tell of. In a decimated file a note is added that the choice concerns
 * the sample only. The hooks stay above the early return, as React needs them in the same order on
 * each render.
 */
function Chosen() {
  const { t } = useI18n()
  const text = useChosen()
  const decimado = useTractState((state) => state.buffers?.selecao.decimado)
  if (text === null) return null
  return <span className="chosen">{decimado ? `${text} · ${t('tratos.regioes.palco_amostra')}` : text}</span>
}

function EngineAlert({ onRetry }: { onRetry(): void }) {
  const { t } = useI18n()
  const motor = useTractState((state) => state.motor)
  const aviso = useTractState((state) => state.avisoMotor)
  const detalhe = useTractState((state) => state.detalheMotor)
  if (!aviso) return null
  // Only a lost context or a lack of memory offers a retry; other notices come without the button.
  const canRetry = aviso === 'tratos.motor.contexto_perdido' || aviso === 'tratos.motor.sem_memoria'
  return (
    <div className="bench-notice">
      <Alert
        kind={motor === 'sem-webgl' ? 'error' : 'warning'}
        title={t('tratos.motor.aviso_titulo')}
        onRetry={canRetry ? onRetry : undefined}
      >
        <p>{t(aviso)}</p>
        {detalhe && (
          <p className="mono small">{detalhe.startsWith('tratos.') ? t(detalhe as TextKey) : detalhe}</p>
        )}
        <p>{t('tratos.motor.aviso_texto', { motor: t(MOTOR_LABEL[motor]) })}</p>
      </Alert>
    </div>
  )
}
