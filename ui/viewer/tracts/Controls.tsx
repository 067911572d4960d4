/*
 * Builds the side panel of the tract viewer out of independent sections. Each section subscribes
 * to the parts of the view's state it needs and writes changes back to the same view, so the
 * sections share data through the state and not through props. Budget, colour mode and choice of
 * scalar go through `setBudget` and `setColour`, while plain display settings are set directly.
 * Sections that depend on loaded data render nothing until it is there.
 */
import type { TextKey } from '../../../shared/i18n'
import {
  Alert,
  Button,
  baseName,
  getColormap,
  number,
  Select,
  Switch,
  sci,
  useI18n,
  useOneAtATime,
} from '../../shell'
import {
  Colorbar,
  ColormapSelect,
  FactsTable,
  FigureForm,
  Gestures,
  PaperField,
  Slider,
  useCanvas,
} from '../kit'
import { histogramaComprimento, missingText, resumoComprimento } from '../streamlines'
import { capturarVista } from './figure'
import { RegionsSection } from './RegionsSection'
import {
  COLOUR_MODES,
  scalarsOf,
  setBudget,
  setColour,
  type TractState,
  useTract,
  useTractState,
} from './state'
import { MOTOR_LABEL, useFormat, useSampling } from './words'

/**
 * The largest numbers of points the user can choose between; the choice goes to `setBudget` as it
 * stands.
 */
const TETOS_PONTOS = [500_000, 1_500_000, 4_000_000, 9_000_000]

/**
 * The order here is the order on screen. No conditions are needed, as the sections for lengths,
 * warnings and properties return null by themselves when they have nothing to show.
 */
export function Controls() {
  return (
    <>
      <SamplingSection />
      <RegionsSection />
      <ColourSection />
      <AppearanceSection />
      <LengthSection />
      <WarningSection />
      <PropertySection />
      <FigureSection />
      <NavigationSection />
    </>
  )
}

function SamplingSection() {
  const view = useTract()
  const { t } = useI18n()
  const sampling = useSampling()
  // Undefined before there are buffers, which counts as not decimated below.
  const decimado = useTractState((state) => state.buffers?.selecao.decimado)
  // The presence of `incompleto` decides, not its value, so 0 or an empty text would count too.
  // Without `info` nothing is reported as incomplete.
  const isIncomplete = useTractState(({ info }) => info?.incompleto !== undefined)
  const tetoPontos = useTractState((state) => state.tetoPontos)
  // Being decimated and being incomplete are independent: either turns the alert into a warning,
  // and both explanations can appear together.
  return (
    <section>
      <div className="section-head">
        <h3>{t('tratos.decimacao.titulo')}</h3>
        <span className="spacer" />
        <Select
          size="sm"
          label={t('tratos.decimacao.orcamento')}
          title={t('tratos.decimacao.orcamento_dica')}
          value={tetoPontos}
          options={TETOS_PONTOS.map((pontos) => [
            pontos,
            t('tratos.decimacao.orcamento_opcao', { pontos: number(pontos) }),
          ])}
          onChange={(pontos) => setBudget(view, pontos)}
        />
      </div>
      <Alert kind={decimado || isIncomplete ? 'warning' : 'success'} title={sampling}>
        {isIncomplete && <p>{t('tratos.incompleto.explicacao')}</p>}
        {decimado && <p>{t('tratos.decimacao.explicacao')}</p>}
      </Alert>
    </section>
  )
}

function ColourSection() {
  const view = useTract()
  const { t } = useI18n()
  const modoCor = useTractState((state) => state.modoCor)
  // Reduced to a boolean inside the selector, so that the section depends on the answer and not on
  // the identity of the list from `scalarsOf`.
  const hasScalars = useTractState((state) => scalarsOf(state).length > 0)
  // The scalar mode can be the current one even when the tract has no scalars; its option is then
  // disabled but still selected, and the missing scalars are explained in place of the choice. In
  // the other modes the same text appears as a faint hint on why that option is disabled.
  return (
    <section>
      <h3>{t('tratos.cor.titulo')}</h3>
      <select
        className="input"
        aria-label={t('tratos.cor.titulo')}
        value={modoCor}
        onChange={({ target }) => setColour(view, { modoCor: target.value as TractState['modoCor'] })}
      >
        {COLOUR_MODES.map((modo) => (
          <option key={modo} value={modo} disabled={modo === 'escalar' && !hasScalars}>
            {t(`tratos.cor.${modo}`)}
          </option>
        ))}
      </select>
      {modoCor === 'direcao' && <DirectionLegend />}
      {modoCor === 'escalar' && (hasScalars ? <ScalarChoice /> : <p>{t('tratos.cor.sem_escalares')}</p>)}
      {modoCor !== 'escalar' && !hasScalars && <p className="faint">{t('tratos.cor.sem_escalares')}</p>}
    </section>
  )
}

