/*
 * Describes a file's conversion: the progress told while it waits or runs, and the result, which
 * names its reader and source format.
 */
import type { LogLevel } from './jobs'

export interface ConversionProgress {
  path: string
  state: 'fila' | 'executando' | 'concluida' | 'erro'
  progress: number
  message?: string
  level?: LogLevel
}

export type ConvertedKind = 'nifti' | 'signal' | 'surface' | 'raster' | 'table'

export interface ConversionOptions {
  /** Convert again even when the cache has the result. */
  force?: boolean
}

export interface ConversionResult {
  path: string
  kind: ConvertedKind
  sourceFormat: string
  reader: string
  notes: string[]
  cached: boolean
  /**
   * Open to further keys, but the output folder and files must be there.
   */
  meta: Record<string, unknown> & { saidaDir: string; arquivos: Record<string, string> }
}
