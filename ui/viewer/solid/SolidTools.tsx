/*
 * Draws the toolbar for the solid: the mode, the fixed views, rotation, zoom, fit, reset and a
 * button for the side panel. The bar keeps no state; what it shows is read from the stores, and a
 * press either sets a field or calls a camera function with the view. BodyTools gets the texts,
 * current values and callbacks for the middle part. Heading, Zoom and PanelButton subscribe on
 * their own, so a change of zoom alone doesn't draw the whole bar again.
 */
import { Group, IconButton, number, useI18n } from '../../shell'
import { VISTAS } from '../gpu'
import { BodyTools, Choice } from '../kit'
import { useView, useViewState } from '../planes/view'
import { ajustar, aplicarVista, reiniciarCamera, solidOf, toggleRotation, useSolid, zoomBy } from './state'

/**
 * Each entry is the value stored in modo and also part of two translation keys, the name and its
 * _dica. The transfer section compares modo with 'composicao', so that spelling matters beyond the
 * toolbar.
 */
const MODES = ['composicao', 'mip', 'minip'] as const

/** The toolbar's second line while the solid is on display. */
export function SolidTools() {
  const view = useView()
  const { t } = useI18n()
  const mode = useSolid((state) => state.modo)
  const vista = useSolid((state) => state.vista)
  const turning = useSolid((state) => state.girandoAuto)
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
      <BodyTools
        views={{
          label: t('volume3d.vista.grupo'),
          all: VISTAS.map((id) => ({
            ...{ id, text: t(`volume3d.vista.${id}_curta`), name: t(`volume3d.vista.${id}`) },
          })),
          chosen: vista,
          // Nothing is marked here: the highlighted view follows the vista field of the state.
          onChoose: (id) => aplicarVista(view, id),
        }}
        turning={{
          isOn: turning,
          start: t('volume3d.acao.girar_auto'),
          stop: t('volume3d.acao.parar_rotacao'),
          blocked: t('volume3d.acao.rotacao_bloqueada'),
          onToggle: () => toggleRotation(view),
        }}
        zoom={{
          reduce: t('volume3d.acao.reduzir'),
          enlarge: t('volume3d.acao.ampliar'),
          now: <Zoom />,
          // The two factors are reciprocal, so that one press of each cancels out: 1.2 times 1/1.2
          // is 1, whereas 1.2 times 0.8 would be 0.96.
          onReduce: () => zoomBy(view, 1 / 1.2),
          onEnlarge: () => zoomBy(view, 1.2),
        }}
        fit={{
          text: t('volume3d.acao.ajustar'),
          title: t('volume3d.acao.ajustar_dica'),
          onPress: () => ajustar(view),
        }}
        reset={{
          text: t('volume3d.acao.reiniciar'),
          title: t('volume3d.acao.reiniciar_dica'),
          onPress: () => reiniciarCamera(view),
        }}
      />
      <span className="spacer" />
      <PanelButton />
    </div>
  )
}

function Heading() {
  const { t } = useI18n()
  // The grid of the prepared texture, not the volume's dims. While it is undefined the heading
  // says that loading is under way.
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

function Zoom() {
  // A factor, shown as a percentage: 1.2 reads as 120%.
  const zoom = useSolid((state) => state.zoom)
  return <span className="zoom">{number(100 * zoom)}%</span>
}

function PanelButton() {
  const view = useView()
  const { t } = useI18n()
  // sideOpen is kept in the view's own store and not in the solid's, which is why the write below
  // goes to view.setState.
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