/**
 * These colours paint the legend alone. If the streamlines are ever coloured by direction in
 * another way, the swatches have to be changed here as well.
 */
const AXES = [
  ['#ff4040', 'tratos.cor.eixo_x'],
  ['#40e040', 'tratos.cor.eixo_y'],
  ['#5068ff', 'tratos.cor.eixo_z'],
] as const

function DirectionLegend() {
  const { t } = useI18n()
  return (
    <>
      <ul className="axes">
        {AXES.map(([colour, key]) => (
          <li key={key}>
            <i style={{ background: colour }} />
            {t(key)}
          </li>
        ))}
      </ul>
      <p className="faint">{t('tratos.cor.absoluto')}</p>
    </>
  )
}

/**
 * Must be rendered only when there are scalars, as `ColourSection` does: splitting the text of an
 * empty list would yield one option without a name.
 */
function ScalarChoice() {
  const view = useTract()
  const { t } = useI18n()
  // Joined to one string because strings compare by content, while a fresh array would count as a
  // change each time. The names must therefore not contain a line break.
  const names = useTractState((state) => scalarsOf(state).join('\n')).split('\n')
  // Null means that no scalar is chosen. The select works with texts, so null is shown as the
  // empty option and `name || null` turns that option back into null.
  const escalarNome = useTractState((state) => state.escalarNome)
  const mapaCor = useTractState((state) => state.mapaCor)
  // The colour bar and its two ends wait for `escalares` in the buffers, since a name can be
  // chosen without values being there to give a minimum and maximum.
  const buffers = useTractState((state) => state.buffers)
  return (
    <>
      <div className="two">
        <Select
          label={t('tratos.cor.escalar')}
          value={escalarNome ?? ''}
          options={[['', t('tratos.cor.escalar_nenhum')], ...names.map((name) => [name, name] as const)]}
          onChange={(name) => setColour(view, { escalarNome: name || null })}
        />
        <ColormapSelect
          label={t('tratos.mapa_cor.titulo')}
          value={mapaCor}
          onChange={(mapaCor) => view.setState({ mapaCor })}
        />
      </div>
      {buffers?.escalares && (
        <>
          <Colorbar colormap={getColormap(mapaCor)} />
          <div className="ends">
            <span>{sci(buffers.escalarMin)}</span>
            <span>{sci(buffers.escalarMax)}</span>
          </div>
        </>
      )}
    </>
  )
}

function AppearanceSection() {
  const view = useTract()
  const { t } = useI18n()
  const motor = useTractState((state) => state.motor)
  const espessura = useTractState((state) => state.espessura)
  const halo = useTractState((state) => state.halo)
  const forcaHalo = useTractState((state) => state.forcaHalo)
  const iluminar = useTractState((state) => state.iluminar)
  // With plain lines the thickness depends on the widest line the graphics context can draw, and
  // many platforms stop at 1. While nothing is drawn yet, 1 is assumed. `drawing` is read from the
  // view and not through a selector, so a change to it alone does not refresh this note.
  const isLocked = motor === 'linha' && (view.drawing?.resources.faixaLinha[1] ?? 1) <= 1
  // Lighting is offered for both kinds of ribbon, the halo just for `fita-halo`. Its strength is
  // stored as a fraction and shown as a percentage: 0.35 reads 35%.
  return (
    <section>
      <h3>{t('tratos.aparencia.titulo')}</h3>
      <Slider
        label={t('tratos.aparencia.espessura')}
        min={0.5}
        max={6}
        step={0.1}
        value={espessura}
        text={`${number(espessura, 1)} px`}
        onMove={(value) => view.setState({ espessura: value })}
      />
      {isLocked && <p className="faint">{t('tratos.aparencia.espessura_travada')}</p>}
      {(motor === 'fita-halo' || motor === 'fita') && (
        <Switch
          label={t('tratos.aparencia.iluminacao')}
          title={t('tratos.aparencia.iluminacao_dica')}
          checked={iluminar}
          onChange={(checked) => view.setState({ iluminar: checked })}
        />
      )}
      {motor === 'fita-halo' && (
        <>
          <Switch
            label={t('tratos.aparencia.halo')}
            checked={halo}
            onChange={(checked) => view.setState({ halo: checked })}
          />
          {halo && (
            <Slider
              label={t('tratos.aparencia.halo_forca')}
              min={0.05}
              max={1}
              step={0.05}
              value={forcaHalo}
              text={`${number(100 * forcaHalo)}%`}
              onMove={(value) => view.setState({ forcaHalo: value })}
            />
          )}
          <p className="faint">{t('tratos.aparencia.halo_dica')}</p>
        </>
      )}
    </section>
  )
}

