/*
 * Draws the controls of three cutting planes, one row for each axis. Neither component keeps state
 * of its own: both read the solid's state through useSolid, and what the user changes goes back by
 * setState for the section and by setClip for a row. The rows are drawn while the main switch is
 * on. That switch writes cortesAtivos alone, whereas the reset button puts NO_CLIPS in place of
 * all the clips at once.
 */
import { Button, IconButton, Switch, useI18n } from '../../shell'
import { length } from '../kit'
import { useView } from '../planes/view'
import { NO_CLIPS, setClip, solidOf, useSolid } from './state'

/**
 * The place in this list is the axis number that picks the entry in clips and in extensao, so the
 * order has to stay x, y, z. The name goes into the key and the label.
 */
const AXES = ['x', 'y', 'z'] as const

/** Planes that lay the inside open. */
export function ClipSection() {
  const view = useView()
  const { t } = useI18n()
  const active = useSolid((state) => state.cortesAtivos)
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.corte.titulo')}</h3>
        <span className="spacer" />
        {active && (
          <Button size="sm" variant="subtle" onClick={() => solidOf(view).setState({ clips: NO_CLIPS })}>
            {t('volume3d.corte.reiniciar')}
          </Button>
        )}
        <Switch
          label={t('volume3d.corte.ativar')}
          title={t('volume3d.corte.dica')}
          checked={active}
          onChange={(cortesAtivos) => solidOf(view).setState({ cortesAtivos })}
        />
      </div>
      {active && AXES.map((name, axis) => <ClipPlane key={name} name={name} axis={axis} />)}
    </section>
  )
}

/**
 * pos is a fraction of the extent, not a length: 0.25 on an extent of 200 mm is shown as 50 of
 * 200.
 */
function ClipPlane({ name, axis }: { name: (typeof AXES)[number]; axis: number }) {
  const view = useView()
  const { t } = useI18n()
  const { isOn, isInverted, pos } = useSolid((state) => state.clips[axis]!)
  // Undefined until preparado is there. The row then shows a dash for the millimetres, but its
  // controls work all the same.
  const extent = useSolid((state) => state.preparado?.extensao[axis])
  const plane = t(`volume3d.corte.eixo_${name}`)
  return (
    <div className="line cut-plane">
      <label className="choice">
        <input
          type="checkbox"
          checked={isOn}
          onChange={({ target }) => setClip(view, axis, { isOn: target.checked })}
        />
        {plane}
      </label>
      <input
        className="slider"
        type="range"
        aria-label={plane}
        min={0}
        max={1}
        step={0.005}
        value={pos}
        disabled={!isOn}
        onChange={({ target }) => setClip(view, axis, { pos: target.valueAsNumber })}
      />
      <span>
        {extent === undefined
          ? '—'
          : t('volume3d.corte.posicao', { mm: length(pos * extent, 1), total: length(extent, 0) })}
      </span>
      <IconButton
        size="sm"
        title={t('volume3d.corte.inverter')}
        pressed={isInverted}
        onClick={() => setClip(view, axis, { isInverted: !isInverted })}
      >
        ↔
      </IconButton>
    </div>
  )
}
