/*
 * Draws the control panel beside a surface: its overlay, colours and limits, the picked vertex,
 * the look of the mesh, a reference mesh and the facts of the file. The sections share one state
 * and hardly speak to each other: each subscribes with `useSurfaceState` to the fields it shows,
 * and is drawn again when those change. Changes go the other way, through `view.setState` or
 * through functions of `./state` and `./files` that are handed the view. Only the overlay itself
 * is passed down, to the sections that make sense for its kind.
 */
import { type CSSProperties, useState } from 'react'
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
import { Colorbar, ColormapSelect, FactsTable, Gestures, NumberField, Slider } from '../kit'
import { adicionarSobreposicao, carregarReferencia, copiarVertice, removerReferencia } from './files'
import { nomeDaRegiao, type PreparedOverlay } from './overlay'
import { chooseOverlay, definirLimites, useSurface, useSurfaceState } from './state'
import {
  FORMAT_NAMES,
  MOTOR_LABEL,
  overlayNames,
  placeText,
  readingOf,
  valueText,
  verticesText,
} from './words'

/**
 * The overlay decides which sections appear. One that brings its own colours gets the list of
 * regions; one without them, if it fits the mesh, gets the colour map and the limits. The two
 * cases exclude each other, since the second asks for `cores` to be absent. Without an overlay, or
 * with one that has no colours and doesn't fit, neither appears, and `OverlaySection` still stands
 * there to choose another.
 */
export function Controls() {
  const overlay = useSurfaceState((state) => state.sobreposicao)
  return (
    <>
      <OverlaySection />
      {overlay?.cores && <RegionSection overlay={overlay} />}
      {overlay?.compativel && !overlay.cores && (
        <>
          <ColourSection />
          <LimitSection overlay={overlay} />
        </>
      )}
      <VertexSection />
      <AppearanceSection />
      <ReferenceSection />
      <PropertySection />
      <NavigationSection />
    </>
  )
}

/**
 * Lists the overlays by their position in `overlays`, and hands the chosen position to
 * `chooseOverlay`. A position of -1 stands for no overlay and has an option of its own at the end,
 * so the surface can be shown bare. An overlay that doesn't fit stays chosen; the warning sets its
 * number of values against the number of vertices.
 */
function OverlaySection() {
  const view = useSurface()
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  const overlays = useSurfaceState((state) => state.overlays)
  // Made from the same `overlays` array as the options below, which look a name up by position:
  // `names[i]` has to belong to `overlays[i]`.
  const names = overlayNames({ overlays, added: useSurfaceState((state) => state.added) })
  const chosen = useSurfaceState((state) => state.indiceSob)
  const overlay = useSurfaceState((state) => state.sobreposicao)
  const vertices = useSurfaceState((state) => state.malha?.vertexCount)
  return (
    <section>
      <div className="section-head">
        <h3>{t('superficie.sobreposicao.titulo')}</h3>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          icon="📂"
          title={t('superficie.sobreposicao.adicionar_titulo')}
          loading={busy}
          onClick={() => run(() => adicionarSobreposicao(view))}
        >
          {t('superficie.sobreposicao.adicionar')}
        </Button>
      </div>
      <Select
        label={t('superficie.sobreposicao.ativa_aria')}
        value={chosen}
        options={[
          ...overlays.map(({ kind }, i) => {
            // Everything that isn't `rotulos` is called a scalar map, so a new kind of overlay
            // would need a case here.
            const sort = t(`superficie.sobreposicao.${kind === 'rotulos' ? 'rotulos' : 'escalar'}`)
            return [i, `${names[i]} ${sort}`] as const
          }),
          [-1, t('superficie.sobreposicao.nenhuma')],
        ]}
        onChange={(index) => chooseOverlay(view, index)}
      />
      {overlays.length === 0 && <p className="faint">{t('superficie.sobreposicao.sem_mapas')}</p>}
      {overlay && !overlay.compativel && (
        <Alert kind="warning" title={t('superficie.sobreposicao.incompativel')}>
          {t('superficie.sobreposicao.aviso', {
            valores: number(overlay.fonte.data.length),
            vertices: number(vertices),
          })}
        </Alert>
      )}
    </section>
  )
}

