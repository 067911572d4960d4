import { type Cell, number, type Translate } from '../../shell'
import { length, sample } from '../kit'
import { anguloGraus, areaRegiao, CHAVE_NOME_MEDIDA, distancia, frameText, linearUnit } from './measures'
import type { MedidaDicom } from './state'

export const CHAVES_COLUNAS_TABELA = [
  'dicom.tabela.coluna.tipo',
  'dicom.tabela.coluna.painel',
  'dicom.tabela.coluna.serie',
  'dicom.tabela.coluna.imagem',
  'dicom.tabela.coluna.distancia',
  'dicom.tabela.coluna.angulo',
  'dicom.tabela.coluna.area',
  'dicom.tabela.coluna.n',
  'dicom.tabela.coluna.media',
  'dicom.tabela.coluna.desvio',
  'dicom.tabela.coluna.minimo',
  'dicom.tabela.coluna.maximo',
  'dicom.tabela.coluna.unidade',
  'dicom.tabela.coluna.anotacao',
] as const

/** One row for each measurement; what a kind doesn't have stays null. */
export function linhasTabela(medidas: MedidaDicom[], comparando: boolean, t: Translate): Cell[][] {
  return medidas.map((medida) => {
    const { espacamento, unidade } = medida
    const unit = linearUnit(espacamento)
    const region = medida.tipo === 'retangulo' || medida.tipo === 'elipse' ? medida : null
    const { n = null, media, desvio, minimo, maximo } = region?.stats ?? {}
    return [
      t(CHAVE_NOME_MEDIDA[medida.tipo]),
      comparando ? medida.pane.toUpperCase() : '—',
      medida.serieRotulo,
      [`${medida.instanciaIndice + 1}/${medida.instanciaTotal}`, frameText(medida, t)]
        .filter(Boolean)
        .join(' · '),
      medida.tipo === 'regua' ? `${length(distancia(medida.a, medida.b, espacamento), 3)} ${unit}` : null,
      medida.tipo === 'angulo'
        ? `${number(anguloGraus(medida.a, medida.v, medida.b, espacamento), 2)} °`
        : null,
      region ? `${length(areaRegiao(region.tipo, region.a, region.b, espacamento), 3)} ${unit}²` : null,
      n,
      ...[media, desvio, minimo, maximo].map((value) => (region ? sample(value) : null)),
      region ? unidade : null,
      medida.tipo === 'texto' ? medida.texto : null,
    ]
  })
}

/** For a spreadsheet: columns parted by tabs, whatever the texts hold. */
export function tableText(rows: Cell[][]): string {
  return rows.map((row) => row.map((cell) => asCell(String(cell ?? ''))).join('\t')).join('\n')
}

/** In one line. DICOM texts hold tabs and line ends of their own. */
export function inOneLine(text: string): string {
  return text.replace(/[\t\r\n\v\f\u2028\u2029]+/g, ' ')
}

/** A quote at the beginning would make readers look for its other end, through all that follows. */
function asCell(text: string): string {
  const line = inOneLine(text)
  return line.startsWith('"') ? `"${line.replaceAll('"', '""')}"` : line
}
