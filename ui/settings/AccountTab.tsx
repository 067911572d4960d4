/*
 * Shows the signed-in person, the state of the session and the portal's address, or just a notice
 * when nobody is signed in. The session comes in as a prop and is never changed here directly:
 * checking it again asks the back end, puts the answer into the shared store and then tells the
 * result in a toast, while signing out calls the store after a confirmation. Two portal addresses
 * are at play, the one in the settings and the one the session belongs to, and a difference
 * between them is pointed out before anything else.
 */
import { useState } from 'react'
import type { PortalSession } from '../../shared/account'
import {
  Alert,
  api,
  Button,
  ConfirmDialog,
  dateShort,
  dateTime,
  Empty,
  joinPortalPath,
  PORTAL_HISTORY_PATH,
  relativeTime,
  Section,
  Tag,
  type ToastRequest,
  tellFailure,
  t as translate,
  tn as translatePlural,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { PortalAddress } from './PortalAddress'
import { ExternalButton, InfoRow } from './parts'

/**
 * Has no host, because joinPortalPath combines it with the portal address in use.
 */
const PORTAL_PROFILE_PATH = '/portal/'
/**
 * Stands in for an institution or research area that is missing or empty.
 */
const NONE = '—'

export interface AccountTabProps {
  /** null when nobody is signed in. */
  session: PortalSession | null
  /**
   * The address in use now. The session carries a portalUrl of its own, and the two can differ.
   */
  portalUrl: string
  onOpenExternal: (address: string) => Promise<void>
}

/** Who is signed in, how the session stands, and where the portal is. */
export function AccountTab({ session, portalUrl, onOpenExternal }: AccountTabProps) {
  // Called before the early return, since React needs the same hooks to run in the same order
  // whether or not there is a session.
  const { t } = useI18n()
  if (!session)
    return (
      <Empty icon="🔒" title={t('config.conta.sem_sessao.titulo')}>
        {t('config.conta.sem_sessao.texto')}
      </Empty>
    )
  // Reached only with a session, so the section with the portal's address is also left out when
  // nobody is signed in.
  return (
    <>
      <div className="two">
        <Profile user={session.user} portalUrl={portalUrl} onOpenExternal={onOpenExternal} />
        <Session session={session} portalUrl={portalUrl} />
      </div>
      <PortalAddress portalUrl={portalUrl} />
    </>
  )
}

/**
 * Leaves out the session, which may be null, and asks for its user instead, so Profile needs no
 * check for null.
 */
interface ProfileProps extends Omit<AccountTabProps, 'session'> {
  user: PortalSession['user']
}

/**
 * Both links are built from the portal address in use, not from the one stored in the session. The
 * optional fields use || and not ??, so an empty string gets the dash as well.
 */
function Profile({ user, portalUrl, onOpenExternal }: ProfileProps) {
  const { t } = useI18n()
  return (
    <Section icon="👤" title={t('config.conta.pesquisador.titulo')}>
      <dl className="facts">
        <InfoRow label={t('config.conta.campo.nome')} value={user.name} />
        <InfoRow label={t('config.conta.campo.email')} value={user.email} mono />
        <InfoRow label={t('config.conta.campo.instituicao')} value={user.institution || NONE} />
        <InfoRow label={t('config.conta.campo.area')} value={user.researchArea || NONE} />
        <InfoRow label={t('config.conta.campo.criada_em')} value={dateShort(user.createdAt)} />
      </dl>
      <div className="actions">
        <ExternalButton
          label={t('config.conta.acao.perfil')}
          address={joinPortalPath(portalUrl, PORTAL_PROFILE_PATH)}
          onOpenExternal={onOpenExternal}
        />
        <ExternalButton
          label={t('config.conta.acao.historico')}
          address={joinPortalPath(portalUrl, PORTAL_HISTORY_PATH)}
          onOpenExternal={onOpenExternal}
        />
      </div>
    </Section>
  )
}

function Session({ session, portalUrl }: { session: PortalSession; portalUrl: string }) {
  const { t, tn } = useI18n()
  // While checking is true, the button that starts revalidate shows itself as loading.
  const [checking, run] = useOneAtATime()
  // The sign-out button only opens the question; logout is called from the dialog's confirmation
  // alone.
  const [leaving, setLeaving] = useState(false)
  const { offline, lastVerifiedAt } = session

  // The last check is shown twice, as a date and as a distance from now. No timer here keeps that
  // distance moving; it is worked out anew when the section is drawn again.
  return (
    <Section
      icon={offline ? '📴' : '🔗'}
      title={t('config.conta.sessao.titulo')}
      aside={
        offline ? (
          <Tag variant="warn">{t('config.conta.sessao.tag_offline')}</Tag>
        ) : (
          <Tag variant="ok">{t('config.conta.sessao.tag_online')}</Tag>
        )
      }
    >
      <dl className="facts">
        <InfoRow
          label={t('config.conta.campo.ultima_verificacao')}
          value={`${dateTime(lastVerifiedAt)} (${relativeTime(lastVerifiedAt)})`}
        />
        <InfoRow label={t('config.conta.campo.validade')} value={dateTime(session.expiresAt)} />
        <InfoRow
          label={t('config.conta.campo.offline_restante')}
          value={tn('config.conta.dias', session.offlineDaysLeft)}
        />
        <InfoRow label={t('config.conta.campo.portal_sessao')} value={session.portalUrl} mono />
      </dl>
      <SessionAdvice session={session} portalUrl={portalUrl} />
      <div className="actions">
        <Button
          variant="primary"
          title={t('config.conta.acao.revalidar_dica')}
          loading={checking}
          onClick={() => run(revalidate)}
        >
          {t('config.conta.acao.revalidar')}
        </Button>
        <Button variant="danger" title={t('config.conta.acao.sair_dica')} onClick={() => setLeaving(true)}>
          {t('config.conta.acao.sair')}
        </Button>
      </div>
      <p className="small faint">{t('config.conta.nota_acesso')}</p>
      <ConfirmDialog
        open={leaving}
        danger
        title={t('config.conta.sair.titulo')}
        message={t('config.conta.sair.mensagem')}
        confirmLabel={t('config.conta.acao.sair')}
        onCancel={() => setLeaving(false)}
        onConfirm={() => {
          // Closes the dialog before logout is called, so its state is settled whatever becomes of
          // this section afterwards.
          setLeaving(false)
          useStore.getState().logout()
        }}
      />
    </Section>
  )
}

/**
 * Gives one alert, and the order of the checks decides which. With a session from portal A that is
 * offline, while portal B is set, only the warning about the other portal appears, not the one
 * about being offline.
 */
function SessionAdvice({ session, portalUrl }: { session: PortalSession; portalUrl: string }) {
  const { t, tn } = useI18n()
  if (session.portalUrl !== portalUrl)
    return <Alert kind="warning">{t('erro.conta.outro_portal', { portal: session.portalUrl })}</Alert>
  if (session.offline)
    return (
      <Alert kind="warning" title={t('config.conta.alerta.offline_titulo')}>
        {t('config.conta.alerta.offline_texto', { dias: tn('config.conta.dias', session.offlineDaysLeft) })}
      </Alert>
    )
  return (
    <Alert kind="success" title={t('config.conta.alerta.online_titulo')}>
      {t('config.conta.alerta.online_texto')}
    </Alert>
  )
}

/**
 * Runs from a click and not during rendering, so it reads the store with getState instead of
 * subscribing. If the refresh is rejected, setAuth is not reached and the stored session stays as
 * it was; the person is only told of the failure.
 */
async function revalidate() {
  const { setAuth, toast } = useStore.getState()
  try {
    const auth = await api.auth.refresh()
    setAuth(auth)
    // An answer alone does not mean that the session is good: it may say signed out or offline, so
    // outcome chooses the wording from the answer itself.
    toast(outcome(auth))
  } catch (error) {
    tellFailure('config.conta.toast.revalidar_erro', error)
  }
}

/**
 * Turns the answer of a refresh into a toast. It uses the translate functions imported from the
 * shell, because hooks may not be called outside a component.
 */
function outcome(auth: ReturnType<typeof useStore.getState>['auth']): ToastRequest {
  // Has to come first: only after this state is ruled out does the type let auth.session be read.
  // A reason that is missing or empty gives way to the general message.
  if (auth.state === 'signed-out')
    return {
      kind: 'warning',
      title: translate('config.conta.toast.encerrada_titulo'),
      message: auth.reason || translate('config.conta.toast.encerrada_msg'),
    }
  const { offline, offlineDaysLeft, lastVerifiedAt } = auth.session
  // The call went through, yet the session counts as offline, so this is a warning and not a
  // success. The days left are first put into their own plural form, and that phrase then goes
  // into the message.
  if (offline)
    return {
      kind: 'warning',
      title: translate('config.conta.toast.offline_titulo'),
      message: translate('config.conta.toast.offline_msg', {
        dias: translatePlural('config.conta.dias_offline', offlineDaysLeft),
      }),
    }
  return {
    kind: 'success',
    title: translate('config.conta.toast.revalidada_titulo'),
    message: translate('config.conta.toast.revalidada_msg', { quando: dateTime(lastVerifiedAt) }),
  }
}
