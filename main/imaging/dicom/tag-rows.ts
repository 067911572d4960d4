import type { TextKey } from '../../../shared/i18n'
import type { DicomTagRow } from '../../../shared/imaging'
import { t } from '../../app'
import type { DataSet, TagKey } from './data-set'
import { tagFloat64, tagNumber, tagText, tagUint16 } from './elements'
import {
  formatAge,
  formatDicomDate,
  formatDicomTime,
  formatFirstNumber,
  formatList,
  formatNumber,
  formatPersonName,
  formatSex,
  formatSpacing,
  withUnit,
} from './format'
import { transferSyntaxName } from './transfer-syntaxes'

type Format =
  'texto' | 'nome' | 'data' | 'hora' | 'sexo' | 'idade' | 'numero' | 'inteiro' | 'lista' | 'espacamento'

type CuratedTag = [
  tag: TagKey,
  chave: TextKey & `dicom.meta.tag.${string}`,
  format: Format,
  unit?: string,
  decimals?: number,
]

/** What is shown of a series, in this order. */
export const CURATED_TAGS: CuratedTag[] = [
  ['x00100010', 'dicom.meta.tag.nome_paciente', 'nome'],
  ['x00100020', 'dicom.meta.tag.id_paciente', 'texto'],
  ['x00100030', 'dicom.meta.tag.nascimento', 'data'],
  ['x00100040', 'dicom.meta.tag.sexo', 'sexo'],
  ['x00101010', 'dicom.meta.tag.idade', 'idade'],
  ['x00101030', 'dicom.meta.tag.peso', 'numero', 'kg', 1],
  ['x00080020', 'dicom.meta.tag.data_estudo', 'data'],
  ['x00080030', 'dicom.meta.tag.hora_estudo', 'hora'],
  ['x00081030', 'dicom.meta.tag.descricao_estudo', 'texto'],
  ['x00080090', 'dicom.meta.tag.medico', 'nome'],
  ['x00080080', 'dicom.meta.tag.instituicao', 'texto'],
  ['x00080060', 'dicom.meta.tag.modalidade', 'texto'],
  ['x0008103e', 'dicom.meta.tag.descricao_serie', 'texto'],
  ['x00200011', 'dicom.meta.tag.numero_serie', 'texto'],
  ['x00181030', 'dicom.meta.tag.protocolo', 'texto'],
  ['x00080008', 'dicom.meta.tag.tipo_imagem', 'lista'],
  ['x00180015', 'dicom.meta.tag.regiao', 'texto'],
  ['x00185100', 'dicom.meta.tag.posicao_paciente', 'texto'],
  ['x00080070', 'dicom.meta.tag.fabricante', 'texto'],
  ['x00081090', 'dicom.meta.tag.modelo', 'texto'],
  ['x00181020', 'dicom.meta.tag.versao_software', 'lista'],
  ['x00180050', 'dicom.meta.tag.espessura_corte', 'numero', 'mm', 2],
  ['x00180088', 'dicom.meta.tag.espacamento_cortes', 'numero', 'mm', 2],
  ['x00280030', 'dicom.meta.tag.espacamento_pixel', 'espacamento', 'mm'],
  ['x00180080', 'dicom.meta.tag.tr', 'numero', 'ms', 2],
  ['x00180081', 'dicom.meta.tag.te', 'numero', 'ms', 2],
  ['x00180082', 'dicom.meta.tag.ti', 'numero', 'ms', 2],
  ['x00181314', 'dicom.meta.tag.flip_angle', 'numero', '°', 1],
  ['x00180087', 'dicom.meta.tag.campo_magnetico', 'numero', 'T', 2],
  ['x00180060', 'dicom.meta.tag.kvp', 'numero', 'kV', 1],
  ['x00181151', 'dicom.meta.tag.corrente_tubo', 'numero', 'mA', 1],
  ['x00181150', 'dicom.meta.tag.tempo_exposicao', 'numero', 'ms', 0],
  ['x00180010', 'dicom.meta.tag.contraste', 'texto'],
  ['x00280004', 'dicom.meta.tag.interpretacao_fotometrica', 'texto'],
  ['x00280100', 'dicom.meta.tag.bits_amostra', 'inteiro', 'bits'],
  ['x00281052', 'dicom.meta.tag.intercepto', 'numero', undefined, 3],
  ['x00281053', 'dicom.meta.tag.inclinacao', 'numero', undefined, 3],
  ['x00281050', 'dicom.meta.tag.centro_janela', 'lista'],
  ['x00281051', 'dicom.meta.tag.largura_janela', 'lista'],
]

/** Where files of many frames keep what others have as text: one or more 64-bit numbers. */
const INSTEAD: Partial<Record<TagKey, TagKey>> = { x00180081: 'x00189082', x00180082: 'x00189079' }

/** Rows of a series, read from its first file. */
export function buildTags(dataSet: DataSet, transferSyntaxUid: string): DicomTagRow[] {
  const rows: DicomTagRow[] = []
  const add = (tag: TagKey, chave: CuratedTag[1], value: string) => {
    if (value) rows.push({ tag, name: t(chave), value })
  }
  for (const curated of CURATED_TAGS) add(curated[0], curated[1], formatTagValue(dataSet, curated))
  const colunas = tagUint16(dataSet, 'x00280011')
  const linhas = tagUint16(dataSet, 'x00280010')
  if (colunas !== null && linhas !== null) {
    add('x00280010', 'dicom.meta.tag.dimensoes', t('dicom.meta.valor.pixels', { colunas, linhas }))
  }
  const frames = tagNumber(dataSet, 'x00280008') ?? 1
  if (frames > 1) add('x00280008', 'dicom.meta.tag.quadros', formatNumber(frames, 0))
  const syntax = `${transferSyntaxName(transferSyntaxUid)} (${transferSyntaxUid})`
  add('x00020010', 'dicom.meta.tag.sintaxe', syntax)
  return rows
}

function formatTagValue(dataSet: DataSet, [tag, , format, unit, decimals]: CuratedTag): string {
  if (format === 'inteiro') {
    const number = tagUint16(dataSet, tag)
    return number === null ? '' : withUnit(String(number), unit)
  }
  const instead = INSTEAD[tag]
  const text = tagText(dataSet, tag) || (instead && String(tagFloat64(dataSet, instead) ?? '')) || ''
  switch (text && format) {
    case 'nome':
      return formatPersonName(text)
    case 'data':
      return formatDicomDate(text)
    case 'hora':
      return formatDicomTime(text)
    case 'sexo':
      return formatSex(text)
    case 'idade':
      return formatAge(text)
    case 'numero':
      return formatFirstNumber(text, decimals, unit)
    case 'lista':
      return formatList(text)
    case 'espacamento':
      return formatSpacing(text, unit)
    default:
      return text
  }
}
