import { t } from '../app'
import { type CaptureResult, type CaptureSettings, execCapture } from './capture'
import { detectR } from './detection'

/** A short run of the R in use, whose whole output is wanted. Every failure is in the answer. */
export async function runR(args: string[], options?: CaptureSettings): Promise<CaptureResult> {
  const refused = (stderr: string): CaptureResult => ({ code: -1, stdout: '', stderr })
  const info = await detectR()
  if (!info.available || !info.rscriptPath) return refused(info.error ?? t('erro.r.nao_encontrado'))
  const valid = Array.isArray(args) && args.every((text) => typeof text === 'string' && !text.includes('\0'))
  return valid ? execCapture(info.rscriptPath, args, options) : refused(t('erro.r.argumentos_invalidos'))
}
