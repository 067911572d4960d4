/*
 * Builds the labelled text that describes a series: groups of label and value pairs for patient,
 * study and series, a flat list of rows for one image, and a plain text that joins those groups
 * with the file's tags. Labels and the words for missing values come from the translator that the
 * caller passes in. The text takes its groups from the same function that answers them on their
 * own, so a row added there appears in both; the rows of a single image are not part of the text.
 */
import type { DicomInstance, DicomSeries } from '../../../shared/imaging'
import { baseName, dateShort, sci, type Translate } from '../../shell'
import { length } from '../kit'
import { spacingOf } from './measures'
import { inOneLine } from './table'

export type Row = [label: string, value: string]

export interface Group {
  title: string
  rows: Row[]
}

/** A scan's dates come as day, month and year, whatever the language: in English, "03/09/2026" would be a day in March. */
export function screenDate(value: string): string {
  // Without a match the empty array leaves year undefined, and the value goes back as it came. The
  // whole text has to fit: "03/09/2026" becomes 2026-09-03, while "3/9/2026" stays as it is.
  const [, day, month, year] = /^(\d\d)\/(\d\d)\/(\d{4})$/.exec(value) ?? []
  // JavaScript reads a date alone as midnight UTC, still the day before in zones west of it. A
  // time without a zone is local, and noon keeps clear of both ends of the day.
  return year ? dateShort(`${year}-${month}-${day}T12:00`) : value
}

/** Who and what was examined, as the first file of the series says. */
export function identification(series: DicomSeries, t: Translate, imageCount: string): Group[] {
  const { patient, study } = series
  // Null and an empty text count as missing, but the number 0 doesn't: it is made a text first,
  // and "0" is truthy.
  const orMissing = (value: string | number | null) => String(value ?? '') || t('dicom.meta.nao_informado')
  return [
    {
      title: t('dicom.meta.paciente'),
      rows: [
        [t('dicom.meta.nome'), patient.name],
        [t('dicom.meta.identificacao'), patient.id],
        [t('dicom.meta.nascimento'), screenDate(patient.birthDate)],
        [t('dicom.meta.sexo'), patient.sex],
      ],
    },
    {
      title: t('dicom.meta.estudo'),
      rows: [
        [t('dicom.meta.descricao'), study.description],
        [t('dicom.meta.data'), screenDate(study.date)],
        ['UID', orMissing(study.uid)],
      ],
    },
    {
      title: t('dicom.meta.serie'),
      rows: [
        [t('dicom.meta.descricao'), series.seriesDescription],
        [t('dicom.meta.modalidade'), series.modality],
        [t('dicom.meta.numero'), orMissing(series.seriesNumber)],
        ['UID', series.seriesInstanceUid],
        [t('dicom.meta.instancias'), imageCount],
      ],
    },
  ]
}

/** What the file of one image says of it. */
export function imageRows(series: DicomSeries, instance: DicomInstance, t: Translate): Row[] {
  const { windowCenter, windowWidth, transferSyntaxUid, photometricInterpretation } = instance
  const { x, y, conhecido } = spacingOf(series, instance)
  const none = t('dicom.meta.nao_informada')
  // Compared with null, as a center of 0 is a window like another.
  const hasWindow = windowCenter !== null && windowWidth !== null
  return [
    [t('dicom.meta.arquivo'), baseName(instance.filePath)],
    [t('dicom.meta.numero_instancia'), String(instance.instanceNumber || t('dicom.meta.nao_informado'))],
    [t('dicom.meta.dimensoes'), `${instance.columns} × ${instance.rows} px`],
    [
      t('dicom.meta.espacamento'),
      conhecido ? `${length(x, 3)} × ${length(y, 3)} mm` : t('dicom.meta.sem_espacamento'),
    ],
    [
      t('dicom.meta.janela'),
      hasWindow ? t('dicom.janela.resumo', { centro: sci(windowCenter), largura: sci(windowWidth) }) : none,
    ],
    [
      t('dicom.meta.rescala'),
      t('dicom.meta.rescala_valor', {
        inclinacao: sci(instance.rescaleSlope),
        intercepto: sci(instance.rescaleIntercept),
      }),
    ],
    [t('dicom.meta.fotometrica'), photometricInterpretation || none],
    [t('dicom.meta.sintaxe'), transferSyntaxUid || none],
    [t('dicom.meta.renderizavel'), t(instance.supported ? 'dicom.meta.sim' : 'dicom.meta.nao')],
  ]
}

/** The identification of a series and its fields, as a text to paste; `path` is that of the image on display. */
export function metadataText(series: DicomSeries, path: string, folder: string, t: Translate): string {
  // Cleaned after label and value are joined, so that a line end inside a tag can't split one
  // field over two lines.
  const field = ([rotulo, valor]: Row) => inOneLine(t('dicom.copiar.campo', { rotulo, valor }))
  // The empty entry becomes a blank line above each heading.
  const section = ({ title, rows }: Group) => [
    '',
    t('dicom.copiar.secao', { secao: title }),
    ...rows.map(field),
  ]
  const tags = series.tags.map(({ tag, name, value }): Row => [`${name} (${tag})`, screenDate(value)])
  const groups = identification(series, t, String(series.instances.length))
  return [
    field([t('dicom.meta.arquivo'), path]),
    field([t('dicom.meta.pasta'), folder]),
    ...[...groups, { title: t('dicom.meta.tags'), rows: tags }].flatMap(section),
  ].join('\n')
}
