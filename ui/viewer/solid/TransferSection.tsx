/*
 * Joins the curve editor to the solid's state, with the preset list above it and the settings of
 * the selected point below. Edits in the editor and in Point both end in editarPontos with a whole
 * new list, and the two share the selection through pontoSel. Positions on the curve run from 0 to
 * 1 across the window, so the same points stand for other values once the window moves. The last
 * part depends on the mode: a gain for 'composicao', a colour switch for the rest.
 */
import { useId, useMemo } from 'react'
import { Button, number, Select, Switch, sci, useI18n } from '../../shell'
import { limitText, Slider } from '../kit'
import { useView, useViewState } from '../planes/view'
import { withChange, withoutPoint } from './curve'
import { EditorTransferencia } from './EditorTransferencia'
import { PREDEFINICOES, pareceTC } from './presets'
import { choosePreset, editarPontos, solidOf, useSolid } from './state'
import { calcularHistograma } from './transfer'

/** Which tissue is seen, and in which colour. */
export function TransferSection() {
  const view = useView()
  const { t } = useI18n()
  const { low, high } = useSolid((state) => state.janela)
  const { data } = useViewState((state) => state.frame)
  // Dragging a point draws this section again on each move, because pontos changes. The memo keeps
  // the histogram until the data or the window does.
  const histograma = useMemo(() => calcularHistograma(data, low, high), [data, low, high])
  // The id ends up inside url(#...), so anything but word characters and hyphens is taken out:
  // ':r1:' becomes 'rampar1'.
  const idRampa = `rampa${useId().replace(/[^\w-]/g, '')}`
  // More hooks are called within the markup below. They have to run on every draw, so the one for
  // curvaPropria must stay to the left of its &&, where it can't be skipped.
  const isProjection = useSolid((state) => state.modo !== 'composicao')
  return (
    <section>
      <h3>{t('volume3d.transferencia.titulo')}</h3>
      <Preset />
      <EditorTransferencia
        pontos={useSolid((state) => state.pontos)}
        aoMudar={(pontos) => editarPontos(view, pontos)}
        selecionado={useSolid((state) => state.pontoSel)}
        aoSelecionar={(pontoSel) => solidOf(view).setState({ pontoSel })}
        histograma={histograma}
        idRampa={idRampa}
        t={t}
      />
      <div className="ends">
        <span>{limitText(low, view.volume)}</span>
        <span>{limitText(high, view.volume)}</span>
      </div>
      <p className="small faint">{t('volume3d.transferencia.dica')}</p>
      {/* Above the curve it would push that from under the pointer that draws it. */}
      {useSolid((state) => state.curvaPropria) && (
        <p className="small faint">{t('volume3d.transferencia.personalizada')}</p>
      )}
      <Point />
      {isProjection ? <Extreme /> : <Gain />}
    </section>
  )
}

function Preset() {
  const view = useView()
  const { t } = useI18n()
  // Presets with hu get an extra word in the list when the volume doesn't pass for CT. They can
  // still be chosen.
  const isCt = pareceTC(view.volume.stats)
  return (
    <Select
      label={t('volume3d.transferencia.predefinicao_aria')}
      value={useSolid((state) => state.predefinicao)}
      options={PREDEFINICOES.map(({ id, chave, hu }) => [
        id,
        hu && !isCt ? `${t(chave)} ${t('volume3d.pre.relativa')}` : t(chave),
      ])}
      onChange={(id) => choosePreset(view, id)}
    />
  )
}

/** The selected one. */
function Point() {
  const view = useView()
  const { t } = useI18n()
  const points = useSolid((state) => state.pontos)
  const selected = useSolid((state) => state.pontoSel)
  // Turns the point's position back into a value of the volume: in a window from -100 to 300,
  // position 0.5 reads as 100.
  const { low, high } = useSolid((state) => state.janela)
  // A selection of null and an id that is no longer in the list both find nothing, and the row is
  // left out.
  const point = points.find(({ id }) => id === selected)
  if (!point) return null
  return (
    <div className="point">
      <input
        type="color"
        aria-label={t('volume3d.transferencia.cor')}
        value={point.cor}
        onChange={({ target: { value: cor } }) => editarPontos(view, withChange(points, point.id, { cor }))}
      />
      <span>
        {t('volume3d.transferencia.ponto', {
          intensidade: sci(low + point.posicao * (high - low)),
          opacidade: number(100 * point.opacidade),
        })}
      </span>
      <span className="spacer" />
      <Button
        size="sm"
        variant="subtle"
        disabled={points.length <= 2}
        onClick={() => {
          // The disabled state of the button keeps the same minimum of two points as the editor
          // does. Clearing pontoSel afterwards keeps the state from holding the id of a removed
          // point.
          editarPontos(view, withoutPoint(points, point.id))
          solidOf(view).setState({ pontoSel: null })
        }}
      >
        {t('acao.remover')}
      </Button>
    </div>
  )
}

function Gain() {
  const view = useView()
  const { t } = useI18n()
  // The slider ends at 0.1, so a gain of zero, or below it, can't be set from here.
  const gain = useSolid((state) => state.ganho)
  return (
    <Slider
      label={t('volume3d.transferencia.ganho')}
      title={t('volume3d.transferencia.ganho_dica', { valor: number(gain, 2) })}
      min={0.1}
      max={4}
      step={0.05}
      value={gain}
      text={number(gain, 2)}
      onMove={(ganho) => solidOf(view).setState({ ganho })}
    />
  )
}

/** What the curve still does where only one value of each ray is shown. */
function Extreme() {
  // Drawn in place of Gain for 'mip' and 'minip'.
  const view = useView()
  const { t } = useI18n()
  return (
    <>
      <p className="small faint">{t('volume3d.transferencia.ignorada')}</p>
      <Switch
        label={t('volume3d.modo.cor_no_extremo')}
        checked={useSolid((state) => state.corNoExtremo)}
        onChange={(corNoExtremo) => solidOf(view).setState({ corNoExtremo })}
      />
    </>
  )
}
