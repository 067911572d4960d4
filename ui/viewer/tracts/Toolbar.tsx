import { useStore } from 'zustand'
import { Button, Group, IconButton, number, Tag, tn, useI18n, useOneAtATime } from '../../shell'
import { VISTAS, zoomBy } from '../gpu'
import { Choice, descreverViewport } from '../kit'
import { capturarVista } from './figure'
import { ajustar, aplicarVista, reiniciar, useTract, useTractState } from './state'
import { useChosen, useFormat, useSampling } from './words'

export function Toolbar() {
  const view = useTract()
  const { t } = useI18n()
  const vista = useTractState((state) => state.vista)
  return (
    <div className="tools">
      <div>
        <Summary />
        <span className="spacer" />
        <FigureButton />
      </div>
      <div className="wrap">
        <Group label={t('tratos.vista.grupo')}>
          {VISTAS.map((id) => (
            <Choice
              key={id}
              chosen={id === vista}
              title={t(`tratos.vista.${id}`)}
              onClick={() => aplicarVista(view, id)}
            >
              {t(`tratos.vista.${id}_curta`)}
            </Choice>
          ))}
        </Group>
        <span className="divider" />
        <Lying />
        <Button
          size="sm"
          variant="subtle"
          icon="⤢"
          title={t('tratos.acao.ajustar_titulo')}
          onClick={() => ajustar(view)}
        >
          {t('tratos.acao.ajustar')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('tratos.acao.reiniciar_titulo')}
          onClick={() => reiniciar(view)}
        >
          {t('tratos.acao.reiniciar')}
        </Button>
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
  if (!buffers) return null
  const { nFeixes, nPontos, selecao } = buffers
  return (
    <>
      <span className="heading">
        {t('tratos.barra.resumo', {
          feixes: tn('tratos.feixes', nFeixes, { n: number(nFeixes) }),
          pontos: tn('tratos.pontos', nPontos, { n: number(nPontos) }),
        })}
      </span>
      <Tag>{formato}</Tag>
      <Tag variant={selecao.decimado ? 'warn' : 'ok'} title={t('tratos.decimacao.titulo')}>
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

/** How the picture lies in its view. */
function Lying() {
  const view = useTract()
  const { t } = useI18n()
  const viewport = useStore(view.viewport, (state) => state.viewport)
  const { espelharH, girarDireita } = view.viewport.getState()
  return (
    <>
      <Group>
        <IconButton size="sm" title={t('tratos.acao.reduzir')} onClick={() => zoomBy(view, 'afastar')}>
          −
        </IconButton>
        <span className="zoom">{descreverViewport(viewport)}</span>
        <IconButton size="sm" title={t('tratos.acao.ampliar')} onClick={() => zoomBy(view, 'aproximar')}>
          +
        </IconButton>
      </Group>
      <Group>
        <IconButton size="sm" title={t('tratos.acao.espelhar_h')} onClick={espelharH}>
          ↔
        </IconButton>
        <IconButton size="sm" title={t('tratos.acao.girar_plano')} onClick={girarDireita}>
          ⟳
        </IconButton>
      </Group>
    </>
  )
}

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