function ColourSection() {
  const view = useSurface()
  const { t } = useI18n()
  const mapaCor = useSurfaceState((state) => state.mapaCor)
  const inverter = useSurfaceState((state) => state.inverter)
  // A new array on each drawing. `reverse()` below works in place, and here it turns round this
  // array alone, not anything held in the state. Both hooks run whatever `inverter` says, as React
  // wants the same hooks in the same order each time.
  const ends = [useSurfaceState((state) => state.limInf), useSurfaceState((state) => state.limSup)]
  return (
    <section>
      <div className="section-head">
        <h3>{t('superficie.mapa_cor.titulo')}</h3>
        <span className="spacer" />
        <Switch
          label={t('superficie.mapa_cor.inverter')}
          checked={inverter}
          onChange={(checked) => view.setState({ inverter: checked })}
        />
      </div>
      <ColormapSelect
        label={t('superficie.mapa_cor.aria')}
        value={mapaCor}
        onChange={(name) => view.setState({ mapaCor: name })}
      />
      <Colorbar colormap={getColormap(mapaCor)} invert={inverter} />
      <div className="ends">
        {(inverter ? ends.reverse() : ends).map((end, i) => (
          <span key={i === 0 ? 'left' : 'right'}>{sci(end)}</span>
        ))}
      </div>
    </section>
  )
}

/**
 * Offers three ways to the same two limits: sliders, typed numbers and presets. All of them end in
 * `definirLimites`, which is given both limits each time, the lower one first.
 */
function LimitSection({ overlay: { min, max, p2, p98 } }: { overlay: PreparedOverlay }) {
  const view = useSurface()
  const { t } = useI18n()
  const limInf = useSurfaceState((state) => state.limInf)
  const limSup = useSurfaceState((state) => state.limSup)
  // The greater distance from zero, used on both sides so that zero lies in the middle: a map from
  // -2 to 5 gives -5 to 5. A limit set this way can lie outside `min` to `max`, the range that the
  // sliders span.
  const farthest = Math.max(Math.abs(min), Math.abs(max))
  // The names are also parts of text keys: `faixa` needs both `superficie.limiar.faixa` and
  // `superficie.limiar.faixa_titulo`. Renaming one means renaming its texts.
  const presets = [
    ['faixa', min, max],
    ['robusta', p2, p98],
    ['simetrica', -farthest, farthest],
  ] as const
  // Each mover changes one limit and passes the other on as it was last drawn. The slider and the
  // number field share the mover, so dragging and typing have the same effect. `which` picks the
  // texts, with a short one for the label and the full one for the name.
  const limits = [
    ['inferior', limInf, (value: number) => definirLimites(view, value, limSup)],
    ['superior', limSup, (value: number) => definirLimites(view, limInf, value)],
  ] as const
  // A slider step is a thousandth of the map's range, so 0 to 5 moves by 0.005. A map with one
  // value throughout has a range of 0, and the floor of 1e-9 keeps the step above zero.
  return (
    <section className="limits">
      <h3>{t('superficie.limiar.titulo')}</h3>
      {limits.map(([which, value, move]) => (
        <Slider
          key={which}
          label={t(`superficie.limiar.${which}_curto`)}
          name={t(`superficie.limiar.${which}`)}
          min={min}
          max={max}
          step={Math.max((max - min) / 1000, 1e-9)}
          value={value}
          text={<NumberField label={t(`superficie.limiar.${which}`)} value={value} onCommit={move} />}
          onMove={move}
        />
      ))}
      <div className="buttons">
        {presets.map(([name, from, to]) => (
          <Button
            key={name}
            size="sm"
            variant="subtle"
            title={t(`superficie.limiar.${name}_titulo`)}
            onClick={() => definirLimites(view, from, to)}
          >
            {t(`superficie.limiar.${name}`)}
          </Button>
        ))}
      </div>
      <p className="faint">{t('superficie.limiar.explicacao', { minimo: sci(min), maximo: sci(max) })}</p>
    </section>
  )
}