/** A point gone astray makes a streamline of thirty digits. */
function length(mm: number): string {
  // Exactly 1e6 already takes the scientific form, and so does NaN, because the comparison fails
  // for it.
  return Math.abs(mm) < 1e6 ? number(mm, 1) : sci(mm)
}

function LengthSection() {
  const { t } = useI18n()
  const lengths = useTractState((state) => state.buffers?.comprimentos)
  // Stands after the hooks because React needs the same hooks to run on every render.
  if (!lengths) return null
  const histogram = histogramaComprimento(lengths)
  const { media, mediana } = resumoComprimento(lengths)
  // The bars are drawn only for a peak above zero, as their heights are divided by it. With no
  // lengths counted, a sentence takes their place.
  return (
    <section>
      <h3>{t('tratos.histograma.titulo')}</h3>
      {histogram.pico > 0 ? (
        <>
          <BarrasComprimento counts={histogram.contagens} peak={histogram.pico} />
          <div className="ends">
            <span>{length(histogram.min)} mm</span>
            <span>{t('tratos.histograma.resumo', { media: length(media), mediana: length(mediana) })}</span>
            <span>{length(histogram.max)} mm</span>
          </div>
        </>
      ) : (
        <p>{t('tratos.histograma.vazio')}</p>
      )}
    </section>
  )
}

/**
 * Expects `peak` to be the largest of `counts` and above zero; a smaller one would push bars out
 * of the top of the canvas.
 */
function BarrasComprimento({ counts, peak }: { counts: Uint32Array; peak: number }) {
  const { t } = useI18n()
  const canvas = useCanvas(
    (context, width, height) => {
      context.fillStyle = '#3ec7cc'
      // Kept as a fraction. Rounding it here would add up over the bars and leave the last one
      // short of the right edge or beyond it.
      const step = width / counts.length
      for (const [i, count] of counts.entries()) {
        // Two pixels stay free above the tallest bar: at a height of 62, a count of 5 with a peak
        // of 10 gives 30 pixels. A count tiny beside the peak can round to no height at all.
        const size = Math.round((count / peak) * (height - 2))
        // The canvas counts y downwards, so a bar starts at `height - size` to stand on the lower
        // edge. With 300 pixels for 40 bars the step is 7.5: bars 6 pixels wide start at 0, 8 and
        // 15, with a gap of one or two between them. Where steps are narrower than 2 pixels, a bar
        // still keeps one.
        context.fillRect(Math.round(i * step), height - size, Math.max(1, Math.floor(step) - 1), size)
      }
    },
    [counts, peak],
  )
  return <canvas ref={canvas} className="lengths" role="img" aria-label={t('tratos.histograma.titulo')} />
}

function WarningSection() {
  const { t } = useI18n()
  const avisos = useTractState((state) => state.tracto?.avisos)
  // Covers both a tract not yet loaded and one with an empty list. The text of a warning is also
  // its React key below, so the warnings of a tract have to differ from one another.
  if (!avisos?.length) return null
  return (
    <section>
      <h3>{t('tratos.avisos.titulo')}</h3>
      {avisos.map((aviso) => (
        <p key={aviso}>{aviso}</p>
      ))}
    </section>
  )
}

function PropertySection() {
  const { path } = useTract()
  const { t } = useI18n()
  const formato = useFormat()
  const buffers = useTractState((state) => state.buffers)
  // When there is such a text, it takes the place of the number of streamlines in the file, which
  // would otherwise come from the selection.
  const missing = useTractState(({ info }) => info && missingText(info))
  const dims = useTractState((state) => state.tracto?.dims)
  const escalares = useTractState((state) => scalarsOf(state).join(', '))
  const motor = useTractState((state) => state.motor)
  // From here on `buffers` is known to exist; the hooks above must run before this return.
  if (!buffers) return null
  const { selecao, comprimentos, caixa } = buffers
  const { media, mediana, min, max } = resumoComprimento(comprimentos)
  const range = (from: number, to: number) => `${length(from)} … ${length(to)} mm`
  // Rows hold text keys and are translated at the end, so the compiler checks the keys. The
  // sampling row says "one in so many" also when part of the file is missing, even if nothing was
  // decimated, because the whole is not shown then. Absent dimensions and an empty list of scalars
  // appear as a dash.
  const rows: [TextKey, string][] = [
    ['tratos.propriedade.arquivo', baseName(path)],
    ['tratos.propriedade.formato', formato],
    ['tratos.propriedade.feixes_arquivo', missing ?? number(selecao.totalFeixes)],
    ['tratos.propriedade.feixes_mostrados', number(selecao.feixesMostrados)],
    ['tratos.propriedade.pontos_mostrados', number(selecao.pontosMostrados)],
    [
      'tratos.propriedade.amostragem',
      selecao.decimado || missing
        ? t('tratos.propriedade.um_em', { passo: number(selecao.passo) })
        : t('tratos.propriedade.integral'),
    ],
    ['tratos.propriedade.comprimento_medio', `${length(media)} mm`],
    ['tratos.propriedade.comprimento_mediana', `${length(mediana)} mm`],
    ['tratos.propriedade.comprimento_faixa', range(min, max)],
    ['tratos.propriedade.caixa_x', range(caixa.min[0], caixa.max[0])],
    ['tratos.propriedade.caixa_y', range(caixa.min[1], caixa.max[1])],
    ['tratos.propriedade.caixa_z', range(caixa.min[2], caixa.max[2])],
    ['tratos.propriedade.dimensoes', dims?.join(' × ') ?? '—'],
    ['tratos.propriedade.escalares', escalares || '—'],
    ['tratos.propriedade.renderizacao', t(MOTOR_LABEL[motor])],
  ]
  return (
    <section>
      <h3>{t('tratos.propriedades.titulo')}</h3>
      <FactsTable
        heads={[t('tratos.propriedades.coluna_propriedade'), t('tratos.propriedades.coluna_valor')]}
        rows={rows.map(([key, value]) => [t(key), value])}
      />
    </section>
  )
}

