import type { Triple } from '../../../shared/imaging'
import { numero, t } from '../../app'

type Nine = [number, number, number, number, number, number, number, number, number]

/** From a stored point p to world millimetres: a·p + b, with `a` row after row. */
export interface TrkTransform {
  a: Nine
  b: Triple
  /** The header's matrix, row after row. */
  afim: Float32Array
}

/**
 * Stored points are millimetres from the corner of the first voxel; the matrix `m` maps the centres of
 * voxels. An order of voxels that disagrees with the matrix only gives a warning.
 */
export function transformacaoTrk(
  tamanhos: number[],
  m: number[],
  declaredOrder: string,
): { transformacao: TrkTransform | null; avisos: string[] } {
  if (!tamanhos.every((tamanho) => tamanho > 0)) {
    const voxel = tamanhos.map(formatarNumero).join(' × ')
    return { transformacao: null, avisos: [t('aviso.tract.voxel_size_invalido', { voxel })] }
  }
  const linhas = [0, 4, 8].map((inicio) => m.slice(inicio, inicio + 4))
  const bloco = linhas.flatMap((linha) => linha.slice(0, 3)) as Nine
  if (m[15] !== 1 || !m.every(Number.isFinite) || determinante3(bloco) === 0) {
    return { transformacao: null, avisos: [t('aviso.tract.sem_afim')] }
  }
  const a = bloco.map((valor, i) => valor / tamanhos[i % 3]!) as Nine
  const b = linhas.map(([x, y, z, origem]) => origem! - 0.5 * (x! + y! + z!)) as Triple
  const implicada = ordemDeVoxel(linhas)
  const differs = declaredOrder.length === 3 && declaredOrder !== implicada
  return {
    transformacao: { a, b, afim: Float32Array.from(m) },
    avisos: differs ? [t('aviso.tract.ordem_voxel_divergente', { declarada: declaredOrder, implicada })] : [],
  }
}

function determinante3([a, b, c, d, e, f, g, h, i]: Nine): number {
  return a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g)
}

function ordemDeVoxel(linhas: number[][]): string {
  const letras = ['RL', 'AP', 'SI']
  return [0, 1, 2]
    .map((coluna) => {
      const valores = linhas.map((linha) => linha[coluna]!)
      const largest = valores.reduce((r, valor, i) => (Math.abs(valor) > Math.abs(valores[r]!) ? i : r), 0)
      return letras[largest]![valores[largest]! < 0 ? 1 : 0]
    })
    .join('')
}

function formatarNumero(valor: number): string {
  return Number.isFinite(valor) ? numero(Math.round(valor * 1000) / 1000) : '—'
}