/** As many regions stand there at first. */
const FEW = 18

/**
 * Shows the legend in the order it comes in, at first cut to `FEW` entries. Of 40 regions 18 are
 * listed and a button offers all 40; with 18 or fewer there is nothing to unfold and no button.
 * `valor` serves as the key of a row, so it must be unique within a legend.
 */
function RegionSection({ overlay: { legenda } }: { overlay: PreparedOverlay }) {
  const { t } = useI18n()
  // Kept in the component and not in the shared state: it is forgotten when the section goes away.
  // `Controls` gives the section no key, so an unfolded list stays unfolded when one parcellation
  // directly follows another.
  const [all, setAll] = useState(false)
  return (
    <section>
      <div className="section-head">
        <h3>{t('superficie.parcelamento.titulo')}</h3>
        <span className="spacer" />
        <span className="faint small">{t('superficie.parcelamento.coluna')}</span>
      </div>
      <ul className="legend">
        {(all ? legenda : legenda.slice(0, FEW)).map((item) => {
          const nome = nomeDaRegiao(item)
          // The tooltip has the count in words, the row itself just the number. The tooltip also
          // gives the name in full where the row may cut it.
          const vertices = verticesText(item.contagem)
          return (
            <li
              key={item.valor}
              style={{ '--colour': `rgb(${item.cor})` } as CSSProperties}
              title={t('superficie.legenda.item', { nome, vertices })}
            >
              <i />
              <span className="cut">{nome}</span>
              <span>{number(item.contagem)}</span>
            </li>
          )
        })}
      </ul>
      {legenda.length > FEW && (
        <Button size="sm" variant="subtle" onClick={() => setAll(!all)}>
          {all
            ? t('superficie.legenda.mostrar_menos')
            : t('superficie.legenda.mostrar_todas', { n: number(legenda.length) })}
        </Button>
      )}
      <p className="faint">{t('superficie.parcelamento.cores')}</p>
    </section>
  )
}

/**
 * Shows the reading of the picked vertex, or a hint on how to get one while `readingOf` answers
 * with nothing. The copy button appears only along with a reading.
 */
function VertexSection() {
  const view = useSurface()
  const { t } = useI18n()
  // Another reading with each vertex and map, and only then.
  useSurfaceState((state) => state.verticeSel)
  // The results of these two calls are dropped on purpose: what counts is the subscription.
  useSurfaceState((state) => state.sobreposicao)
  // `getState()` hands over the state of this moment and subscribes to nothing, so without the two
  // calls above an old reading would stay on the screen. If `readingOf` comes to depend on another
  // field, that field needs such a call too.
  const vertex = readingOf(view.getState())
  // A value is compared with `null` and not tested for truth, because 0 is a proper value of a map
  // and has to be shown.
  return (
    <section>
      <div className="section-head">
        <h3>{t('superficie.inspecao.titulo')}</h3>
        <span className="spacer" />
        {vertex && <CopyButton icon="⧉" text="superficie.inspecao.copiar" />}
      </div>
      {vertex ? (
        <FactsTable
          rows={[
            [t('superficie.inspecao.vertice'), number(vertex.indice)],
            [t('superficie.inspecao.coordenada'), `${placeText(vertex.place)} mm`],
            [
              t('superficie.inspecao.sobreposicao'),
              vertex.valor === null ? t('superficie.inspecao.nenhuma_ativa') : valueText(vertex),
            ],
          ]}
        />
      ) : (
        <p className="faint">{t('superficie.inspecao.dica')}</p>
      )}
    </section>
  )
}

