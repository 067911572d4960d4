/*
 * Draws the choices for language, code editor, image viewer, assistant and the history shared with
 * the portal. Current values come in through the settings prop, and a change goes to the store as
 * a patch naming only what was touched; no component here keeps a copy, so the controls and
 * previews follow the settings once the parent passes new ones. Language is the exception: it is
 * read and changed through useI18n and is not part of that prop.
 */
import type { AppSettings, SettingsPatch } from '../../shared/app'
import {
  Alert,
  COLORMAP_NAMES,
  Field,
  type Preference,
  Section,
  Select,
  Switch,
  useI18n,
  useStore,
} from '../shell'
import { AssistantLevel } from './AssistantLevel'
import { ColormapPreview } from './ColormapPreview'
import { CodeBox } from './parts'

/**
 * Steps of one up to 18, then of two. A size outside the list can still stand in the settings, and
 * Options takes care of that.
 */
const FONT_SIZES = [10, 11, 12, 13, 14, 15, 16, 17, 18, 20, 22, 24]
const TAB_SIZES = [2, 3, 4, 6, 8]

/** Each language by its own name. */
const LANGUAGES = [
  ['pt', 'Português'],
  ['en', 'English'],
  ['es', 'Español'],
] as const

export interface AppearanceTabProps {
  settings: AppSettings
}

/** How the application looks and what it tells others. Each choice is saved at once. */
export function AppearanceTab({ settings }: AppearanceTabProps) {
  // Each section gets just its own part of the settings; Language gets none, as it has another
  // source.
  return (
    <>
      <Language />
      <div className="two">
        <Editor editor={settings.editor} />
        <Viewer viewer={settings.viewer} />
      </div>
      <AssistantLevel level={settings.assistantContextLevel} />
      <PortalHistory enabled={settings.syncHistoryWithPortal} />
    </>
  )
}

/**
 * Shared by the sections below. A patch is partial at both levels: choosing size 14 sends {
 * editor: { fontSize: 14 } } and leaves the tab size and the other groups unmentioned. The call is
 * not waited for, and the store is read at that moment without subscribing to it.
 */
function save(patch: SettingsPatch) {
  useStore.getState().saveSettings(patch)
}

/**
 * The preference is not the same as the language on the screen, since it may also be "auto". The
 * cast to Preference rests on the options being "auto" and the codes in LANGUAGES, so a code added
 * there must be a valid Preference too.
 */
function Language() {
  const { t, preferencia, trocar } = useI18n()
  return (
    <Section icon="🌐" title={t('idioma.rotulo')}>
      <Field hint={t('config.aparencia.idioma.dica')} className="short">
        <select
          className="input"
          aria-label={t('idioma.rotulo')}
          value={preferencia}
          onChange={(event) => trocar(event.target.value as Preference)}
        >
          <option value="auto">{t('idioma.auto')}</option>
          {LANGUAGES.map(([idioma, name]) => (
            <option key={idioma} value={idioma} lang={idioma}>
              {name}
            </option>
          ))}
        </select>
      </Field>
    </Section>
  )
}

function Editor({ editor }: { editor: AppSettings['editor'] }) {
  const { t } = useI18n()
  // Only what was changed: a second choice may come before the first is answered.
  const change = (patch: SettingsPatch['editor']) => save({ editor: patch })
  // A few lines of R for the preview, rebuilt on each render. The indent is written with real
  // spaces, so a tab size of 4 puts four of them before the call and a new choice can be seen at
  // once. Size and wrapping are passed to the box; the minimap has no effect on this preview.
  const sample = [
    `# ${t('config.aparencia.editor.amostra_comentario')}`,
    'ajustar_modelo <- function(dados, alvo) {',
    `${' '.repeat(editor.tabSize)}stats::glm(alvo ~ ., data = dados, family = binomial())`,
    '}',
  ].join('\n')
  // A select hands back its value as a string, so both handlers turn it into a number: "14"
  // becomes 14. Without that, text would be saved, and the strict comparison in Options would no
  // longer find it among the offered numbers.
  return (
    <Section icon="⌨️" title={t('config.aparencia.editor.titulo')}>
      <div className="fields">
        <Field label={t('config.aparencia.editor.fonte')} hint={t('config.aparencia.editor.fonte_dica')}>
          <select
            className="input"
            aria-label={t('config.aparencia.editor.fonte_aria')}
            value={editor.fontSize}
            onChange={(event) => change({ fontSize: Number(event.target.value) })}
          >
            <Options values={FONT_SIZES} chosen={editor.fontSize} label={(size) => `${size} px`} />
          </select>
        </Field>
        <Field
          label={t('config.aparencia.editor.tabulacao')}
          hint={t('config.aparencia.editor.tabulacao_dica')}
        >
          <select
            className="input"
            value={editor.tabSize}
            onChange={(event) => change({ tabSize: Number(event.target.value) })}
          >
            <Options
              values={TAB_SIZES}
              chosen={editor.tabSize}
              label={(total) => t('config.aparencia.editor.espacos', { total })}
            />
          </select>
        </Field>
      </div>
      <div className="switches">
        <Switch
          label={t('config.aparencia.editor.quebrar_linhas')}
          checked={editor.wordWrap}
          onChange={(wordWrap) => change({ wordWrap })}
        />
        <Switch
          label={t('config.aparencia.editor.minimapa')}
          checked={editor.minimap}
          onChange={(minimap) => change({ minimap })}
        />
      </div>
      <figure>
        <figcaption className="small faint">{t('config.aparencia.editor.previa')}</figcaption>
        <CodeBox code={sample} wrap={editor.wordWrap} style={{ fontSize: editor.fontSize }} />
      </figure>
    </Section>
  )
}

