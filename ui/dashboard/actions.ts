import {
  api,
  baseName,
  navigate,
  type OpenDocument,
  openDocuments,
  ROUTES,
  t,
  tellFailure,
  tn,
  useStore,
} from '../shell'

/** Lets the person choose files and opens them in the Viewer, in the order chosen; one that can't be read is named. */
export async function openPictures() {
  const { toast } = useStore.getState()
  try {
    const opened: OpenDocument[] = []
    for (const path of await api.fs.pickFiles()) {
      const answer = await api.fs.stat(path)
      if (answer.ok) {
        const { name, kind } = answer.data
        opened.push({ path: answer.data.path, name, kind })
      } else {
        const title = t('painel.toast.arquivo_falhou', { arquivo: baseName(path) })
        toast({ kind: 'warning', title, message: answer.error })
      }
    }
    if (opened.length === 0) return
    toast({
      kind: 'success',
      title: tn('painel.toast.arquivos_abertos', opened.length),
      message: t('painel.toast.enviado_visualizador'),
    })
    openDocuments(...opened)
  } catch (error) {
    tellFailure('painel.toast.abrir_arquivos_falhou', error)
  }
}

/** Lets the person choose a folder, registers it as a project and shows that. */
export async function importProject() {
  try {
    const answer = await api.projects.import()
    if (!answer.ok) return tellFailure('painel.toast.importar_falhou', answer.error)
    if (!answer.data) return
    const { id, name } = answer.data
    useStore.getState().toast({ kind: 'success', title: t('painel.toast.projeto_importado'), message: name })
    navigate(ROUTES.workspace, { projeto: id })
  } catch (error) {
    tellFailure('painel.toast.importar_erro', error)
  }
}
