import { Button, Group, IconButton, number, useI18n } from '../../shell'
import { VISTAS } from '../gpu'
import { Choice } from '../kit'
import { useView, useViewState } from '../planes/view'
import { ajustar, alternarRotacao, aplicarVista, reiniciarCamera, solidOf, useSolid, zoomBy } from './state'
import { useReducedMotion } from './useReducedMotion'

const MODES = ['composicao', 'mip', 'minip'] as const

/** The toolbar's second line while the solid is on display. */
export function SolidTools() {
  const view = useView()
  const { t } = useI18n()
  const mode = useSolid((state) => state.modo)
  const vista = useSolid((state) => state.vista)
  return (
    <div className="wrap">
      <Heading />
      <span className="divider" />
      <Group label={t('volume3d.modo.grupo_aria')}>
        {MODES.map((modo) => (
          <Choice
            key={modo}
            chosen={modo === mode}
            title={t(`volume3d.modo.${modo}_dica`)}
            onClick={() => solidOf(view).setState({ modo })}
          >
            {t(`volume3d.modo.${modo}`)}
          </Choice>
        ))}
      </Group>
      <span className="divider" />
      <Group label={t('volume3d.vista.grupo')}>
        {VISTAS.map((id) => (
          <Choice
            key={id}
            chosen={id === vista}
            title={t(`volume3d.vista.${id}`)}
            onClick={() => aplicarVista(view, id)}
          >
            {t(`volume3d.vista.${id}_curta`)}
          </Choice>
        ))}
      </Group>
      <span className="divider" />
      <AutoTurn />
      <Zoom />
      <Button
        size="sm"
        variant="subtle"
        icon="⤢"
        title={t('volume3d.acao.ajustar_dica')}
        onClick={() => ajustar(view)}
      >
        {t('volume3d.acao.ajustar')}
      </Button>
      <Button
        size="sm"
        variant="subtle"
        title={t('volume3d.acao.reiniciar_dica')}
        onClick={() => reiniciarCamera(view)}
      >
        {t('volume3d.acao.reiniciar')}
      </Button>
      <span className="spacer" />
      <PanelButton />
    </div>
  )
}

function Heading() {
  const { t } = useI18n()
  const grade = useSolid((state) => state.preparado?.grade)
  return (
    <span className="focus-plane roomy">
      <b>{t('volume3d.barra.titulo')}</b>{' '}
      <span className="faint grid-size">
        {grade
          ? t('volume3d.barra.grade', { x: grade[0], y: grade[1], z: grade[2] })
          : t('estado.carregando')}
      </span>
    </span>
  )
}

function AutoTurn() {
  const view = useView()
  const { t } = useI18n()
  const turning = useSolid((state) => state.girandoAuto)
  const reduced = useReducedMotion()
  const title = reduced ? 'rotacao_bloqueada' : turning ? 'parar_rotacao' : 'girar_auto'
  return (
    <IconButton
      size="sm"
      title={t(`volume3d.acao.${title}`)}
      disabled={reduced}
      onClick={() => alternarRotacao(view)}
    >
      {turning ? '⏸' : '▶'}
    </IconButton>
  )
}

function Zoom() {
  const view = useView()
  const { t } = useI18n()
  const zoom = useSolid((state) => state.zoom)
  return (
    <Group>
      <IconButton size="sm" title={t('volume3d.acao.reduzir')} onClick={() => zoomBy(view, 1 / 1.2)}>
        −
      </IconButton>
      <span className="zoom">{number(100 * zoom)}%</span>
      <IconButton size="sm" title={t('volume3d.acao.ampliar')} onClick={() => zoomBy(view, 1.2)}>
        +
      </IconButton>
    </Group>
  )
}

function PanelButton() {
  const view = useView()
  const { t } = useI18n()
  const open = useViewState((state) => state.sideOpen)
  return (
    <IconButton
      size="sm"
      title={t(open ? 'volume3d.acao.painel_fechar' : 'volume3d.acao.painel_abrir')}
      onClick={() => view.setState({ sideOpen: !open })}
    >
      {open ? '⟩' : '⟨'}
    </IconButton>
  )
}
