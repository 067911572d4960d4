/*
 * Answers for a tractogram file either its counts and lengths or its streamlines as flat arrays.
 * Both ways open the file with abrirArquivo, which checks it and parses the header, and then give
 * percorrer a callback that receives one streamline at a time. The callback returns false to stop
 * the walk. A file that yields no streamline is refused in both.
 */
import { basename } from 'node:path'
import type { TractInfo, Tractogram } from '../../../shared/imaging'
import { type IpcResult, messageOf } from '../../../shared/result'
import { envelope, fileReasonOf, log, numero, Refusal, t } from '../../app'
import { AcumuladorFloat32, Uint32Accumulator } from './acumulador'
import { abrirArquivo } from './open'
import type { TractSource } from './types'
import { percorrer } from './walk'

/**
 * At three floats of 4 bytes a point, the coordinates alone take up to 1.2 GB.
 */
const MAX_PONTOS_TOTAL = 100_000_000
const MAX_PASSO = 100_000

/** Counts and lengths over the whole file. */
export function tractInfo(path: string): Promise<IpcResult<TractInfo>> {
  const read = async () => {
    const source = await abrirArquivo(path)
    let n = 0
    let totalPontos = 0
    let soma = 0
    let shortest = Infinity
    let longest = 0
    const { formato, escalares, avisos, dims, incompleto } = await percorrer(source, 1, ({ pontos }) => {
      const comprimento = comprimentoDe(pontos)
      n++
      totalPontos += pontos.length / 3
      soma += comprimento
      // A length of NaN fails both comparisons, and the test for finite numbers keeps an infinite
      // one from becoming the longest.
      if (comprimento < shortest) shortest = comprimento
      if (comprimento > longest && Number.isFinite(comprimento)) longest = comprimento
      return true
    })
    if (n === 0) throw vazio(source)
    return {
      n,
      formato,
      totalPontos,
      comprimentoMedioMm: soma / n,
      comprimentoMinMm: Number.isFinite(shortest) ? shortest : 0,
      comprimentoMaxMm: longest,
      escalares,
      avisos,
      ...(dims && { dims }),
      ...(incompleto && { incompleto }),
    }
  }
  return envelope(read, (error) => falhaInesperada(error, 'ler o cabeçalho'))
}

/** Every `passo`-th streamline of the file. */
export function tractLoad(path: string, passo?: unknown): Promise<IpcResult<Tractogram>> {
  const load = async () => {
    const k = validarPasso(passo)
    const source = await abrirArquivo(path)
    // A few more than there are: the words between the streamlines count too.
    const expected = Math.min((source.tamanho - source.cabecalho.inicio) / 4 / k, 3 * MAX_PONTOS_TOTAL)
    // With 1,200,000 bytes behind the header and a step of 1, this is room for 300,000 floats, so
    // the first block suffices. With a larger step it is an estimate, since the streamlines kept
    // may be longer than the others.
    const pontos = new AcumuladorFloat32(Math.ceil(expected))
    const offsets = new Uint32Accumulator()
    const colunas: AcumuladorFloat32[] = []
    // Streamline i covers the points from offsets[i] up to offsets[i + 1]. Streamlines of 2 and 3
    // points give 0, 2, 5, hence one entry more than there are streamlines.
    offsets.anexar(Uint32Array.of(0))
    let tooMany = false
    const { formato, dims, afim, escalares, avisos } = await percorrer(source, k, (streamline) => {
      // Checked before anything is appended, so the lists never pass the limit. Stopping the walk
      // raises no error by itself; the flag carries the reason to the check behind it.
      tooMany = pontos.total + streamline.pontos.length > 3 * MAX_PONTOS_TOTAL
      if (tooMany) return false
      pontos.anexar(streamline.pontos)
      offsets.anexar(Uint32Array.of(pontos.total / 3))
      for (const [i, valores] of streamline.escalares.entries()) {
        colunas[i] ??= new AcumuladorFloat32()
        colunas[i].anexar(valores)
      }
      return true
    })
    if (tooMany) {
      const limite = numero(MAX_PONTOS_TOTAL)
      throw new Refusal('tract-grande', t('erro.tract.pontos_demais', { limite }))
    }
    const n = offsets.total - 1
    if (n === 0) throw vazio(source)
    if (k > 1) avisos.push(t('aviso.tract.decimado', { passo: numero(k), mostradas: numero(n) }))
    const porNome: Record<string, Float32Array> = {}
    // Columns were filled by position, and the i-th one belongs to the i-th name that the walk
    // returns.
    for (const [i, coluna] of colunas.entries()) porNome[escalares[i]!] = await coluna.concluir()
    return {
      pontos: await pontos.concluir(),
      offsets: await offsets.concluir(),
      n,
      formato,
      avisos,
      ...(dims && { dims }),
      ...(afim && { afim }),
      ...(colunas.length > 0 && { escalares: porNome }),
    }
  }
  return envelope(load, (error) => falhaInesperada(error, 'carregar o feixe'))
}

/** `tarefa` says in the log what failed. */
function falhaInesperada(error: unknown, tarefa: string): Refusal {
  const detalhe = fileReasonOf(error)
  log.error(`[feixe] Falha inesperada ao ${tarefa}:`, messageOf(error))
  return new Refusal('tract-falhou', t('erro.tract.leitura_falhou', { detalhe }))
}

/**
 * A missing step means every streamline. Text such as '2' is refused, because Number.isInteger
 * converts nothing.
 */
function validarPasso(passo: unknown): number {
  if (passo === undefined || passo === null) return 1
  if (Number.isInteger(passo) && (passo as number) >= 1 && (passo as number) <= MAX_PASSO) {
    return passo as number
  }
  throw new Refusal('passo-invalido', t('erro.tract.passo_invalido', { limite: numero(MAX_PASSO) }))
}

function vazio({ caminho }: TractSource): Refusal {
  return new Refusal('tract-vazio', t('erro.tract.vazio', { arquivo: basename(caminho) }))
}

/**
 * Adds up the distances between neighbouring points: (0, 0, 0), (3, 4, 0), (3, 4, 12) give 5 + 12
 * = 17. A single point has length 0.
 */
function comprimentoDe(pontos: Float32Array): number {
  let soma = 0
  for (let i = 3; i < pontos.length; i += 3) {
    const x = pontos[i]! - pontos[i - 3]!
    const y = pontos[i + 1]! - pontos[i - 2]!
    const z = pontos[i + 2]! - pontos[i - 1]!
    soma += Math.sqrt(x * x + y * y + z * z)
  }
  return soma
}
