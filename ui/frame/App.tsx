import { useEffect, useState } from 'react'
import { LoginView } from '../login'
import { Paleta } from '../palette'
import { WorkspaceGone } from '../settings/WorkspaceGone'
import { api } from '../shell/api'
import { Boundary } from '../shell/Boundary'
import { Toasts } from '../shell/frame/Toasts'
import { classes, Spinner } from '../shell/kit'
import { t } from '../shell/language'
import { type Part, part, ShowPart } from '../shell/Part'
import { logoUrl } from '../shell/pictures'
import { navigate, ROUTES, useRoute } from '../shell/router'
import { whenOthersSignIn } from '../shell/session'
import { signedInPerson, subscribeToMainProcess, useStore } from '../shell/store'
import { KeptViewer, ViewerPlace } from './KeptViewer'
import { Rail } from './Rail'
import { RouteOutlet } from './RouteOutlet'
import { StatusBar } from './StatusBar'
import { Titlebar } from './Titlebar'

// Their unsaved work is kept as each document goes.
whenOthersSignIn(() => {
  useStore.setState({ openDocs: [], activeDocPath: null })
  navigate(ROUTES.dashboard)
})

const FIRST_START: Part<object> = part(async () => (await import('../setup')).FirstStart)

export function App() {
  return (
    <>
      <Boundary>
        <Content />
      </Boundary>
      <KeptViewer />
    </>
  )
}

/** Decides what the window shows: loading, the first-run setup, the sign-in or the workbench. */
function Content() {
  const booted = useStore((state) => state.booted)
  const signedIn = useStore((state) => state.auth.state === 'signed-in')
  const setupPending = useSetupPending()

  useEffect(() => {
    useStore.getState().boot()
    const unsubscribe = subscribeToMainProcess()
    const unsubscribeMenu = api.onNavigate((route) => {
      if (signedInPerson() !== null) navigate(route)
      else useStore.getState().toast({ kind: 'info', title: t('erro.ipc.sem_sessao') })
    })
    if (!location.hash) navigate(ROUTES.dashboard)
    return () => {
      unsubscribe()
      unsubscribeMenu()
    }
  }, [])

  // Until it is known, the sign-in would only flash up before the setup.
  if (!booted || setupPending === null) return <Carregando texto="Iniciando o Trevalion Lumacrest…" />
  if (setupPending)
    return (
      <>
        <Boundary onClose={api.setup.concluir}>
          <ShowPart part={FIRST_START} props={{}} />
        </Boundary>
        <Toasts />
      </>
    )
  if (!signedIn)
    return (
      <>
        <LoginView />
        <Toasts />
      </>
    )
  return <Shell />
}

function Shell() {
  const { path } = useRoute()
  const expanded = useStore((state) => state.railExpanded)
  return (
    <>
      <div className={classes('shell', !expanded && 'narrow')}>
        <Titlebar />
        <Rail />
        <main>
          <RouteOutlet path={path} />
          <ViewerPlace />
        </main>
        <StatusBar />
      </div>
      <Toasts />
      <Paleta />
      <WorkspaceGone />
    </>
  )
}

export function Carregando({ texto }: { texto: string }) {
  return (
    <div className="starting">
      <img src={logoUrl} width={54} height={54} alt="" />
      <div className="loading" role="status">
        <Spinner /> {texto}
      </div>
    </div>
  )
}

/** Whether the first-run setup is still to be done; null until the back end has said so. */
function useSetupPending(): boolean | null {
  const [pending, setPending] = useState<boolean | null>(null)
  useEffect(() => {
    let mounted = true
    const take = (isPending: boolean) => {
      if (!mounted) return
      setPending(isPending)
      // It comes while the rest still starts. If it fails, its place tries again and tells.
      if (isPending) FIRST_START.load().catch(() => {})
    }
    // The answer comes after a check of R and Python; the back end tells its state before.
    const unsubscribe = api.setup.onProgress((state) => take(state.primeiraExecucao))
    api.setup.state().then(
      (state) => take(state.primeiraExecucao),
      () => take(false),
    )
    return () => {
      mounted = false
      unsubscribe()
    }
  }, [])
  return pending
}
