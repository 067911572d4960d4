import type { ModelWeightFile } from '../../shared/models'
import { messageOf } from '../../shared/result'
import { log, openFollowing, sendRequest } from '../app'
import type { ModelDefinition } from './definition'

const HUB = 'https://huggingface.co'
const AUXILIAR_TIMEOUT_MS = 15_000
/** Characters, not bytes. */
const MAX_LICENSE_LENGTH = 200_000

export const USER_AGENT = { 'User-Agent': 'TrevalionLumacrest/1.0' }

/** Where a single file is fetched. */
export function fileAddress({ repo }: ModelDefinition, file: ModelWeightFile): string {
  return file.url ?? hubAddress(file.repo ?? repo!, file.path)
}

/** Where people find the model's source. */
export function repositoryAddress({ repo, arquivos }: ModelDefinition): string | undefined {
  return repo && arquivos.every(isOnHub) ? `${HUB}/${repo}` : repo
}

/** The hub's revision of the model's files; null when it can't be told. */
export async function revisaoDoRepositorio(
  definition: ModelDefinition,
  signal: AbortSignal,
): Promise<string | null> {
  const file = definition.arquivos.find(isOnHub)
  if (!file) return null
  try {
    const response = await sendRequest(fileAddress(definition, file), {
      headers: { Accept: '*/*', Range: 'bytes=0-0', ...USER_AGENT },
      // The hub tells it itself, not the store that it sends on to.
      redirect: 'manual',
      signal: limited(signal),
    })
    await response.body?.cancel()
    const revision = response.headers.get('X-Repo-Commit') ?? ''
    return /^[0-9a-f]{7,64}$/i.test(revision) ? revision.toLowerCase() : null
  } catch (error) {
    log.warn(`[modelos] revisão de ${definition.repo} indisponível:`, messageOf(error))
    return null
  }
}

/** The full text of the model's terms, or its beginning; null when there is none to be had. */
export async function textoDaLicenca(
  { id, repo, licencaArquivo }: ModelDefinition,
  signal: AbortSignal,
): Promise<string | null> {
  if (!licencaArquivo || !repo) return null
  try {
    const response = await openFollowing(hubAddress(repo, licencaArquivo), {
      headers: { Accept: 'text/plain', ...USER_AGENT },
      signal: limited(signal),
    })
    let text = ''
    if (response.ok && response.body) {
      // Leaving the loop ends the connection.
      for await (const piece of response.body.pipeThrough(new TextDecoderStream())) {
        text += piece
        if (text.length >= MAX_LICENSE_LENGTH) break
      }
    } else await response.body?.cancel()
    return text.slice(0, MAX_LICENSE_LENGTH) || null
  } catch (error) {
    log.warn(`[modelos] licença de ${id} não pôde ser baixada:`, messageOf(error))
    return null
  }
}

function hubAddress(repo: string, path: string): string {
  return `${HUB}/${repo}/resolve/main/${path.split('/').map(encodeURIComponent).join('/')}`
}

function isOnHub({ url, pacote, produzidoLocalmente }: ModelWeightFile): boolean {
  return !url && !pacote && !produzidoLocalmente
}

function limited(signal: AbortSignal): AbortSignal {
  return AbortSignal.any([signal, AbortSignal.timeout(AUXILIAR_TIMEOUT_MS)])
}