/**
 * Gets the view by itself, so whoever places the button gives no more than its text and perhaps an
 * icon. No reading is passed in either: `copiarVertice` is handed the view when the button is
 * pressed.
 */
export function CopyButton({ text, icon }: { text: TextKey; icon?: string }) {
  const view = useSurface()
  const { t } = useI18n()
  return (
    <Button
      size="sm"
      variant="subtle"
      icon={icon}
      title={t('superficie.vertice.copiar_titulo')}
      onClick={() => copiarVertice(view)}
    >
      {t(text)}
    </Button>
  )
}

/**
 * These settings work on the GPU renderer alone; with any other `motor` a note takes the place of
 * the switch and the sliders.
 */
function AppearanceSection() {
  const view = useSurface()
  const { t } = useI18n()
  const motor = useSurfaceState((state) => state.motor)
  const arame = useSurfaceState((state) => state.arame)
  const especular = useSurfaceState((state) => state.especular)
  const opacidade = useSurfaceState((state) => state.opacidade)
  const title = <h3>{t('superficie.aparencia.titulo')}</h3>
  // This return has to stay below the hooks. `motor` is part of the state and may change between
  // two drawings, and React fails when a component suddenly calls fewer hooks than before.
  if (motor !== 'gpu') {
    return (
      <section>
        {title}
        <p className="faint">{t('superficie.aparencia.sem_webgl')}</p>
      </section>
    )
  }
  // Both sliders hold fractions and show per cent: 0.35 reads as 35%. Opacity begins at 0.1, so
  // the slider can't make the surface vanish altogether, whereas the shine goes down to 0.
  return (
    <section>
      <div className="section-head">
        {title}
        <span className="spacer" />
        <Switch
          label={t('superficie.aparencia.arame')}
          checked={arame}
          onChange={(checked) => view.setState({ arame: checked })}
        />
      </div>
      <Slider
        label={t('superficie.aparencia.brilho')}
        name={t('superficie.aparencia.brilho_aria')}
        min={0}
        max={1}
        step={0.01}
        value={especular}
        text={`${number(100 * especular)}%`}
        onMove={(value) => view.setState({ especular: value })}
      />
      <Slider
        label={t('superficie.aparencia.opacidade')}
        name={t('superficie.aparencia.opacidade_aria')}
        min={0.1}
        max={1}
        step={0.01}
        value={opacidade}
        text={`${number(100 * opacidade)}%`}
        onMove={(value) => view.setState({ opacidade: value })}
      />
    </section>
  )
}

/**
 * One place in the heading serves two buttons: without a reference it loads one, with a reference
 * it removes it. Loading needs the GPU renderer and goes through `run`, whose `busy` shows on the
 * button. Removing is tied to neither, so a reference can be taken away whatever the renderer is.
 * The reference may be there without a mesh, and then counts as having 0 vertices.
 */
function ReferenceSection() {
  const view = useSurface()
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  const motor = useSurfaceState((state) => state.motor)
  const reference = useSurfaceState((state) => state.referencia)
  const shown = useSurfaceState((state) => state.mostrarReferencia)
  return (
    <section>
      <div className="section-head">
        <h3>{t('superficie.referencia.titulo')}</h3>
        <span className="spacer" />
        {reference ? (
          <Button size="sm" variant="subtle" onClick={() => removerReferencia(view)}>
            {t('acao.remover')}
          </Button>
        ) : (
          <Button
            size="sm"
            variant="subtle"
            icon="📂"
            title={t('superficie.referencia.carregar_titulo')}
            loading={busy}
            disabled={motor !== 'gpu'}
            onClick={() => run(() => carregarReferencia(view))}
          >
            {t('superficie.referencia.carregar')}
          </Button>
        )}
      </div>
      {reference ? (
        <>
          <p className="cut" title={reference.path}>
            {baseName(reference.path)}
          </p>
          <p className="faint">
            {t('superficie.referencia.resumo', {
              vertices: verticesText(reference.malha?.vertexCount ?? 0),
            })}
          </p>
          <Switch
            label={t('superficie.referencia.exibir')}
            checked={shown}
            onChange={(checked) => view.setState({ mostrarReferencia: checked })}
          />
        </>
      ) : (
        <p className="faint">{t('superficie.referencia.dica')}</p>
      )}
    </section>
  )
}

