import { api, dirName, errorMessage, t, tellFailure } from '../shell'

/** Shows the file among its neighbours. The system is asked only for the application's own folders. */
export async function showInFolder(path: string) {
  const answer = await api.app
    .showItemInFolder(path)
    .catch((error) => ({ ok: false as const, error: errorMessage(error), code: undefined }))
  if (answer.ok) return
  const reason =
    answer.code === 'path-forbidden'
      ? t('visualizador.toast.localizar_fora', { pasta: dirName(path) })
      : answer.error
  tellFailure('visualizador.toast.localizar_erro', reason)
}
