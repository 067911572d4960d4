import { api, baseName, t, tellFailure, unwrap, useStore } from '../../shell'
import { blobParaBytes } from '../kit'
import type { Electrodes } from './state'

/** Saves the head as it is on the screen. */
export async function gravarFigura({ path, canvas }: Electrodes): Promise<void> {
  try {
    const name = `${baseName(path).replace(/(?<=.)\.[^.]*$/, '')}_eletrodos.png`
    const target = await api.fs.saveDialog(name, [{ name: 'PNG', extensions: ['png'] }])
    if (!target) return
    const blob = await new Promise<Blob | null>((resolve) =>
      canvas ? canvas.toBlob(resolve) : resolve(null),
    )
    if (!blob) throw new Error(t('eletrodos.figura.sem_vista'))
    unwrap(await api.fs.writeFile(target, await blobParaBytes(blob)))
    const title = t('eletrodos.figura.salvo', { arquivo: baseName(target) })
    useStore.getState().toast({ kind: 'success', title })
  } catch (error) {
    tellFailure('eletrodos.figura.erro', error)
  }
}
