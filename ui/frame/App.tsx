import { useEffect, useState } from 'react'
import { LoginView } from '../login'
import { Paleta } from '../palette'
import { WorkspaceGone } from '../settings/WorkspaceGone'
import { api } from '../shell/api'
import { Boundary } from '../shell/Boundary'
import { Toasts } from '../shell/frame/Toasts'
import { classes, Spinner } from '../shell/kit'
import { logoUrl } from '../shell/pictures'
import { navigate, ROUTES, useRoute } from '../shell/router'
import { subscribeToMainProcess, useStore } from '../shell/store'
import { KeptViewer, ViewerPlace } from './KeptViewer'
import { Rail } from './Rail'
import { RouteOutlet } from './RouteOutlet'
import { StatusBar } from './StatusBar'
import { Titlebar } from './Titlebar'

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
    const unsubscribeMenu = api.onNavigate((route) => navigate(route))
    if (!location.hash) navigate(ROUTES.dashboard)
    return () => {
      unsubscribe()
      unsubscribeMenu()
    }
  }, [])

  if (!booted) return <Carregando texto="Iniciando o Trevalion Lumacrest…" />
  if (setupPending)
    return (
      <>
        <RouteOutlet path={ROUTES.setup} />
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

/** True while the back end says that the first-run setup is still to be done. */
function useSetupPending(): boolean {
  const [pending, setPending] = useState(false)
  useEffect(() => {
    let mounted = true
    const take = (isPending: boolean) => mounted && setPending(isPending)
    api.setup.state().then(
      (state) => take(state.primeiraExecucao),
      () => take(false),
    )
    const unsubscribe = api.setup.onProgress((state) => take(state.primeiraExecucao))
    return () => {
      mounted = false
      unsubscribe()
    }
  }, [])
  return pending
}
