/*
 * Shows one surface file from loading to the interactive scene. The viewer creates a view once and
 * hands it down through a provider; below it, Opened loads the file and decides between progress,
 * failure and the surface itself. The parts over and around the scene subscribe to small pieces of
 * the shared state, so moving the pointer renders the vertex texts anew without the whole bench.
 */
import { useRef, useState } from 'react'
import { Alert, baseName, number, useI18n, useReading } from '../../shell'
import { Bench, NotOpened, Opening, Scene, type Stage, useRereading } from '../kit'
import type { ViewerProps } from '../panel'
import { Controls, CopyButton } from './Controls'
import { rereadOverlay } from './files'
import { mountStage } from './stage'
import { createSurfaceView, isOtherSide, load, SurfaceProvider, useSurface, useSurfaceState } from './state'
import { Toolbar } from './Toolbar'
import { readingOf, valueText, verticesText } from './words'
import './surfaces.css'

/** Cortical surfaces, and what was measured on them. */
export function SurfaceViewer({ original, displayed }: ViewerProps) {
  // A converted surface is read through the file that it was converted from, and keeps that one's name.
  const [view] = useState(() => createSurfaceView(original))
  return (
    <SurfaceProvider value={view}>
      <Opened displayed={displayed} />
    </SurfaceProvider>
  )
}

function Opened({ displayed }: { displayed: boolean }) {
  const view = useSurface()
  const { t } = useI18n()
  // The load writes the mesh into the view's state, so the reading itself tells just how far it
  // got. Both error screens use again to start it once more.
  const [reading, again] = useReading(view.path, (_, ended) => load(view, ended))
  const isWhole = useSurfaceState((state) => state.malha !== null)
  const { path } = view
  if (reading.state === 'reading') {
    const text = t('superficie.carregando.detalhe', { arquivo: baseName(path) })
    return <Opening title={t('superficie.carregando.titulo')} text={text} />
  }
  if (reading.state === 'failed')
    return (
      <NotOpened title={t('superficie.erro.abrir')} reason={reading.reason} path={path} onRetry={again} />
    )
  // Reading can succeed and still leave no mesh in the state. This check has to come after the two
  // above, because the mesh is also missing while the file is being read.
  if (!isWhole)
    return (
      <NotOpened
        title={t('superficie.erro.malha_incompleta')}
        reason={t('superficie.erro.poucos_vertices')}
        path={path}
        onRetry={again}
      />
    )
  return <Surface displayed={displayed} />
}

function Surface({ displayed }: { displayed: boolean }) {
  const view = useSurface()
  const { t } = useI18n()
  // Filled by the scene once its stage is mounted. The alert reads it at the moment of the click,
  // so it does not matter that the ref is still empty on the first render.
  const stage = useRef<Stage>(null)
  const vertices = useSurfaceState((state) => state.malha?.vertexCount ?? 0)
  const added = useSurfaceState((state) => state.added)
  // Watches the files of the maps that were added by hand, whose paths are the keys of the record.
  // A map that comes with the surface and is not in that record is not read again here.
  useRereading(displayed, Object.keys(added), (path) => rereadOverlay(view, path))
  return (
    <div className="bench-view surfaces">
      <Toolbar />
      <Bench
        title={t('superficie.painel.controles')}
        aside={verticesText(vertices)}
        controls={<Controls />}
        least={250}
      >
        <EngineAlert onRetry={() => stage.current?.retry()} />
        <SideAlert />
        <FacesAlert />
        <Scene view={view} mountStage={mountStage} stage={stage} displayed={displayed}>
          <ViewName />
          <Reading />
        </Scene>
        <div className="keys">
          <span>{t('superficie.rodape.ajuda_1')}</span>
          <span>
            <kbd>Shift</kbd> {t('superficie.rodape.ajuda_2')}
          </span>
          <span className="spacer" />
          <CopyVertex />
        </div>
      </Bench>
    </div>
  )
}

