import type { Chave } from '../../../shared/i18n'
import { api, baseName, t, tellFailure, unwrap, useStore } from '../../shell'
import { caminhoDaProcedencia, itensDaLegenda, textoDeProcedencia } from './provenance'

/**
 * Asks the person where to save a file and writes it there. The content is made after that, and `saved` is the
 * title that tells of it. Answers whether the file was written.
 */
export async function saveFile(
  name: string,
  extension: string,
  content: () => string | Promise<Uint8Array>,
  saved: Chave,
): Promise<boolean> {
  try {
    const filter = { name: extension.toUpperCase(), extensions: [extension] }
    const path = await api.fs.saveDialog(name, [filter])
    if (!path) return false
    unwrap(await api.fs.writeFile(path, await content()))
    useStore.getState().toast({ kind: 'success', title: t(saved, { arquivo: baseName(path) }) })
    return true
  } catch (error) {
    tellFailure('nifti.captura.erro', error)
    return false
  }
}

/** Writes where a saved picture comes from beside it, for one that doesn't say so itself. Throws when it can't. */
export async function saveProvenance(image: string, titulo: Chave, legenda: string): Promise<void> {
  const path = caminhoDaProcedencia(image)
  const note = textoDeProcedencia(t(titulo), itensDaLegenda(legenda), baseName(image))
  unwrap(await api.fs.writeFile(path, note))
  const title = t('figura.procedencia.ao_lado', { arquivo: baseName(path) })
  useStore.getState().toast({ kind: 'info', title })
}

/** "/d/sub-01_T1w.nii.gz" gives "sub-01_T1w": what files made of a volume are named after. */
export function stemOf(path: string): string {
  return baseName(path).replace(/\.nii(\.gz)?$/i, '')
}
