import { api, t, tellFailure, useStore } from '../shell'

/** Lets the person choose another workspace folder. Each end but calling it off is told. */
export async function changeWorkspace() {
  const { saveSettings, toast } = useStore.getState()
  try {
    const chosen = await api.settings.chooseFolder(t('config.pastas.escolher_dialogo'))
    if (!chosen || !(await saveSettings({ workspacePath: chosen }))) return
    if (useStore.getState().settings?.workspacePath === chosen)
      toast({
        kind: 'success',
        title: t('config.pastas.toast.alterada'),
        message: t('config.pastas.toast.alterada_msg'),
      })
    else tellFailure('config.pastas.toast.recusada', t('config.pastas.toast.recusada_msg'))
  } catch (error) {
    tellFailure('config.pastas.toast.alterar_erro', error)
  }
}