/**
 * A table of facts about the mesh and its file. Nothing is drawn until there is a mesh.
 */
function PropertySection() {
  const { path } = useSurface()
  const { t } = useI18n()
  const malha = useSurfaceState((state) => state.malha)
  // Subscribes to the number, not to the array: a new array of the same length doesn't draw the
  // table again.
  const overlays = useSurfaceState((state) => state.overlays.length)
  const motor = useSurfaceState((state) => state.motor)
  // Below all the hooks, because the mesh can arrive after the first drawing.
  if (!malha) return null
  const { format, hemisphere, structure, vertexCount, faceCount, bounds, center, area } = malha
  // `bounds` has the three minima first and then the three maxima, so axis 1 reads entries 1 and
  // 4.
  const range = (axis: number) => `${number(bounds[axis], 1)} … ${number(bounds[axis + 3], 1)} mm`
  // Keys are kept here and translated below; the type lets a misspelt key show up when compiling.
  // The area comes in mm² and is divided by 100 for cm², so 90,000 mm² is also given as 900 cm².
  // An unknown format has a translated text, the others a fixed name, and an empty `structure`
  // becomes a dash.
  const rows: [TextKey, string][] = [
    ['superficie.propriedade.arquivo', baseName(path)],
    [
      'superficie.propriedade.formato',
      format === 'desconhecido' ? t('superficie.formato.desconhecido') : FORMAT_NAMES[format],
    ],
    ['superficie.propriedade.hemisferio', t(`superficie.hemisferio.${hemisphere}`)],
    ['superficie.propriedade.estrutura', structure || '—'],
    ['superficie.propriedade.vertices', number(vertexCount)],
    ['superficie.propriedade.faces', number(faceCount)],
    ['superficie.propriedade.caixa_x', range(0)],
    ['superficie.propriedade.caixa_y', range(1)],
    ['superficie.propriedade.caixa_z', range(2)],
    ['superficie.propriedade.centro', `${placeText(center)} mm`],
    ['superficie.propriedade.area', `${number(area / 100, 1)} cm² · ${number(area)} mm²`],
    ['superficie.propriedade.sobreposicoes', number(overlays)],
    ['superficie.propriedade.renderizacao', t(MOTOR_LABEL[motor])],
  ]
  return (
    <section>
      <h3>{t('superficie.propriedades.titulo')}</h3>
      <FactsTable
        heads={[t('superficie.propriedades.coluna_propriedade'), t('superficie.propriedades.coluna_valor')]}
        rows={rows.map(([key, value]) => [t(key), value])}
      />
    </section>
  )
}

/**
 * Each row pairs a list of keys or mouse actions with what they do. The list can have more than
 * one entry, as for shifting the view, and `Shift` is left untranslated as the name of a key.
 */
function NavigationSection() {
  const { path } = useSurface()
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('superficie.navegacao.titulo')}</h3>
      <Gestures
        rows={[
          [[t('superficie.navegacao.arrastar')], t('superficie.navegacao.arrastar_texto')],
          [[t('superficie.navegacao.roda')], t('superficie.navegacao.roda_texto')],
          [[t('superficie.navegacao.botao_meio'), 'Shift'], t('superficie.navegacao.deslocar_texto')],
          [[t('superficie.navegacao.botao_direito')], t('superficie.navegacao.botao_direito_texto')],
          [[t('superficie.navegacao.teclas_vistas')], t('superficie.navegacao.vistas_texto')],
        ]}
      />
      <p className="path" title={path}>
        {path}
      </p>
    </section>
  )
}
