/*
 * Renders the sign-in form and carries an attempt from the fields to the store. submit checks both
 * fields, calls the login API and then either hands the result to setAuth or classifies the error
 * into a refusal. The refusal and the portal's state belong to the parent and come in as props,
 * while the fields, their errors and the submitting flag are local. Around the form stand the
 * notice of an ended session and a line on whether the portal answers.
 */
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { EMAIL } from '../../shared/account'
import {
  Alert,
  api,
  Button,
  Dot,
  errorMessage,
  Field,
  Icon,
  IconButton,
  joinPortalPath,
  openExternal,
  type PortalState,
  portalHost,
  Spinner,
  useI18n,
  useStore,
} from '../shell'
import { classifyErrorCode, portalDot, type Refusal } from './portal'

export interface SignInProps {
  portalUrl: string
  portal: PortalState
  /** Checks again and says how it went. */
  checkAloud: () => void
  /**
   * Gets the error text when a sign-in attempt fails with the kind "portal".
   */
  setUnreachable: (message: string) => void
  /**
   * Null when there is nothing to show. Its kind picks the alert's title and whether the alert
   * offers the portal buttons.
   */
  refusal: Refusal | null
  setRefusal: (refusal: Refusal | null) => void
  /**
   * Offered in two places: in the alert of a portal refusal and beside the failed reachability
   * line.
   */
  onChangeAddress: () => void
}

export function SignIn(props: SignInProps) {
  const { portalUrl, portal, checkAloud, setUnreachable, refusal, setRefusal, onChangeAddress } = props
  const { t, idioma } = useI18n()
  // Read once per render without subscribing, since just the actions are needed and no value that
  // the screen must follow.
  const { setAuth, toast } = useStore.getState()
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const [remember, setRemember] = useState(true)
  const [shown, setShown] = useState(false)
  const [emailError, setEmailError] = useState<string | null>(null)
  const [passwordError, setPasswordError] = useState<string | null>(null)
  const [submitting, setSubmitting] = useState(false)
  const passwordField = useRef<HTMLInputElement>(null)

  // The fields were disabled meanwhile, and a disabled field loses the focus.
  useEffect(() => {
    // Each failed attempt sets a new object, so the focus comes back even when the same refusal is
    // repeated. Clearing it to null leaves the focus where it is, which lets the user go on typing
    // in the email field.
    if (refusal) passwordField.current?.focus()
  }, [refusal])

  async function submit(event: FormEvent) {
    // Keeps the browser from sending the form and reloading the page. With noValidate on the form,
    // the checks below stand in for the browser's own.
    event.preventDefault()
    // A submission already under way must not start a second login.
    if (submitting) return
    // Goes before the checks, so an old refusal doesn't stand beside new field errors.
    setRefusal(null)
    const wrongEmail = !email.trim()
      ? t('login.validacao.email_vazio')
      : EMAIL.test(email.trim())
        ? null
        : t('login.validacao.email_invalido')
    // Just emptiness is checked, and the password is sent untrimmed: spaces can be part of it,
    // unlike in the email.
    const wrongPassword = password ? null : t('login.validacao.senha_vazia')
    setEmailError(wrongEmail)
    setPasswordError(wrongPassword)
    // Both errors are set before returning, so two bad fields are reported at once.
    if (wrongEmail || wrongPassword) return

    setSubmitting(true)
    // A failure can arrive as an answer with ok false or as a rejected promise. The catch gives
    // the second the shape of the first, with no code, so one path below handles both.
    const result = await api.auth
      .login({ email: email.trim(), password, remember })
      .catch((error) => ({ ok: false as const, error: errorMessage(error), code: undefined }))
    // Comes before the branches so that the fields are enabled again by the time the effect on
    // refusal moves the focus.
    setSubmitting(false)
    if (result.ok) {
      // The password has done its work, so it isn't kept in the component's state.
      setPassword('')
      // A good answer may carry a state other than "signed-in", and notRemembered is read just for
      // that one. The sign-in still goes ahead; the toast says that it won't be remembered.
      if (result.data.state === 'signed-in' && result.data.notRemembered)
        toast({
          kind: 'warning',
          title: t('login.toast.nao_lembrada'),
          message: t('login.toast.nao_lembrada_msg'),
          timeout: 15_000,
        })
      // Takes any state that a good answer brings, not just a completed sign-in.
      setAuth(result.data)
      return
    }
    // Every failure gets the alert. "credencial" also marks the password field, and "portal" also
    // passes the message up through setUnreachable; other kinds stop at the alert.
    const kind = classifyErrorCode(result.code)
    setRefusal({ kind, message: result.error })
    if (kind === 'credencial') setPasswordError(t('login.validacao.senha_incorreta'))
    if (kind === 'portal') setUnreachable(result.error)
  }

  async function signUp() {
    await openExternal(`${signUpUrl}?idioma=${idioma}`, 'login.toast.navegador_erro')
  }
  // Declared after signUp, which is fine because signUp runs on a click, once this render has
  // given the constant its value. The language is added there, so the link's title shows the
  // address without it.
  const signUpUrl = joinPortalPath(portalUrl, '/conta/registrar')

  return (
    <form className="sign-in" noValidate onSubmit={submit}>
      <div className="section-head">
        <Icon>🔐</Icon>
        <div>
          <h2>{t('login.form.titulo')}</h2>
          <p className="small dim">{t('login.form.subtitulo', { servidor: portalHost(portalUrl) })}</p>
        </div>
      </div>

      <EndedSession />
      {refusal?.kind === 'portal' ? (
        <Alert kind="error" title={t('login.erro.portal_titulo')}>
          {refusal.message}
          <div className="address">
            {t('login.erro.portal_endereco')} <span className="mono">{portalUrl}</span>
          </div>
          <div className="buttons">
            <Button size="sm" loading={portal.state === 'checking'} onClick={checkAloud}>
              {t('login.acao.testar_conexao')}
            </Button>
            <Button size="sm" variant="subtle" onClick={onChangeAddress}>
              {t('login.acao.alterar_endereco')}
            </Button>
          </div>
        </Alert>
      ) : (
        refusal && (
          <Alert kind="error" title={t(`login.erro.${refusal.kind}_titulo`)}>
            {refusal.message}
          </Alert>
        )
      )}

      <fieldset className="contents" disabled={submitting}>
        <Field label={t('login.campo.email')} error={emailError}>
          <input
            className="input large"
            name="username"
            inputMode="email"
            value={email}
            autoComplete="username"
            aria-label={t('login.campo.email_aria')}
            placeholder={t('login.campo.email_placeholder')}
            spellCheck={false}
            // biome-ignore lint/a11y/noAutofocus: signing in is all that this screen is for
            autoFocus
            onChange={(event) => {
              setEmail(event.target.value)
              setEmailError(null)
              // The refusal spoke of the values that were sent; the first change to either field
              // takes its alert away.
              setRefusal(null)
            }}
          />
        </Field>
        <Field label={t('login.campo.senha')} error={passwordError}>
          <div className="password">
            <input
              className="input large"
              name="password"
              ref={passwordField}
              type={shown ? 'text' : 'password'}
              value={password}
              autoComplete="current-password"
              aria-label={t('login.campo.senha_aria')}
              placeholder="••••••••"
              onChange={(event) => {
                setPassword(event.target.value)
                setPasswordError(null)
                // As with the email, though here the error may also be the "wrong password" mark
                // that a refusal left.
                setRefusal(null)
              }}
            />
            <IconButton
              size="sm"
              title={t(shown ? 'login.campo.senha_ocultar' : 'login.campo.senha_mostrar')}
              onClick={() => setShown(!shown)}
            >
              {shown ? '🙈' : '👁️'}
            </IconButton>
          </div>
        </Field>
        <label className="choice small dim">
          <input type="checkbox" checked={remember} onChange={(event) => setRemember(event.target.checked)} />
          {t('login.campo.lembrar')}
        </label>
        <Button type="submit" variant="primary" size="lg" loading={submitting}>
          {t(submitting ? 'login.acao.entrando' : 'login.acao.entrar')}
        </Button>
      </fieldset>

      <Reachability portal={portal} portalUrl={portalUrl}>
        <Button size="sm" variant="subtle" title={t('login.portal.testar_titulo')} onClick={checkAloud}>
          {t('login.portal.testar')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('login.portal.corrigir_titulo')}
          onClick={onChangeAddress}
        >
          {t('login.portal.corrigir')}
        </Button>
      </Reachability>

      <div className="sign-up small dim">
        {t('login.cadastro.pergunta')}{' '}
        <button type="button" className="link" title={signUpUrl} onClick={signUp}>
          {t('login.cadastro.link')}
        </button>
        <br />
        <span className="faint">{t('login.cadastro.aviso')}</span>
      </div>
    </form>
  )
}

