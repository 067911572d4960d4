import { basename } from 'node:path'
import { numero, pause, Refusal, t } from '../../app'
import type { JanelaDeLeitura } from './janela'
import { MAX_PONTOS_POR_STREAMLINE } from './trk'
import type { Consumidor, Percurso, TckHeader, TckSource } from './types'

export const TCK_ASSINATURA = 'mrtrix tracks'
export const TCK_MAX_CABECALHO = 256 * 1024

export function montarTck(comeco: Buffer, arquivo: string, tamanho: number): TckHeader {
  const linhas = comeco.toString('latin1').split('\n')
  const fim = linhas.findIndex((linha) => /^END[ \t\r]*$/.test(linha))
  if (fim < 0) throw new Refusal('cabecalho-invalido', t('erro.tract.tck_cabecalho', { arquivo }))
  const campos = new Map<string, string>()
  for (const linha of linhas.slice(0, fim)) {
    const separador = linha.indexOf(':')
    if (separador > 0) {
      campos.set(linha.slice(0, separador).trim().toLowerCase(), linha.slice(separador + 1).trim())
    }
  }
  const declaradas = Number.parseInt(campos.get('count') ?? '', 10)
  return {
    little: ehLittleEndian(campos.get('datatype') ?? ''),
    inicio: inicioDosPontos(campos.get('file') ?? '', arquivo, tamanho),
    declaradas: declaradas >= 0 ? declaradas : null,
  }
}

function ehLittleEndian(datatype: string): boolean {
  const tipo = datatype.replace(/\s/g, '').toLowerCase()
  if (tipo === 'float32le' || tipo === 'float32') return true
  if (tipo === 'float32be') return false
  throw new Refusal('datatype-invalido', t('erro.tract.tck_datatype', { datatype: datatype || '—' }))
}

function inicioDosPontos(file: string, arquivo: string, tamanho: number): number {
  if (!file) throw new Refusal('cabecalho-invalido', t('erro.tract.tck_sem_offset', { arquivo }))
  const [onde, resto = ''] = file.split(/\s+/)
  if (onde !== '.') {
    throw new Refusal('arquivo-externo', t('erro.tract.tck_arquivo_externo', { arquivo: onde }))
  }
  const inicio = Number.parseInt(resto, 10)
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
  entregar: Consumidor,
): Promise<Percurso> {
  const avisos: string[] = []
  const percurso: Percurso = { formato: 'tck', escalares: [], avisos }
  let lidas = 0
  for (;;) {
    // The whole streamline comes into the window before it is handed on.
    let fim = 0
    let fechada = false
    do {
      fim = acharFecho(janela.verFloats(janela.prontas), fim)
      if (fim > 3 * MAX_PONTOS_POR_STREAMLINE) {
        const medidas = { indice: numero(lidas + 1), limite: numero(MAX_PONTOS_POR_STREAMLINE) }
        throw new Refusal('tract-corrompido', t('erro.tract.tck_streamline_longa', medidas))
      }
      fechada = janela.prontas >= fim + 3
    } while (!fechada && (await janela.garantir(fim + 3)))

    if (fim > 0 && lidas++ % passo === 0) {
      if (!entregar({ pontos: janela.verFloats(fim), escalares: [] })) return percurso
    }
    janela.pular(fim)
    if (!fechada) {
      avisos.push(t('aviso.tract.tck_sem_fecho', { arquivo: basename(caminho) }))
      break
    }
    if (!janela.verFloats(3).every(Number.isNaN)) break
    janela.pular(3)
    if (lidas % 1024 === 0) await pause.ifDue()
  }
  const { declaradas } = cabecalho
  if (declaradas !== null && declaradas !== lidas) {
    const contagens = { declaradas: numero(declaradas), lidas: numero(lidas) }
    avisos.push(t('aviso.tract.contagem_divergente', contagens))
  }
  return percurso
}

/** The first triple, from `inicio` on, without a finite number, or where whole triples run out. */
function acharFecho(floats: Float32Array, inicio: number): number {
  let i = inicio
  for (; i + 3 <= floats.length; i += 3) {
    const x = floats[i]!
    if (x - x === 0) continue
    const y = floats[i + 1]!
    const z = floats[i + 2]!
    if (y - y !== 0 && z - z !== 0) break
  }
  return i
}
