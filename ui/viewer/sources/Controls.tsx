/*
 * Builds the side panel of the source viewer: scale, colours and threshold first, then notes on
 * the limits of the data, then the settings for saving a figure. The store in `sources` holds all
 * settings; controls show what they select from it and write back through `setState`, which
 * merges, so each one passes only its own field. Saving hands the whole store to `writeFigure`.
 */
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { TextKey } from '../../../shared/i18n'
import { Button, Field, getColormap, Select, Switch, sci, useI18n, useOneAtATime } from '../../shell'
import { Colorbar, ColormapSelect, FigureForm, PaperField, Slider } from '../kit'
import { writeFigure } from './figure'
import { type SourcesProps, type SourcesState, useLimits } from './state'
import { avisosDeFonte } from './warnings'

export function Controls({ sources }: SourcesProps) {
  const { t } = useI18n()
  // The selector builds a new object on each call. `useShallow` compares its fields, so that
  // changes elsewhere in the store don't render the panel again.
  const { modoEscala, limiar, mapaCor } = useStore(
    sources,
    useShallow(({ modoEscala, limiar, mapaCor }) => ({ modoEscala, limiar, mapaCor })),
  )
  const [min, max] = useLimits(sources)
  // The threshold is stored as a fraction but moved in whole percent: 40 on the slider is kept as
  // 0.4, and 95 is the most it allows. Of the warnings, those marked `grave` are left out of the
  // notes here.
  return (
    <>
      <section>
        <h3>{t('bancada.escala.rotulo')}</h3>
        <Select
          label={t('bancada.escala.rotulo')}
          value={modoEscala}
          options={(['fixa', 'instante'] as const).map((mode) => [mode, t(`bancada.escala.${mode}`)])}
          onChange={(mode) => sources.setState({ modoEscala: mode })}
        />
        <p className={modoEscala === 'instante' ? 'warn' : undefined}>
          {t(`bancada.escala.aviso_${modoEscala}`)}
        </p>
        <ColormapSelect
          label={t('bancada.cor.rotulo')}
          value={mapaCor}
          onChange={(name) => sources.setState({ mapaCor: name })}
        />
        <Colorbar colormap={getColormap(mapaCor)} />
        <div className="ends">
          <span>{sci(min)}</span>
          <span>{sci(max)}</span>
        </div>
        <Slider
          label={t('bancada.limiar.curto')}
          name={t('bancada.limiar.rotulo', { pct: Math.round(100 * limiar) })}
          max={95}
          value={Math.round(100 * limiar)}
          text={`${Math.round(100 * limiar)}%`}
          onMove={(percent) => sources.setState({ limiar: percent / 100 })}
        />
      </section>
      <section>
        <h3>{t('bancada.limite.titulo')}</h3>
        <ul className="notes">
          {avisosDeFonte(sources.data.meta)
            .filter(({ grave }) => !grave)
            .map(({ chave, valores }) => (
              <li key={chave}>{t(chave, valores as never)}</li>
            ))}
          <li>{t('bancada.limite.projecao')}</li>
        </ul>
      </section>
      <FigureSection sources={sources} />
    </>
  )
}

/**
 * Pairs a field of the state with the key of its label. `as const` keeps the names literal, so
 * `state[name]` is typed by field, and `satisfies` rejects a name that the state or the texts
 * don't have.
 */
const SWITCHES = [
  ['capEscala', 'bancada.captura.escala'],
  ['capProcedencia', 'figura.procedencia.modo'],
] as const satisfies (readonly [keyof SourcesState, TextKey])[]

function FigureSection({ sources }: SourcesProps) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  // `capAmpliacao` and `capLegenda` have no control of their own below: they reach `FigureForm`
  // within `settings`, and its changes go straight to `setState`.
  const state = useStore(
    sources,
    useShallow(({ captureScope, capFundo, capAmpliacao, capEscala, capProcedencia, capLegenda }) => ({
      captureScope,
      capFundo,
      capAmpliacao,
      capEscala,
      capProcedencia,
      capLegenda,
    })),
  )
  // The switch for the scale works only while the scope is `cerebro`. With `montagem` it is
  // disabled but its value stays in the store, so it returns as it was when the scope changes
  // back.
  return (
    <FigureForm
      texts="bancada.captura"
      settings={state}
      onChange={sources.setState}
      intro={
        <Field label={t('bancada.captura.escopo')}>
          <Select
            title={t('bancada.captura.escopo_dica')}
            value={state.captureScope}
            options={(['cerebro', 'montagem'] as const).map((each) => [
              each,
              t(`bancada.captura.escopo_${each}`),
            ])}
            onChange={(captureScope) => sources.setState({ captureScope })}
          />
        </Field>
      }
      beside={
        <PaperField
          texts="bancada.captura"
          value={state.capFundo}
          onChange={(capFundo) => sources.setState({ capFundo })}
        />
      }
      end={
        <>
          <p className="faint">{t('bancada.captura.procedencia')}</p>
          <Button
            icon="📷"
            title={t('bancada.captura.dica')}
            loading={busy}
            onClick={() => run(() => writeFigure(sources))}
          >
            {t('bancada.captura.salvar')}
          </Button>
        </>
      }
    >
      {SWITCHES.map(([name, key]) => (
        <Switch
          key={name}
          label={t(key)}
          disabled={name === 'capEscala' && state.captureScope !== 'cerebro'}
          checked={state[name]}
          onChange={(on) => sources.setState({ [name]: on } as Pick<SourcesState, typeof name>)}
        />
      ))}
      <p className="faint">{t('figura.procedencia.dica')}</p>
    </FigureForm>
  )
}
