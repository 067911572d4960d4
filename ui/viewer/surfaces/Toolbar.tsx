/*
 * Draws the row of tools above a surface: a summary of the mesh, then the buttons for views,
 * turning, zoom, rotation, mirroring, fit and reset. The buttons change nothing here: they pass
 * the shared view to functions of the state and gpu modules, or call actions of the viewport
 * store. What they change comes back through store subscriptions, which mark the chosen view and
 * the running turn.
 */
import { useStore } from 'zustand'
import { Tag, useI18n } from '../../shell'
import { VISTAS, zoomBy } from '../gpu'
import { BodyTools, descreverViewport } from '../kit'
import { ajustar, aplicarVista, reiniciar, toggleTurning, useSurface, useSurfaceState } from './state'
import { FORMAT_NAMES, facesText, verticesText } from './words'

export function Toolbar() {
  const view = useSurface()
  const { t } = useI18n()
  const vista = useSurfaceState((state) => state.vista)
  const turning = useSurfaceState((state) => state.girandoAuto)
  // Read once without subscribing, because just the actions are wanted here. Panning or zooming
  // therefore does not redraw the whole toolbar; the zoom text subscribes for itself.
  const { espelharH, espelharV, girarDireita } = view.viewport.getState()
  return (
    <div className="tools">
      <Summary />
      <div className="wrap">
        <BodyTools
          views={{
            label: t('superficie.vista.grupo'),
            all: VISTAS.map((id) => ({
              id,
              text: t(`superficie.vista.${id}.inicial`),
              name: t(`superficie.vista.${id}`),
            })),
            chosen: vista,
            // The view goes along as an argument because these functions are plain ones and cannot
            // read it from the React context.
            onChoose: (id) => aplicarVista(view, id),
          }}
          turning={{
            isOn: turning,
            start: t('superficie.acao.girar_auto'),
            stop: t('superficie.acao.parar_rotacao'),
            blocked: t('superficie.acao.rotacao_bloqueada'),
            onToggle: () => toggleTurning(view),
          }}
          zoom={{
            reduce: t('superficie.acao.reduzir'),
            enlarge: t('superficie.acao.ampliar'),
            now: <Zoom />,
            onReduce: () => zoomBy(view, 'afastar'),
            onEnlarge: () => zoomBy(view, 'aproximar'),
          }}
          rotate={{ title: t('superficie.acao.girar_plano'), onPress: girarDireita }}
          mirrorAcross={{ title: t('superficie.acao.espelhar_h'), onPress: espelharH }}
          mirrorUpright={{ title: t('superficie.acao.espelhar_v'), onPress: espelharV }}
          fit={{
            text: t('superficie.acao.ajustar'),
            title: t('superficie.acao.ajustar_titulo'),
            onPress: () => ajustar(view),
          }}
          reset={{
            text: t('superficie.acao.reiniciar'),
            title: t('superficie.acao.reiniciar_titulo'),
            onPress: () => reiniciar(view),
          }}
        />
      </div>
    </div>
  )
}

function Summary() {
  const { t } = useI18n()
  const malha = useSurfaceState((state) => state.malha)
  // Must stay below the hooks, which React needs to run in the same order on each render, with or
  // without a mesh.
  if (!malha) return null
  const { vertexCount, faceCount, format, hemisphere } = malha
  return (
    <div>
      <span className="heading">
        {t('superficie.barra.malha', { vertices: verticesText(vertexCount), faces: facesText(faceCount) })}
      </span>
      {format !== 'desconhecido' && <Tag>{FORMAT_NAMES[format]}</Tag>}
      {hemisphere !== 'desconhecido' && <Tag>{t(`superficie.hemisferio.${hemisphere}`)}</Tag>}
    </div>
  )
}

function Zoom() {
  const { t } = useI18n()
  // The viewport is a store of its own beside the surface state, so it needs its own subscription.
  // Kept in this small component, a zoom step renders one span anew.
  const viewport = useStore(useSurface().viewport, (state) => state.viewport)
  return (
    <span className="zoom" title={t('superficie.acao.escala_titulo')}>
      {descreverViewport(viewport)}
    </span>
  )
}
