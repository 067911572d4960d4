import { number, Switch, useI18n } from '../../../shell'
import { useView } from '../../planes/view'
import { isBusy, useEditor } from '../state'
import { Amount, AxisOf, ParameterSlider, Run, Selection, useParameter, withOneDecimal } from './controls'

export function PropagationForm() {
  const { t } = useI18n()
  const [sentido, setDirection] = useParameter('sentidoPropagar')
  const [most, setMost] = useParameter('maxFatiasPropagar')
  return (
    <>
      <p>{t('ferramentas.propagar.instrucao')}</p>
      <AxisOf of="eixoPropagar" />
      <FirstSlice />
      <Selection
        label="ferramentas.propagar.sentido"
        value={sentido}
        options={[
          [0, t('ferramentas.propagar.sentido_ambos')],
          [1, t('ferramentas.propagar.sentido_mais')],
          [-1, t('ferramentas.propagar.sentido_menos')],
        ]}
        onChoose={setDirection}
      />
      <ParameterSlider
        of="variacaoPropagar"
        label="ferramentas.propagar.variacao"
        name="ferramentas.propagar.variacao_aria"
        hint="ferramentas.propagar.variacao_dica"
        min={0.05}
        max={1}
        step={0.05}
        text={(part) => `${number(100 * part)}%`}
      />
      <ParameterSlider
        of="toleranciaPropagar"
        label="ferramentas.tolerancia.rotulo"
        min={0}
        max={6}
        step={0.1}
        text={withOneDecimal}
      />
      <Amount
        label="ferramentas.propagar.max_fatias"
        hint="ferramentas.propagar.max_fatias_dica"
        value={most}
        min={1}
        max={512}
        onCommit={setMost}
      />
      <Run tool="propagar" />
    </>
  )
}

/** Chosen by itself, or by its number: that of the viewer, which counts from 1. */
function FirstSlice() {
  const { t } = useI18n()
  const { dims } = useView().volume
  const [axis] = useParameter('eixoPropagar')
  const [slice, setSlice] = useParameter('fatiaPropagar')
  const busy = useEditor(isBusy)
  return (
    <>
      <Switch
        label={t('ferramentas.propagar.fatia_automatica')}
        checked={slice === null}
        onChange={(isAutomatic) => setSlice(isAutomatic ? null : 0)}
        disabled={busy}
      />
      {slice === null ? (
        <p className="faint">{t('ferramentas.propagar.fatia_automatica_dica')}</p>
      ) : (
        <Amount
          label="ferramentas.propagar.fatia"
          value={slice + 1}
          min={1}
          max={dims[axis]}
          onCommit={(number) => setSlice(number - 1)}
        />
      )}
    </>
  )
}
