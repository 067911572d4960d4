/*
 * Stacks the sections that set how the solid is drawn, and defines the smaller ones itself:
 * window, light, quality and a list of figures. The tab passes no props; each section takes what
 * it needs from the view and the solid's state, so a change draws again just the parts that read
 * it. Most sliders write one field straight to the state. Those of the window go through setWindow
 * instead, with both ends at a time.
 */
import { Button, number, Switch, sci, useI18n } from '../../shell'
import { length, limitText, Slider } from '../kit'
import { useView } from '../planes/view'
import { ClipSection } from './ClipSection'
import { referenceStep } from './frame'
import { LabelSection } from './LabelSection'
import { type Solid, setWindow, solidOf, useSolid } from './state'
import { TransferSection } from './TransferSection'
import { textureText } from './VolumeRender'

/** How the solid is drawn. */
export function SolidTab() {
  return (
    <>
      <TransferSection />
      <WindowSection />
      <ClipSection />
      <LabelSection />
      <LightSection />
      <QualitySection />
      <InfoSection />
    </>
  )
}

/**
 * The limits may not cross: each slider's handler keeps its own end at least apart from the other.
 * For values from 0 to 4000 that distance is 1e-6. For values from 0 to 2e-9 it is 2e-15, as a
 * fixed 1e-6 would be wider than the whole range.
 */
function WindowSection() {
  const view = useView()
  const { t } = useI18n()
  const { min, max } = view.volume.stats
  const { low, high } = useSolid((state) => state.janela)
  // Zero for a volume that holds a single value, which is why the step and the distance below each
  // have a fallback; a step of 0 would be no use to a slider.
  const span = max - min
  // A thousand steps over the whole range: from -1000 to 3000, one step is 4.
  const range = { min, max, step: span > 0 ? span / 1000 : 0.001 }
  // Diffusivities lie around a billionth.
  const apart = span > 0 ? Math.min(1e-6, span * 1e-6) : 1e-6
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.janela.titulo')}</h3>
        <span className="spacer" />
        <Button size="sm" variant="subtle" onClick={() => setWindow(view, { low: min, high: max })}>
          {t('volume3d.janela.cheia')}
        </Button>
      </div>
      <Slider
        label={t('volume3d.janela.inferior')}
        {...range}
        value={low}
        text={limitText(low, view.volume)}
        onMove={(value) => setWindow(view, { low: Math.min(value, high - apart), high })}
      />
      <Slider
        label={t('volume3d.janela.superior')}
        {...range}
        value={high}
        text={limitText(high, view.volume)}
        onMove={(value) => setWindow(view, { low, high: Math.max(value, low + apart) })}
      />
    </section>
  )
}

/**
 * Each name is at once a field of the solid's state and the end of a translation key, so renaming
 * one means changing all three places. The as const keeps the names as literal types, which lets
 * state[name] be checked.
 */
const LIGHTS = [
  { name: 'ambiente', min: 0, max: 1, step: 0.01, decimals: 2 },
  { name: 'difusa', min: 0, max: 1.5, step: 0.01, decimals: 2 },
  { name: 'especular', min: 0, max: 1, step: 0.01, decimals: 2 },
  { name: 'brilho', min: 4, max: 120, step: 1, decimals: 0 },
] as const

function LightSection() {
  const view = useView()
  const { t } = useI18n()
  const lit = useSolid((state) => state.iluminar)
  return (
    <section>
      <div className="section-head">
        <h3>{t('volume3d.luz.titulo')}</h3>
        <span className="spacer" />
        <Switch
          label={t('volume3d.luz.ativar')}
          title={t('volume3d.luz.dica')}
          checked={lit}
          onChange={(iluminar) => solidOf(view).setState({ iluminar })}
        />
      </div>
      {lit && LIGHTS.map((light) => <Light key={light.name} {...light} />)}
    </section>
  )
}

/**
 * What is left in range after name and decimals is min, max and step, which go to the slider as
 * they are.
 */
function Light({ name, decimals, ...range }: (typeof LIGHTS)[number]) {
  const view = useView()
  const { t } = useI18n()
  // The field is picked by name, and the write below uses the same name as a computed key.
  // TypeScript widens such a key to any string, hence the cast there.
  const value = useSolid((state) => state[name])
  return (
    <Slider
      label={t(`volume3d.luz.${name}`)}
      {...range}
      value={value}
      text={number(value, decimals)}
      onMove={(value) => solidOf(view).setState({ [name]: value } as Pick<Solid, typeof name>)}
    />
  )
}

/**
 * The slider sets a factor, not a length. With a reference step of 0.5 mm, a factor of 2 is shown
 * as 1 mm.
 */
function QualitySection() {
  const view = useView()
  const { t } = useI18n()
  const factor = useSolid((state) => state.fatorPasso)
  const voxel = useSolid((state) => state.preparado?.voxel)
  // The reference step depends on the voxel size, so before the texture is prepared a dash takes
  // the place of the number, here and in the hint.
  const mm = voxel ? length(referenceStep(voxel) * factor, 2) : '—'
  return (
    <section>
      <h3>{t('volume3d.qualidade.titulo')}</h3>
      <Slider
        label={t('volume3d.qualidade.passo')}
        min={0.2}
        max={2}
        step={0.05}
        value={factor}
        text={`${mm} mm`}
        onMove={(fatorPasso) => solidOf(view).setState({ fatorPasso })}
      />
      <p className="small faint">
        {t('volume3d.qualidade.passo_dica', { fator: number(factor, 2), mm })}{' '}
        {t('volume3d.qualidade.interacao_dica')}
      </p>
    </section>
  )
}

function InfoSection() {
  // These come with the volume and can be shown at once, while the grid, voxel and extent lines
  // wait for the prepared texture.
  const { dims, stats } = useView().volume
  const { t } = useI18n()
  const texture = useSolid((state) => state.preparado)
  // textureText serves as the selector itself. It has to return a translation key, since its
  // result goes straight to t.
  const textureKey = useSolid(textureText)
  // Names the three numbers x, y and z, as the texts' placeholders expect.
  const across = ([x, y, z]: readonly [number, number, number], decimals: number) => ({
    x: length(x, decimals),
    y: length(y, decimals),
    z: length(z, decimals),
  })
  return (
    <section>
      <h3>{t('volume3d.info.titulo')}</h3>
      <ul className="mono small dim">
        <li>{t('volume3d.info.dimensoes', across(dims, 0))}</li>
        {texture && (
          <>
            <li>{t('volume3d.info.grade', across(texture.grade, 0))}</li>
            <li>{t('volume3d.info.voxel', across(texture.voxel, 2))}</li>
            <li>{t('volume3d.info.extensao', across(texture.extensao, 0))}</li>
          </>
        )}
        <li>{t('volume3d.info.faixa', { min: sci(stats.min), max: sci(stats.max) })}</li>
        <li>{t(textureKey)}</li>
      </ul>
    </section>
  )
}
