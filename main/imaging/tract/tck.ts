/*
 * Parses the text header of a TCK file and walks through its streamlines. The header supplies the
 * byte order, the start of the points and the declared count. The walk searches the window for the
 * closing triple, hands on every `passo`-th streamline and compares the count at the end. Damage
 * inside a streamline's length is refused, while a missing end or a differing count only adds a
 * warning.
 */
import { basename } from 'node:path'
import { numero, pause, Refusal, t } from '../../app'
import type { JanelaDeLeitura } from './janela'
import { MAX_PONTOS_POR_STREAMLINE } from './trk'
import type { Consumer, TckHeader, TckSource, Walk } from './types'

export const TCK_ASSINATURA = 'mrtrix tracks'
export const TCK_MAX_CABECALHO = 256 * 1024

export function montarTck(head: Buffer, arquivo: string, tamanho: number): TckHeader {
  // latin1 maps each byte to one character, so the binary points behind the header cannot make the
  // decoding fail.
  const linhas = head.toString('latin1').split('\n')
  const fim = linhas.findIndex((linha) => /^END[ \t\r]*$/.test(linha))
  if (fim < 0) throw new Refusal('cabecalho-invalido', t('erro.tract.tck_cabecalho', { arquivo }))
  const fields = new Map<string, string>()
  for (const linha of linhas.slice(0, fim)) {
    const separator = linha.indexOf(':')
    if (separator > 0) {
      fields.set(linha.slice(0, separator).trim().toLowerCase(), linha.slice(separator + 1).trim())
    }
  }
  // A missing or unreadable count becomes NaN, which fails the comparison below just as a negative
  // one does, and ends as null: nothing declared.
  const declaradas = Number.parseInt(fields.get('count') ?? '', 10)
  return {
    little: isLittleEndian(fields.get('datatype') ?? ''),
    inicio: startOfPoints(fields.get('file') ?? '', arquivo, tamanho),
    declaradas: declaradas >= 0 ? declaradas : null,
  }
}

function isLittleEndian(datatype: string): boolean {
  const tipo = datatype.replace(/\s/g, '').toLowerCase()
  if (tipo === 'float32le' || tipo === 'float32') return true
  if (tipo === 'float32be') return false
  throw new Refusal('datatype-invalido', t('erro.tract.tck_datatype', { datatype: datatype || '—' }))
}

function startOfPoints(file: string, arquivo: string, tamanho: number): number {
  if (!file) throw new Refusal('cabecalho-invalido', t('erro.tract.tck_sem_offset', { arquivo }))
  const [onde, rest = ''] = file.split(/\s+/)
  if (onde !== '.') {
    throw new Refusal('arquivo-externo', t('erro.tract.tck_arquivo_externo', { arquivo: onde }))
  }
  const inicio = Number.parseInt(rest, 10)
  // Written as a negation so that NaN, from an offset that is no number, is refused as well.
  if (!(inicio >= 0 && inicio <= tamanho)) {
    const medidas = { offset: numero(inicio || 0), bytes: numero(tamanho) }
    throw new Refusal('cabecalho-invalido', t('erro.tract.tck_offset_invalido', medidas))
  }
  return inicio
}

/** Three NaN end a streamline, three other values without number the data. */
export async function percorrerTck(
  { caminho, cabecalho }: TckSource,
  janela: JanelaDeLeitura,
  passo: number,
  deliver: Consumer,
): Promise<Walk> {
  const avisos: string[] = []
  const walk: Walk = { formato: 'tck', escalares: [], avisos }
  let readCount = 0
  /** Without points: some programs count them too. */
  let emptyCount = 0
  for (;;) {
    // The whole streamline comes into the window before it is handed on.
    let fim = 0
    let isClosed = false
    // `fim` counts from the cursor, so it stays right when the window moves its words, and the
    // search goes on there instead of starting over. The floats must be peeked again each time, as
    // an earlier view may be stale.
    do {
      fim = findEnd(janela.peekFloats(janela.prontas), fim)
      // Checked before more is requested; otherwise data without any mark would make the window
      // grow with the file.
      if (fim > 3 * MAX_PONTOS_POR_STREAMLINE) {
        const medidas = { indice: numero(readCount + 1), limite: numero(MAX_PONTOS_POR_STREAMLINE) }
        throw new Refusal('tract-corrompido', t('erro.tract.tck_streamline_longa', medidas))
      }
      isClosed = janela.prontas >= fim + 3
    } while (!isClosed && (await janela.garantir(fim + 3)))

    // The count goes up for skipped streamlines too, but not for empty ones. A step of 3 hands on
    // the 1st, 4th and 7th.
    if (fim > 0 && readCount++ % passo === 0) {
      // The consumer gets a view on the window and must copy what it wants to keep before it
      // returns.
      if (!deliver({ pontos: janela.peekFloats(fim), escalares: [] })) return walk
    }
    janela.pular(fim)
    if (!isClosed) {
      avisos.push(t('aviso.tract.tck_sem_fecho', { arquivo: basename(caminho) }))
      walk.incompleto = { declaradas: null }
      break
    }
    if (!janela.peekFloats(3).every(Number.isNaN)) break
    if (fim === 0) emptyCount++
    janela.pular(3)
    if (readCount % 1024 === 0) await pause.ifDue()
  }
  const { declaradas } = cabecalho
  if (declaradas !== null && declaradas !== readCount) {
    const contagens = { declaradas: numero(declaradas), lidas: numero(readCount) }
    avisos.push(t('aviso.tract.contagem_divergente', contagens))
    // Empty streamlines may explain the difference: 3 declared, 1 read and 2 empty is just a
    // warning, while 5 declared with 1 read and none empty marks the file as incomplete.
    if (declaradas > readCount + emptyCount) walk.incompleto = { declaradas }
  }
  return walk
}

/** The first triple, from `inicio` on, without a finite number, or where whole triples run out. */
function findEnd(floats: Float32Array, inicio: number): number {
  let i = inicio
  for (; i + 3 <= floats.length; i += 3) {
    const x = floats[i]!
    // The difference is 0 for a finite number and NaN for NaN or an infinity. One finite
    // coordinate is enough to make the triple a point.
    if (x - x === 0) continue
    const y = floats[i + 1]!
    const z = floats[i + 2]!
    if (y - y !== 0 && z - z !== 0) break
  }
  return i
}
