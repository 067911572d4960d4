/*
 * Reads texts and pictures for a report, within limits of size. A failed read gives an empty
 * string or null, so one bad file doesn't end the report. Paths from artefacts must pass fileInJob
 * first; lerTrechoDeArquivo reads the path it is given without that test.
 */
import { readFile, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Artifact } from '../../../shared/jobs'
import { messageOf } from '../../../shared/result'
import { isPathInside, log, safeResolve } from '../../app'

const LIMITE_TEXTO_ARTEFATO = 120_000
const LIMITE_IMAGEM_BYTES = 24 * 1024 * 1024
const LIMITE_IMAGENS_TOTAL_BYTES = 120 * 1024 * 1024

const PICTURE_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.svg': 'image/svg+xml',
}

/** The end of a text file; empty when there is nothing to read. */
export async function lerTrechoDeArquivo(path: string, limit: number): Promise<string> {
  try {
    const file = await stat(path)
    if (!file.isFile() || file.size === 0) return ''
    const text = await readFile(path, 'utf8')
    // The limit counts characters of the decoded text, not bytes, and the marker comes on top of
    // it.
    return text.length <= limit ? text : `[…trecho inicial omitido…]\n${text.slice(-limit)}`
  } catch {
    return ''
  }
}

/** The artefact's file, when it lies in the job's own folder. */
function fileInJob(artifact: Artifact, jobDir: string): string | null {
  const path = safeResolve(artifact.path)
  return path && isPathInside(path, jobDir) ? path : null
}

export async function lerConteudoDoArtefato(artifact: Artifact, jobDir: string): Promise<string> {
  const { content } = artifact
  // Content in the record wins, even when empty. It keeps its beginning when cut, whereas a file
  // keeps its end.
  if (content === undefined) {
    const path = fileInJob(artifact, jobDir)
    return path ? lerTrechoDeArquivo(path, LIMITE_TEXTO_ARTEFATO) : ''
  }
  return content.length <= LIMITE_TEXTO_ARTEFATO
    ? content
    : `${content.slice(0, LIMITE_TEXTO_ARTEFATO)}\n[…conteúdo truncado…]`
}

/** Turns pictures into data addresses until their budget is spent. */
export class PictureEmbedder {
  private budget = LIMITE_IMAGENS_TOTAL_BYTES

  constructor(private readonly jobDir: string) {}

  /** Null when the picture can't stand in the report. */
  async embutirImagem(artifact: Artifact): Promise<string | null> {
    const path = fileInJob(artifact, this.jobDir)
    const type = path && PICTURE_TYPES[extname(path).toLowerCase()]
    if (!type) return null
    try {
      const file = await stat(path)
      // After five pictures of 22 MB, 10 MB of the budget are left: one of 12 MB is refused, yet a
      // later one of 4 MB still fits.
      const fits = file.size > 0 && file.size <= Math.min(LIMITE_IMAGEM_BYTES, this.budget)
      if (!file.isFile() || !fits) return null
      const bytes = await readFile(path)
      // Counts the file's bytes; as base64 they take about a third more in the report.
      this.budget -= bytes.length
      return `data:${type};base64,${bytes.toString('base64')}`
    } catch (error) {
      log.warn(`[jobs] Não foi possível incorporar a imagem "${path}": ${messageOf(error)}`)
      return null
    }
  }
}
