/*
 * Goes through the model table and throws at the first declaration that breaks a rule; returning
 * normally is the only sign of success. For each model the id comes first, then where each file
 * comes from, then the digests and local names. Only what is declared is judged: no file is read
 * and nothing is fetched.
 */
import type { ModelWeightFile } from '../../shared/models'
import { MODEL_ID_RE } from '../scripts'
import { type ModelDefinition, nomeDoArquivo } from './definition'

/** Stands in publishers.json for what nobody has looked up yet. */
export const NOT_KNOWN = 'not known'

/** Smaller pieces may come without a digest. */
const MAX_BYTES_WITHOUT_DIGEST = 1_000_000

/** Throws at the first fault of the table, before it can cost anybody a download. */
export function checkCatalogue(table: ModelDefinition[]): void {
  const seen = new Set<string>()
  for (const definition of table) {
    const { id, arquivos } = definition
    // The id also becomes a folder name in modelDir, so its form is settled before its files are
    // looked at.
    if (!MODEL_ID_RE.test(id)) fail(`Identificador inválido no catálogo: "${id}".`)
    if (seen.has(id)) fail(`Identificador repetido no catálogo: "${id}".`)
    seen.add(id)
    for (const file of arquivos) checkSource(id, file, arquivos)
    checkFiles(definition)
  }
}

/**
 * A file without an address of its own is fetched from the hub, so an absent url passes here. The
 * rest concerns packages only.
 */
function checkSource(id: string, file: ModelWeightFile, all: ModelWeightFile[]): void {
  const name = nomeDoArquivo(file)
  const { url, pacote } = file
  if (url !== undefined && !isSecure(url))
    fail(
      `"${id}": o endereço de "${name}" não é HTTPS: "${url}". Em texto puro o peso e o resumo que o confere viajam pelo mesmo canal reescrevível.`,
    )
  if (!pacote) return
  // Without a member name, the file's path is also its place in the package.
  const { bytes, membro = file.path } = pacote
  if (!pacote.url || !isSecure(pacote.url))
    fail(`"${id}": o pacote de "${name}" não é HTTPS: "${pacote.url}".`)
  // isInteger also turns away NaN, fractions and numbers written as strings.
  if (!Number.isInteger(bytes) || bytes <= 0)
    fail(
      `"${id}": o pacote de "${name}" declara ${bytes} bytes. Sem o tamanho não há barra de progresso nem conferência do que chegou.`,
    )
  if (lacksDigest(pacote))
    fail(
      `"${id}": o pacote de "${name}" (${bytes} bytes) está sem sha256. Campo vazio não recusa o download — desliga a conferência do arquivo que de fato viaja.`,
    )
  if (!isSafeMember(membro))
    fail(`"${id}": o membro "${membro}" do pacote de "${name}" sai da pasta do modelo.`)
  // Always found, since the file itself is in the list. Comparing with the first is enough to make
  // all sharers agree. A download fetches a shared package once, so 9,000,000 bytes in one file
  // and 9,000,001 in another can't both hold.
  const first = all.find((other) => other.pacote?.url === pacote.url)!.pacote!
  if (first.bytes !== bytes || first.sha256 !== pacote.sha256)
    fail(
      `"${id}": o pacote "${pacote.url}" é descrito de dois jeitos diferentes nos arquivos que o compartilham (tamanho ou sha256 divergentes).`,
    )
}

function checkFiles({ id, arquivos }: ModelDefinition): void {
  // Files lie side by side in the model's folder: `a/w.onnx` and `b/w.onnx` would both become
  // `w.onnx`, the second over the first.
  const names = new Set<string>()
  for (const file of arquivos) {
    const name = nomeDoArquivo(file)
    if (lacksDigest(file))
      fail(
        `"${id}": o peso "${name}" (${file.bytes} bytes) está sem sha256. Campo vazio não recusa o download — desliga a conferência. Preencha o resumo obtido da fonte, ou remova a entrada até o arquivo existir.`,
      )
    if (names.has(name)) fail(`"${id}" tem dois arquivos chamados "${name}".`)
    names.add(name)
  }
}

/** Whether a member of a package stays below the folder that it is unpacked into. */
function isSafeMember(path: string): boolean {
  // Backslashes are turned first, so that `a\..\..\w` falls into parts like a path with slashes. A
  // part must be exactly `..` to count: `a..b` passes, while `a/../b` is refused although it would
  // stay inside.
  const slashed = path.replaceAll('\\', '/')
  return (
    slashed !== '' &&
    !slashed.includes('\0') &&
    !/^(\/|[a-z]:)/i.test(slashed) &&
    !slashed.split('/').includes('..')
  )
}

/** What is no digest proves nothing either: a slip of the pen would refuse the right file. */
function lacksDigest({ bytes, sha256 }: { bytes: number; sha256?: string }): boolean {
  // The limit itself is allowed: 1,000,000 bytes pass, 1,000,001 don't.
  if (sha256 === undefined) return bytes > MAX_BYTES_WITHOUT_DIGEST
  // A digest that is given must have the right form at any size; capitals are refused too.
  return sha256 !== NOT_KNOWN && !/^[0-9a-f]{64}$/.test(sha256)
}

function isSecure(address: string): boolean {
  // Parsing is tried first because the constructor throws on something like `w.zip`, which would
  // hide the catalogue's own message.
  return address === NOT_KNOWN || (URL.canParse(address) && new URL(address).protocol === 'https:')
}

function fail(fault: string): never {
  throw new Error(`[modelos] ${fault}`)
}
