/*
 * Checks the form of a path without asking the disk, and gives each refusal a code to compare and
 * a translated sentence to show.
 */
import { isAbsolute, normalize } from 'node:path'
import { t } from '../../app'

/** A refusal with the sentence that the user reads. */
export class DicomError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

export function describeError(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

export function sanitizePath(path: unknown): string {
  if (typeof path !== 'string' || !path.trim()) {
    throw new DicomError('CAMINHO_INVALIDO', t('erro.dicom.caminho_ausente'))
  }
  if (path.includes('\0')) throw new DicomError('CAMINHO_INVALIDO', t('erro.dicom.caminho_caracteres'))
  // Normalized first, so " /a/../b " gives "/b" and the check below sees the final path.
  const normal = normalize(path.trim())
  if (!isAbsolute(normal)) throw new DicomError('CAMINHO_RELATIVO', t('erro.dicom.caminho_relativo'))
  return normal
}