/**
 * Pairs a field of the state with its label. A further switch needs just one more entry, as
 * `FigureSection` maps over this list and `FigureSwitch` takes its permitted names from it.
 * `satisfies` checks the fields and keys without widening them to plain strings.
 */
const SWITCHES = [
  ['capEscala', 'tratos.captura.escala'],
  ['capOrientacao', 'tratos.captura.orientacao'],
  ['capContagem', 'tratos.captura.contagem'],
  ['capProcedencia', 'figura.procedencia.modo'],
] as const satisfies (readonly [keyof TractState, TextKey])[]

function FigureSection() {
  const view = useTract()
  const { t } = useI18n()
  // `run` wraps the capture, and `busy` shows on the button while it is under way.
  const [busy, run] = useOneAtATime()
  const capFundo = useTractState((state) => state.capFundo)
  const capAmpliacao = useTractState((state) => state.capAmpliacao)
  const capLegenda = useTractState((state) => state.capLegenda)
  // Without WebGL there is no drawing to capture.
  const disabled = useTractState((state) => state.motor === 'sem-webgl')
  // `settings` uses the names of the state's own fields, because the form's changes go straight
  // into `view.setState`. Renaming a field in the state means renaming it here.
  return (
    <FigureForm
      texts="tratos.captura"
      settings={{ capAmpliacao, capLegenda }}
      onChange={view.setState}
      intro={<p>{t('tratos.captura.dica')}</p>}
      beside={
        <PaperField
          texts="tratos.captura"
          hint={t('tratos.captura.fundo_dica')}
          value={capFundo}
          onChange={(capFundo) => view.setState({ capFundo })}
        />
      }
      magnificationHint={t('tratos.captura.ampliacao_ajuda')}
      end={
        <>
          <p className="faint">{t('tratos.captura.procedencia')}</p>
          <Button loading={busy} disabled={disabled} onClick={() => run(() => capturarVista(view))}>
            {t('tratos.captura.salvar')}
          </Button>
        </>
      }
    >
      <div className="two">
        {SWITCHES.map(([name, key]) => (
          <FigureSwitch key={name} name={name} text={t(key)} />
        ))}
      </div>
      <p className="faint">{t('figura.procedencia.dica')}</p>
    </FigureForm>
  )
}

/**
 * Subscribes to its one field alone, so that flipping a switch does not concern its neighbours.
 */
function FigureSwitch({ name, text }: { name: (typeof SWITCHES)[number][0]; text: string }) {
  const view = useTract()
  const { t } = useI18n()
  const checked = useTractState((state) => state[name])
  // TypeScript sees a computed key as an arbitrary string, so the cast ties the object back to the
  // field called `name`.
  return (
    <Switch
      label={text}
      title={name === 'capOrientacao' ? t('tratos.captura.orientacao_dica') : undefined}
      checked={checked}
      onChange={(on) => view.setState({ [name]: on } as Pick<TractState, typeof name>)}
    />
  )
}

function NavigationSection() {
  const { path } = useTract()
  const { t } = useI18n()
  // "Shift" is what is printed on the key, so it is not translated like the gestures beside it.
  return (
    <section>
      <h3>{t('tratos.navegacao.titulo')}</h3>
      <Gestures
        rows={[
          [[t('tratos.navegacao.arrastar')], t('tratos.navegacao.arrastar_texto')],
          [[t('tratos.navegacao.roda')], t('tratos.navegacao.roda_texto')],
          [['Shift'], t('tratos.navegacao.deslocar_texto')],
        ]}
      />
      <p className="path" title={path}>
        {path}
      </p>
    </section>
  )
}
