import { isAbsolute, normalize } from 'node:path'
import { Refusal, t } from '../../app'

export function sanitizePath(path: unknown): string {
  if (typeof path !== 'string' || !path.trim()) {
    throw new Refusal('CAMINHO_INVALIDO', t('erro.dicom.caminho_ausente'))
  }
  if (path.includes('\0')) throw new Refusal('CAMINHO_INVALIDO', t('erro.dicom.caminho_caracteres'))
  const normal = normalize(path.trim())
  if (!isAbsolute(normal)) throw new Refusal('CAMINHO_RELATIVO', t('erro.dicom.caminho_relativo'))
  return normal
}
