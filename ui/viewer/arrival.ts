import { useEffect } from 'react'
import { openApplyModel } from '../apply-model'
import {
  api,
  errorMessage,
  forgetParams,
  navigate,
  ROUTES,
  type Route,
  shortPath,
  t,
  tellFailure,
  unwrap,
  useRoute,
  useStore,
  viewerRequest,
} from '../shell'
import { pickFiles } from './picker'
import { attach, openEntry, openPaths } from './state'

let handled: Route | null = null

/**
 * Does what a screen or a link asks for, each time that it asks. Whoever only goes back to an address finds the Viewer
 * as it was left.
 */
export function useArrival(displayed: boolean) {
  const route = useRoute()
  useEffect(() => {
    if (!displayed || route.path !== ROUTES.viewer || route === handled) return
    handled = route
    const request = viewerRequest(route)
    const isBack = route.revisited && history.state?.arrived
    const opened = request && !isBack && open(request)
    // The window's history keeps it for this address.
    history.replaceState({ arrived: true }, '')
    if (route.params.acao) act(route.params.acao, opened)
    if (route.params.ferramenta && !route.revisited) requireVolume()
  }, [route, displayed])
}

/** The menu's and the palette's commands, and those for a file that is being opened. */
async function act(action: string, opened: Promise<void> | null | false) {
  forgetParams()
  if (action === 'abrir' || action === 'abrir-imagem') pickFiles()
  if (action === 'aplicar-ia') {
    await opened
    openApplyModel()
  }
}

/** The palette offers the painting tools over any file. They must not be taken up later, by a volume that comes to the front. */
function requireVolume() {
  const { openDocs, activeDocPath, toast } = useStore.getState()
  if (openDocs.find(({ path }) => path === activeDocPath)?.kind === 'nifti') return
  toast({ kind: 'info', title: t('visualizador.toast.ferramenta_sem_volume') })
  navigate(ROUTES.viewer)
}

let newest: object | null = null

async function open(request: NonNullable<ReturnType<typeof viewerRequest>>) {
  const { path, overlay, annotations, review } = request
  newest = request
  const anexo = { overlay, annotations, revisar: review || undefined }
  if (openPaths().includes(path)) {
    attach(path, anexo)
    useStore.getState().setActiveDoc(path)
    return
  }
  try {
    const entry = unwrap(await api.fs.stat(path))
    const { activeDocPath, setActiveDoc } = useStore.getState()
    openEntry(entry, anexo)
    // A slow disk must not put its file before the one that was asked for later.
    if (newest !== request) setActiveDoc(activeDocPath)
  } catch (error) {
    if (newest === request)
      tellFailure('visualizador.toast.abrir_arquivo_erro', `${shortPath(path)} — ${errorMessage(error)}`)
  }
}
