import { useStore } from 'zustand'
import { Button, Group, IconButton, Tag, useI18n } from '../../shell'
import { VISTAS, zoomBy } from '../gpu'
import { Choice, descreverViewport } from '../kit'
import { ajustar, aplicarVista, reiniciar, toggleTurning, useSurface, useSurfaceState } from './state'
import { FORMATO, facesText, verticesText } from './words'

export function Toolbar() {
  const view = useSurface()
  const { t } = useI18n()
  const vista = useSurfaceState((state) => state.vista)
  const turning = useSurfaceState((state) => state.girandoAuto)
  return (
    <div className="tools">
      <Summary />
      <div className="wrap">
        <Group label={t('superficie.vista.grupo')}>
          {VISTAS.map((id) => (
            <Choice
              key={id}
              chosen={id === vista}
              aria-label={t(`superficie.vista.${id}`)}
              title={t(`superficie.vista.${id}`)}
              onClick={() => aplicarVista(view, id)}
            >
              {t(`superficie.vista.${id}.inicial`)}
            </Choice>
          ))}
        </Group>
        <span className="divider" />
        <IconButton
          size="sm"
          title={t(turning ? 'superficie.acao.parar_rotacao' : 'superficie.acao.girar_auto')}
          onClick={() => toggleTurning(view)}
        >
          {turning ? '⏸' : '▶'}
        </IconButton>
        <Lying />
        <Button
          size="sm"
          variant="subtle"
          icon="⤢"
          title={t('superficie.acao.ajustar_titulo')}
          onClick={() => ajustar(view)}
        >
          {t('superficie.acao.ajustar')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('superficie.acao.reiniciar_titulo')}
          onClick={() => reiniciar(view)}
        >
          {t('superficie.acao.reiniciar')}
        </Button>
      </div>
    </div>
  )
}

function Summary() {
  const { t } = useI18n()
  const malha = useSurfaceState((state) => state.malha)
  if (!malha) return null
  const { vertexCount, faceCount, format, hemisphere } = malha
  return (
    <div>
      <span className="heading">
        {t('superficie.barra.malha', { vertices: verticesText(vertexCount), faces: facesText(faceCount) })}
      </span>
      {format !== 'desconhecido' && <Tag>{FORMATO[format]}</Tag>}
      {hemisphere !== 'desconhecido' && <Tag>{t(`superficie.hemisferio.${hemisphere}`)}</Tag>}
    </div>
  )
}

/** How the picture lies in its view. */
function Lying() {
  const view = useSurface()
  const { t } = useI18n()
  const viewport = useStore(view.viewport, (state) => state.viewport)
  const { espelharH, espelharV, girarDireita } = view.viewport.getState()
  return (
    <>
      <Group>
        <IconButton size="sm" title={t('superficie.acao.reduzir')} onClick={() => zoomBy(view, 'afastar')}>
          −
        </IconButton>
        <span className="zoom" title={t('superficie.acao.escala_titulo')}>
          {descreverViewport(viewport)}
        </span>
        <IconButton size="sm" title={t('superficie.acao.ampliar')} onClick={() => zoomBy(view, 'aproximar')}>
          +
        </IconButton>
      </Group>
      <Group>
        <IconButton size="sm" title={t('superficie.acao.girar_plano')} onClick={girarDireita}>
          ⟳
        </IconButton>
        <IconButton size="sm" title={t('superficie.acao.espelhar_h')} onClick={espelharH}>
          ↔
        </IconButton>
        <IconButton size="sm" title={t('superficie.acao.espelhar_v')} onClick={espelharV}>
          ↕
        </IconButton>
      </Group>
    </>
  )
}
