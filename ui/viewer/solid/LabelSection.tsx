/*
 * Shows the label values of the prepared texture as a legend whose buttons show or hide single
 * segments. Two stores meet here and are joined by segment id: the solid's state has the label
 * values, the switch, the opacity and the hidden ids, and the editor's state has names, colours
 * and voxel counts. The switch and the slider write to the solid's state directly, while a press
 * in the legend goes through alternarRotulo.
 */
import { type CSSProperties, useMemo } from 'react'
import { number, Switch, useI18n } from '../../shell'
import { Slider } from '../kit'
import { useView } from '../planes/view'
import { useEditor } from '../segmentation/state'
import { construirCoresRotulo, corDaTabela } from './colours'
import { alternarRotulo, coloursOf, solidOf, useSolid } from './state'

/** The segments of the mask, and which of them are seen. */
export function LabelSection() {
  const view = useView()
  const { t } = useI18n()
  // The value is dropped on purpose: the call makes the section draw again when version changes,
  // even if the values picked below stay the same.
  useSolid((state) => state.version)
  const shown = useSolid((state) => state.mostrarRotulos)
  const opacity = useSolid((state) => state.opacidadeRotulo)
  const texture = useSolid((state) => state.preparado)
  // Covers both a texture that isn't there yet and one without labels; the two show the same text.
  if (!texture?.rotulos) {
    return (
      <section>
        <h3>{t('volume3d.rotulos.titulo')}</h3>
        <p className="small faint">{t('volume3d.rotulos.sem_dados')}</p>
      </section>
    )
  }
  const { valoresRotulo } = texture
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.rotulos.titulo')}</h3>
        <span className="faint small">
          {t('volume3d.rotulos.quantidade', { n: number(valoresRotulo.length) })}
        </span>
        <span className="spacer" />
        <Switch
          label={t('volume3d.rotulos.ativar')}
          checked={shown}
          onChange={(mostrarRotulos) => solidOf(view).setState({ mostrarRotulos })}
        />
      </div>
      {shown && (
        <Slider
          label={t('volume3d.rotulos.opacidade')}
          min={0}
          max={1}
          step={0.01}
          value={opacity}
          text={`${number(100 * opacity)}%`}
          onMove={(opacidadeRotulo) => solidOf(view).setState({ opacidadeRotulo })}
        />
      )}
      {shown && valoresRotulo.length > 0 && <Legend ids={valoresRotulo} />}
    </section>
  )
}

function Legend({ ids }: { ids: number[] }) {
  const view = useView()
  const { t, tn } = useI18n()
  // Undefined while the editor has no estado. The buttons then fall back on a text made from the
  // id, as they do for a segment with an empty name.
  const segments = useEditor(({ estado }) => estado?.segmentos)
  const statistics = useEditor((state) => state.estatisticas)
  const hidden = useSolid((state) => state.ocultos)
  // Hiding a segment draws the legend again but leaves ids and segments alone, so the colour table
  // is kept and not rebuilt.
  const colours = useMemo(() => construirCoresRotulo(ids, coloursOf(segments)), [ids, segments])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would hold something to fill in
    <div className="legend" role="group" aria-label={t('volume3d.rotulos.legenda')}>
      {ids.map((id) => {
        // Missing statistics and a count of 0 are treated alike: the button then has no number.
        const voxels = statistics.find((each) => each.id === id)?.voxels
        return (
          <button
            key={id}
            type="button"
            style={{ '--colour': corDaTabela(colours, id) } as CSSProperties}
            aria-pressed={!hidden.has(id)}
            title={t(hidden.has(id) ? 'volume3d.rotulos.mostrar_um' : 'volume3d.rotulos.ocultar_um')}
            onClick={() => alternarRotulo(view, id)}
          >
            <i />
            <span className="cut">
              {segments?.find((segment) => segment.id === id)?.nome || t('volume3d.rotulos.sem_nome', { id })}
            </span>
            {voxels ? <span>{tn('mascara.voxels', voxels)}</span> : null}
          </button>
        )
      })}
    </div>
  )
}