function ViewName() {
  const { t } = useI18n()
  const vista = useSurfaceState((state) => state.vista)
  // No named view is chosen when vista is null, and the text for a free view stands in.
  return <span className="name">{t(`superficie.vista.${vista ?? 'livre'}`)}</span>
}

/** The vertex that the pointer met last, and its value. */
function Reading() {
  const view = useSurface()
  const { t } = useI18n()
  // The result is dropped on purpose: this subscription renders the component anew when another
  // vertex is met. The getState call below reads the state but does not follow it.
  useSurfaceState((state) => state.verticeSel)
  const overlay = useSurfaceState((state) => state.sobreposicao)
  const vertex = readingOf(view.getState())
  if (!vertex) return <span className="reading">{t('superficie.vertice.dica')}</span>
  // Tells apart two reasons for a missing value: an overlay lies on the surface but has none at
  // this vertex, or there is no overlay at all.
  const none = overlay ? 'superficie.vertice.sem_valor' : 'superficie.vertice.sem_sobreposicao'
  const [x, y, z] = vertex.place.map((part) => number(part, 1)) as [string, string, string]
  return (
    <span className="reading">
      {t('superficie.vertice.resumo', { indice: number(vertex.indice), x, y, z })}
      <b>{vertex.valor === null ? t(none) : (vertex.regiao ?? valueText(vertex))}</b>
    </span>
  )
}

function CopyVertex() {
  const hasVertex = useSurfaceState((state) => state.verticeSel !== null)
  // React renders nothing for false, so the button appears together with the first chosen vertex.
  return hasVertex && <CopyButton text="superficie.vertice.copiar" />
}

function EngineAlert({ onRetry }: { onRetry(): void }) {
  const { t } = useI18n()
  const aviso = useSurfaceState((state) => state.avisoMotor)
  const detalhe = useSurfaceState((state) => state.detalheMotor)
  if (!aviso) return null
  // A retry is offered for a lost context and for a failed buffer. Other warnings appear without
  // the button. The comparison is with text keys, so renaming one of them in the state has to be
  // followed here.
  const canRetry = aviso === 'superficie.motor.contexto_perdido' || aviso === 'superficie.gpu.buffer'
  return (
    <div className="bench-notice">
      <Alert
        kind="warning"
        title={t('superficie.motor.aviso_titulo')}
        onRetry={canRetry ? onRetry : undefined}
      >
        <p>{t(aviso)}</p>
        {detalhe && <p className="mono small">{detalhe}</p>}
        {aviso !== 'superficie.motor.sem_desenho' && (
          <p className="small">{t('superficie.motor.aviso_texto')}</p>
        )}
      </Alert>
    </div>
  )
}

function SideAlert() {
  const { t } = useI18n()
  const isWrong = useSurfaceState(isOtherSide)
  // The empty name keeps the selector's result a string while no overlay is chosen; it is not
  // displayed then unless isOtherSide holds.
  const mapa = useSurfaceState((state) => state.sobreposicao?.fonte.name ?? '')
  const lado = useSurfaceState((state) => state.sobreposicao?.fonte.hemisphere)
  if (!isWrong) return null
  return (
    <div className="bench-notice">
      <Alert kind="error" title={t('superficie.lado.titulo')}>
        {t(lado === 'direito' ? 'superficie.lado.direito' : 'superficie.lado.esquerdo', { mapa })}
      </Alert>
    </div>
  )
}

function FacesAlert() {
  const { t } = useI18n()
  // Without a mesh the count is undefined, which also differs from 0, so the warning appears just
  // for a loaded mesh that consists of points alone.
  const hasFaces = useSurfaceState((state) => state.malha?.faceCount !== 0)
  if (hasFaces) return null
  return (
    <div className="bench-notice">
      <Alert kind="warning" title={t('superficie.sem_faces.titulo')}>
        {t('superficie.sem_faces.texto')}
      </Alert>
    </div>
  )
}
