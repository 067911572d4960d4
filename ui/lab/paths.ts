import { openExternal, openPath, showInFolder } from '../shell'

export function mostrarNaPasta(path: string) {
  return showInFolder(path, 'laboratorio.toast.localizar_erro')
}

export function abrirCaminho(path: string) {
  return openPath(path, 'laboratorio.toast.abrir_erro')
}

export function abrirNoNavegador(address: string) {
  return openExternal(address, 'laboratorio.toast.abrir_erro')
}
