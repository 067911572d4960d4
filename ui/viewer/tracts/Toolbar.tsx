/*
 * Renders the bar above the tract: a summary of what is drawn, the button for saving a figure, and
 * the tools for view, zoom, turning and mirroring. The tools work on the view through functions
 * from the state, or on its viewport, which is a store of its own. `Zoom` is a separate component
 * so that it alone follows the viewport, while the rest of the bar listens to the tract's state.
 */
import { useStore } from 'zustand'
import { Button, number, Tag, tn, useI18n, useOneAtATime } from '../../shell'
import { VISTAS, zoomBy } from '../gpu'
import { BodyTools, descreverViewport } from '../kit'
import { capturarVista } from './figure'
import { ajustar, aplicarVista, reiniciar, useTract, useTractState } from './state'
import { isPartial, useChosen, useFormat, useSampling } from './words'

export function Toolbar() {
  const view = useTract()
  const { t } = useI18n()
  const vista = useTractState((state) => state.vista)
  // Taken with `getState`, without subscribing, because only actions are needed here. Subscribing
  // would rerender the whole bar with each movement of the viewport.
  const { espelharH, girarDireita } = view.viewport.getState()
  // Every id in `VISTAS` needs two texts, the full name and a short one ending in `_curta`. A
  // further view therefore also needs both of them among the translations.
  return (
    <div className="tools">
      <div>
        <Summary />
        <span className="spacer" />
        <FigureButton />
      </div>
      <div className="wrap">
        <BodyTools
          views={{
            label: t('tratos.vista.grupo'),
            all: VISTAS.map((id) => ({
              id,
              text: t(`tratos.vista.${id}_curta`),
              name: t(`tratos.vista.${id}`),
            })),
            chosen: vista,
            onChoose: (id) => aplicarVista(view, id),
          }}
          zoom={{
            reduce: t('tratos.acao.reduzir'),
            enlarge: t('tratos.acao.ampliar'),
            now: <Zoom />,
            onReduce: () => zoomBy(view, 'afastar'),
            onEnlarge: () => zoomBy(view, 'aproximar'),
          }}
          rotate={{ title: t('tratos.acao.girar_plano'), onPress: girarDireita }}
          mirrorAcross={{ title: t('tratos.acao.espelhar_h'), onPress: espelharH }}
          fit={{
            text: t('tratos.acao.ajustar'),
            title: t('tratos.acao.ajustar_titulo'),
            onPress: () => ajustar(view),
          }}
          reset={{
            text: t('tratos.acao.reiniciar'),
            title: t('tratos.acao.reiniciar_titulo'),
            onPress: () => reiniciar(view),
          }}
        />
      </div>
    </div>
  )
}

function Summary() {
  const { t } = useI18n()
  const buffers = useTractState((state) => state.buffers)
  const formato = useFormat()
  const sampling = useSampling()
  const chosen = useChosen()
  // Colours the sampling tag as a warning when what is drawn is not the whole.
  const partial = useTractState(isPartial)
  // Until buffers exist the summary stays empty, while the buttons beside it are rendered already.
  // The return has to follow the hooks above.
  if (!buffers) return null
  // These count what is in the buffers. Each goes to `tn` twice, as a bare number and as formatted
  // text.
  const { nFeixes, nPontos } = buffers
  return (
    <>
      <span className="heading">
        {t('tratos.barra.resumo', {
          feixes: tn('tratos.feixes', nFeixes, { n: number(nFeixes) }),
          pontos: tn('tratos.pontos', nPontos, { n: number(nPontos) }),
        })}
      </span>
      <Tag>{formato}</Tag>
      <Tag variant={partial ? 'warn' : 'ok'} title={t('tratos.decimacao.titulo')}>
        {sampling}
      </Tag>
      {chosen !== null && (
        <Tag variant="mod exact" title={t('tratos.regioes.titulo')}>
          {chosen}
        </Tag>
      )}
    </>
  )
}

function Zoom() {
  // Follows the viewport's own store, so the text keeps up with zooming, whichever control caused
  // it.
  const viewport = useStore(useTract().viewport, (state) => state.viewport)
  return <span className="zoom">{descreverViewport(viewport)}</span>
}

/**
 * Starts the same capture as the button in the side panel, and is likewise disabled where there is
 * no WebGL.
 */
function FigureButton() {
  const view = useTract()
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  const disabled = useTractState((state) => state.motor === 'sem-webgl')
  return (
    <Button
      size="sm"
      variant="subtle"
      icon="📷"
      title={t('tratos.captura.dica')}
      loading={busy}
      disabled={disabled}
      onClick={() => run(() => capturarVista(view))}
    >
      {t('tratos.captura.botao')}
    </Button>
  )
}
