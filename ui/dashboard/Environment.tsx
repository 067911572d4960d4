/*
 * Shows the state of R, of the session and of the working folder as three rows with the same
 * layout. Environment reads the three from the store and gives each to its own component, which
 * turns it into the label, state and texts that Place draws. The search for R is one function
 * shared by the button of the heading and the one in the alert, so both show the same progress.
 * The alert appears under the rows only once R is known to be unavailable, not while that is still
 * open.
 */
import type { ReactNode } from 'react'
import type { AuthStatus } from '../../shared/account'
import { CRAN_SITE } from '../../shared/constants'
import type { RInfo } from '../../shared/r'
import {
  Alert,
  Button,
  baseName,
  Dot,
  dateTime,
  dirName,
  openExternal,
  openPath,
  openSettings,
  Section,
  Spinner,
  shortPath,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'

/** Whether R, the account and the working folder are there. */
export function Environment() {
  const { t } = useI18n()
  const r = useStore((state) => state.rInfo)
  const auth = useStore((state) => state.auth)
  const folder = useStore((state) => state.settings?.workspacePath)
  const [searching, run] = useOneAtATime()
  // The action is taken from the store at the click, so the component needn't subscribe to it.
  // What it returns isn't used here: the rows change when rInfo in the store does.
  const findR = () => run(() => useStore.getState().refreshR(true))
  return (
    <Section
      icon="🖥️"
      title={t('painel.ambiente.titulo')}
      aside={
        <Button
          size="sm"
          variant="ghost"
          title={t('painel.ambiente.procurar_r_titulo')}
          loading={searching}
          onClick={findR}
        >
          {t('painel.ambiente.procurar_r')}
        </Button>
      }
    >
      <div className="rows">
        <RPlace r={r} />
        <SessionPlace auth={auth} />
        <FolderPlace folder={folder} />
      </div>
      {r && !r.available && <NoR error={r.error} searching={searching} onSearch={findR} />}
    </Section>
  )
}

/**
 * What the three rows have in common; each caller decides its own state and texts, and Place only
 * lays them out.
 */
interface PlaceProps {
  label: string
  /** None while nobody knows. */
  state?: 'ok' | 'warn' | 'err'
  value: string
  /**
   * Without it the second line is left out altogether.
   */
  detail?: string
  /** The whole of what the detail shortens. */
  hint?: string
  /**
   * Stands at the end of the row, for buttons that act on the place.
   */
  children?: ReactNode
}

/**
 * A missing state draws the spinner instead of a dot, so a caller that has an answer must pass a
 * state, or the row seems to wait for ever.
 */
function Place({ label, state, value, detail, hint, children }: PlaceProps) {
  return (
    <div className="place">
      <span className="dim small">{label}</span>
      <div>
        <div className="what">
          {state ? <Dot state={state} /> : <Spinner />}
          <span className="cut">{value}</span>
        </div>
        {detail && (
          <div className="faint small cut" title={hint}>
            {detail}
          </div>
        )}
      </div>
      {children}
    </div>
  )
}

/**
 * Tells three cases apart: null is not known yet and gets the spinner, an unavailable R is an
 * error, and the rest shows version and path. The test for null has to come first, as the next one
 * reads a field of r.
 */
function RPlace({ r }: { r: RInfo | null }) {
  const { t } = useI18n()
  const label = t('painel.ambiente.runtime')
  if (!r) return <Place label={label} value={t('painel.ambiente.procurando_r')} />
  if (!r.available)
    return (
      <Place
        label={label}
        state="err"
        value={t('painel.ambiente.r_nao_encontrado')}
        detail={t('painel.ambiente.r_indisponivel')}
      />
    )
  // versionMajorMinor wins over version: with "4.4" and "4.4.1" the value reads "R 4.4". If the
  // shortened path comes out empty, a text says that it is missing. The hint accepts undefined but
  // not null, hence the conversion.
  return (
    <Place
      label={label}
      state="ok"
      value={`R ${r.versionMajorMinor ?? r.version ?? ''}`}
      detail={shortPath(r.rscriptPath, 42) || t('painel.ambiente.caminho_ausente')}
      hint={r.rscriptPath ?? undefined}
    />
  )
}

/**
 * Each state other than "signed-out" is taken to carry a session, which is read without a further
 * test. A new state without one would need its own branch before that.
 */
function SessionPlace({ auth }: { auth: AuthStatus }) {
  const { t, tn } = useI18n()
  const label = t('painel.ambiente.sessao')
  if (auth.state === 'signed-out')
    return (
      <Place
        label={label}
        state="err"
        value={t('painel.ambiente.desconectado')}
        detail={t('painel.ambiente.entre_novamente')}
      />
    )
  const { offline, offlineDaysLeft, lastVerifiedAt, portalUrl } = auth.session
  // The days get their singular or plural form here and go into the offline warning as a finished
  // phrase.
  const dias = tn('painel.ambiente.dias_restantes', offlineDaysLeft)
  return offline ? (
    <Place
      label={label}
      state="warn"
      value={t('painel.ambiente.offline')}
      detail={t('painel.ambiente.offline_aviso', { dias })}
    />
  ) : (
    <Place
      label={label}
      state="ok"
      value={t('painel.ambiente.conectado')}
      detail={t('painel.ambiente.verificada_em', { data: dateTime(lastVerifiedAt) })}
      hint={portalUrl}
    />
  )
}

/**
 * Settings that aren't there yet and settings without a path both arrive as undefined and show the
 * same warning, with a button that leads to the settings.
 */
function FolderPlace({ folder }: { folder: string | undefined }) {
  const { t } = useI18n()
  const label = t('painel.ambiente.pasta')
  if (!folder)
    return (
      <Place label={label} state="warn" value={t('painel.ambiente.pasta_indefinida')}>
        <Button size="sm" title={t('painel.ambiente.definir_titulo')} onClick={() => openSettings()}>
          {t('painel.ambiente.definir_agora')}
        </Button>
      </Place>
    )
  // The path is split over two lines: for /home/lab/study the value is the last part, "study", and
  // the detail is what comes before it, shortened. The hint keeps the whole path.
  return (
    <Place
      label={label}
      state="ok"
      value={baseName(folder)}
      detail={shortPath(dirName(folder), 40)}
      hint={folder}
    >
      <Button
        size="sm"
        title={t('painel.ambiente.abrir_pasta_titulo')}
        onClick={() => openPath(folder, 'painel.toast.pasta_falhou')}
      >
        {t('painel.ambiente.abrir_pasta')}
      </Button>
      <Button
        size="sm"
        variant="subtle"
        title={t('painel.ambiente.alterar_titulo')}
        onClick={() => openSettings()}
      >
        {t('painel.ambiente.alterar')}
      </Button>
    </Place>
  )
}

/**
 * The parent owns the search, so that this button and the one in the heading start the same one
 * and are busy together.
 */
interface NoRProps {
  /**
   * If undefined, the sentence with the detail is left out and the rest of the alert stays.
   */
  error: string | undefined
  searching: boolean
  onSearch: () => void
}

/**
 * Offers three ways on: the download page in the browser, another search on this machine, and the
 * settings opened at "r" to point to it by hand.
 */
function NoR({ error, searching, onSearch }: NoRProps) {
  const { t } = useI18n()
  return (
    <Alert kind="warning" title={t('painel.r_alerta.titulo')}>
      {t('painel.r_alerta.texto_antes')} <span className="mono">Rscript</span>{' '}
      {t('painel.r_alerta.texto_depois')} {error && t('painel.r_alerta.detalhe', { erro: error })}
      <div className="quick">
        <Button
          size="sm"
          variant="primary"
          title={t('painel.r_alerta.baixar_titulo')}
          onClick={() => openExternal(CRAN_SITE, 'painel.toast.navegador_falhou')}
        >
          {t('painel.r_alerta.baixar')}
        </Button>
        <Button size="sm" title={t('painel.r_alerta.procurar_titulo')} loading={searching} onClick={onSearch}>
          {t('painel.r_alerta.procurar')}
        </Button>
        <Button
          size="sm"
          variant="ghost"
          title={t('painel.r_alerta.manual_titulo')}
          onClick={() => openSettings('r')}
        >
          {t('painel.r_alerta.manual')}
        </Button>
      </div>
    </Alert>
  )
}
