/*
 * Takes the picture on the bench's canvas as PNG bytes and hands it to the shell's save, under a
 * name made from the head's file.
 */
import { withoutEnding } from '../../../shared/files'
import { baseName, saveFile, t } from '../../shell'
import { blobParaBytes } from '../kit'
import type { Electrodes } from './state'

/** Saves the head as it is on the screen. */
export async function writeFigure({ path, canvas }: Electrodes): Promise<void> {
  const content = async () => {
    // A missing canvas, a lost 2D context and a failed encoding all end as null.
    const blob = await new Promise<Blob | null>((resolve) =>
      canvas && !canvas.getContext('2d')?.isContextLost() ? canvas.toBlob(resolve) : resolve(null),
    )
    if (!blob) throw new Error(t('eletrodos.figura.sem_vista'))
    return blobParaBytes(blob)
  }
  const texts = { saved: 'eletrodos.figura.salvo', failed: 'eletrodos.figura.erro' } as const
  await saveFile(`${withoutEnding(baseName(path))}_eletrodos.png`, content, texts)
}