/** Why the last session ended, until it has been read. */
function EndedSession() {
  const { t } = useI18n()
  const auth = useStore((state) => state.auth)
  // Holds the text that was dismissed rather than a flag, so a different reason shows up again. It
  // is local state: mounting the component anew forgets it.
  const [dismissed, setDismissed] = useState<string | null>(null)
  // Other states give undefined, and then nothing is drawn.
  const reason = auth.state === 'signed-out' ? auth.reason : undefined
  if (!reason || reason === dismissed) return null
  return (
    <Alert
      kind="warning"
      title={t('login.sessao.titulo')}
      action={
        <Button size="sm" onClick={() => setDismissed(reason)}>
          {t('login.sessao.entendi')}
        </Button>
      }
    >
      {reason}
    </Alert>
  )
}

interface ReachabilityProps {
  portal: PortalState
  /**
   * Used as the line's tooltip unless the check failed, when the error message takes its place.
   */
  portalUrl: string
  /** What can be done when the portal doesn't answer. */
  children: ReactNode
}

function Reachability({ portal, portalUrl, children }: ReachabilityProps) {
  const { t } = useI18n()
  // One function per state, of which just the one for the current state is called. A new state in
  // PortalState needs its entry here, or the lookup has nothing to call.
  const text = {
    idle: () => t('login.portal.nao_verificado'),
    checking: () => t('login.portal.verificando'),
    // The state is tested again because the lookup by key doesn't narrow the type, and version can
    // be read just from the "ok" form. Without a version the plainer text is used.
    ok: () =>
      portal.state === 'ok' && portal.version
        ? t('login.portal.acessivel_versao', { versao: portal.version })
        : t('login.portal.acessivel'),
    fail: () => t('login.portal.inacessivel'),
  }[portal.state]()
  // Governs the tooltip, the style of the text and whether the buttons passed as children appear.
  const failed = portal.state === 'fail'
  return (
    <div className="portal" title={failed ? portal.message : portalUrl}>
      {portal.state === 'checking' ? <Spinner /> : <Dot state={portalDot(portal.state)} />}
      <span className={failed ? 'failed' : undefined}>{text}</span>
      {failed && <span className="buttons">{children}</span>}
    </div>
  )
}