interface OptionsProps {
  values: number[]
  /**
   * The value in the settings, which need not be one of those offered.
   */
  chosen: number
  label: (value: number) => string
}

/** A value that is not offered, but stands in the settings, is shown until another is chosen. */
function Options({ values, chosen, label }: OptionsProps) {
  // React needs an option that matches the select's value, or the browser would display another
  // one. With a font size of 19, which is not in FONT_SIZES, a hidden option "19 px" is added;
  // once 18 is chosen and comes back through the settings, it is no longer drawn. A tab size of 5
  // is treated alike.
  return (
    <>
      {!values.includes(chosen) && (
        <option value={chosen} hidden>
          {label(chosen)}
        </option>
      )}
      {values.map((value) => (
        <option key={value} value={value}>
          {label(value)}
        </option>
      ))}
    </>
  )
}

function Viewer({ viewer }: { viewer: AppSettings['viewer'] }) {
  const { t } = useI18n()
  // Like the editor's, this sends the one field that changed, so two quick choices do not
  // overwrite each other with old values.
  const change = (patch: SettingsPatch['viewer']) => save({ viewer: patch })
  // Colour map labels are looked up under a key made from the name, so each entry of
  // COLORMAP_NAMES needs a text of its own. The preview is given the name from the settings and
  // thus shows the map that is set, not one merely pointed at in the list.
  return (
    <Section icon="🧠" title={t('config.aparencia.visualizador.titulo')}>
      <div className="fields">
        <Field
          label={t('config.aparencia.visualizador.colormap')}
          hint={t('config.aparencia.visualizador.colormap_dica')}
        >
          <Select
            label={t('config.aparencia.visualizador.colormap_aria')}
            value={viewer.defaultColormap}
            options={COLORMAP_NAMES.map((name) => [name, t(`colormap.${name}`)])}
            onChange={(defaultColormap) => change({ defaultColormap })}
          />
        </Field>
      </div>
      <ColormapPreview name={viewer.defaultColormap} />
      <div className="switches">
        <Switch
          label={t('config.aparencia.visualizador.suavizar')}
          checked={viewer.interpolate}
          onChange={(interpolate) => change({ interpolate })}
        />
        <Switch
          label={t('config.aparencia.visualizador.cruz')}
          checked={viewer.showCrosshair}
          onChange={(showCrosshair) => change({ showCrosshair })}
        />
        <Switch
          label={t('config.aparencia.visualizador.sincronizar')}
          checked={viewer.syncSlices}
          onChange={(syncSlices) => change({ syncSlices })}
        />
      </div>
      <p className="small faint">{t('config.aparencia.visualizador.nota')}</p>
    </Section>
  )
}

/**
 * This setting lies at the top level of the settings, so its patch has no group around it. The
 * explanation of what is sent does not depend on the switch, so it can be read before turning the
 * switch on.
 */
function PortalHistory({ enabled }: { enabled: boolean }) {
  const { t } = useI18n()
  return (
    <Section icon="🔁" title={t('config.aparencia.espelhamento.titulo')}>
      <Switch
        label={t('config.aparencia.espelhamento.opcao')}
        checked={enabled}
        onChange={(syncHistoryWithPortal) => save({ syncHistoryWithPortal })}
      />
      <Alert quiet title={t('config.aparencia.espelhamento.enviado_titulo')}>
        {t('config.aparencia.espelhamento.enviado_texto')}
        <ul className="bullets">
          <li>
            <strong>{t('config.aparencia.espelhamento.buscas')}</strong> —{' '}
            {t('config.aparencia.espelhamento.buscas_detalhe')}
          </li>
          <li>
            <strong>{t('config.aparencia.espelhamento.downloads')}</strong> —{' '}
            {t('config.aparencia.espelhamento.downloads_detalhe')}
          </li>
        </ul>
        {t('config.aparencia.espelhamento.nota')}
      </Alert>
    </Section>
  )
}
