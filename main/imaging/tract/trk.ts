import { basename } from 'node:path'
import { numero, pause, Refusal, t } from '../../app'
import type { JanelaDeLeitura } from './janela'
import { type TrkTransform, transformacaoTrk } from './trk-transform'
import type { Consumer, TrkHeader, TrkSource, Walk, WalkStreamline } from './types'

const TRK_CABECALHO = 1000
const TRK_MAX_NOMES = 10
const TRK_TAM_NOME = 20
export const MAX_PONTOS_POR_STREAMLINE = 1_000_000

export function montarTrk(head: Buffer, arquivo: string): TrkHeader {
  if (head.length < TRK_CABECALHO) {
    throw new Refusal('cabecalho-curto', t('erro.tract.trk_cabecalho_curto', { arquivo }))
  }
  const little = head.readInt32LE(996) === TRK_CABECALHO
  if (!little && head.readInt32BE(996) !== TRK_CABECALHO) {
    const valor = numero(head.readInt32LE(996))
    throw new Refusal('cabecalho-invalido', t('erro.tract.trk_tamanho_cabecalho', { arquivo, valor }))
  }
  const view = new DataView(head.buffer, head.byteOffset, TRK_CABECALHO)
  const int16 = (at: number) => view.getInt16(at, little)
  const floats = (n: number, at: number) =>
    Array.from({ length: n }, (_, i) => view.getFloat32(at + 4 * i, little))
  const [scalarCount, propertyCount] = [int16(36), int16(238)]
  if ([scalarCount, propertyCount].some((n) => n < 0 || n > TRK_MAX_NOMES)) {
    const contagens = {
      escalares: numero(scalarCount),
      propriedades: numero(propertyCount),
      limite: numero(TRK_MAX_NOMES),
    }
    throw new Refusal('cabecalho-invalido', t('erro.tract.trk_escalares_invalidos', contagens))
  }
  const ordem = head.toString('latin1', 948, 952).split('\0')[0]!.trim().toUpperCase()
  return {
    little,
    inicio: TRK_CABECALHO,
    dims: [int16(6), int16(8), int16(10)],
    scalarCount,
    propertyCount,
    escalares: nomesDoCabecalho(head, scalarCount),
    declaradas: view.getInt32(988, little),
    ...transformacaoTrk(floats(3, 12), floats(16, 440), ordem),
  }
}

/**
 * One name for each value of a point. Common writers put a scalar of several values into one slot: its name,
 * a NUL and the number of values.
 */
function nomesDoCabecalho(head: Buffer, scalarCount: number): string[] {
  const nomes: string[] = []
  for (let slot = 0; nomes.length < scalarCount; slot++) {
    const inicio = 38 + slot * TRK_TAM_NOME
    const texto = head.toString('latin1', inicio, inicio + TRK_TAM_NOME)
    const nome = texto.split('\0')[0]!.trim()
    const valores = Number(/^[^\0]+\0(\d{1,2})(?:\0|$)/.exec(texto)?.[1] ?? 1)
    for (let i = 1; i <= Math.max(valores, 1); i++) {
      nomes.push(nome ? `${nome}${valores > 1 ? ` ${i}` : ''}` : String(nomes.length + 1))
    }
  }
  return nomes.slice(0, scalarCount)
}

export async function percorrerTrk(
  { caminho, cabecalho }: TrkSource,
  janela: JanelaDeLeitura,
  passo: number,
  deliver: Consumer,
): Promise<Walk> {
  const { dims, escalares, declaradas, transformacao, scalarCount, propertyCount } = cabecalho
  const avisos = [...cabecalho.avisos]
  const walk: Walk = { formato: 'trk', dims, escalares, avisos, afim: transformacao?.afim }
  const lerCorpoTrk = bodyReader(cabecalho)
  const largura = 3 + scalarCount
  let readCount = 0
  while (janela.prontas >= 1 || (await janela.garantir(1))) {
    const pontos = janela.lerInt32()
    if (pontos < 0 || pontos > MAX_PONTOS_POR_STREAMLINE) {
      const limite = numero(MAX_PONTOS_POR_STREAMLINE)
      const medidas = { indice: numero(readCount + 1), pontos: numero(pontos), limite }
      throw new Refusal('tract-corrompido', t('erro.tract.trk_pontos_invalidos', medidas))
    }
    const body = pontos * largura + propertyCount
    if (4 * body > janela.restante) {
      const medidas = {
        indice: numero(readCount + 1),
        pontos: numero(pontos),
        bytes: numero(janela.restante),
      }
      throw new Refusal('tract-truncado', t('erro.tract.trk_streamline_invalida', medidas))
    }
    if (readCount++ % passo === 0) {
      if (janela.prontas < body && !(await janela.garantir(body))) {
        throw new Refusal('tract-truncado', t('erro.tract.truncado', { arquivo: basename(caminho) }))
      }
      if (!deliver(lerCorpoTrk(janela.peekFloats(pontos * largura)))) return walk
    }
    janela.pular(body)
    if (readCount % 1024 === 0) await pause.ifDue()
  }
  if (janela.restante > 0) {
    avisos.push(t('aviso.tract.cauda_ignorada', { bytes: numero(janela.restante) }))
  }
  if (declaradas > 0 && declaradas !== readCount) {
    const contagens = { declaradas: numero(declaradas), lidas: numero(readCount) }
    avisos.push(t('aviso.tract.contagem_divergente', contagens))
    if (declaradas > readCount) walk.incompleto = { declaradas }
  }
  return walk
}

/** Takes the values of whole streamlines apart, always into the same memory. */
function bodyReader({ scalarCount, transformacao }: TrkHeader): (valores: Float32Array) => WalkStreamline {
  const largura = 3 + scalarCount
  let pontos = new Float32Array(0)
  let colunas: Float32Array[] = []
  return (valores) => {
    const n = valores.length / largura
    if (3 * n > pontos.length) {
      pontos = new Float32Array(6 * n)
      colunas = Array.from({ length: scalarCount }, () => new Float32Array(2 * n))
    }
    const xyz = pontos.subarray(0, 3 * n)
    if (transformacao) transform(valores, largura, transformacao, xyz)
    else for (let eixo = 0; eixo < 3; eixo++) copyColumn(valores, largura, eixo, xyz, 3, eixo)
    const escalares = colunas.map((coluna, i) => {
      const escalar = coluna.subarray(0, n)
      copyColumn(valores, largura, 3 + i, escalar, 1, 0)
      return escalar
    })
    return { pontos: xyz, escalares }
  }
}

function transform(
  valores: Float32Array,
  largura: number,
  { a, b }: TrkTransform,
  pontos: Float32Array,
): void {
  const [a0, a1, a2, a3, a4, a5, a6, a7, a8] = a
  const [b0, b1, b2] = b
  for (let de = 0, para = 0; para < pontos.length; de += largura, para += 3) {
    const x = valores[de]!
    const y = valores[de + 1]!
    const z = valores[de + 2]!
    pontos[para] = a0 * x + a1 * y + a2 * z + b0
    pontos[para + 1] = a3 * x + a4 * y + a5 * z + b1
    pontos[para + 2] = a6 * x + a7 * y + a8 * z + b2
  }
}

function copyColumn(
  valores: Float32Array,
  largura: number,
  coluna: number,
  saida: Float32Array,
  passo: number,
  inicio: number,
): void {
  for (let de = coluna, para = inicio; para < saida.length; de += largura, para += passo) {
    saida[para] = valores[de]!
  }
}
