/** What de-identification does with an attribute of a DICOM file. */
const ACOES = ['remover', 'zerar', 'pseudonimo', 'uid', 'deslocar', 'manter', 'marcar'] as const
/** What a study may choose to keep: dates, descriptions, private attributes. */
const OPCOES = ['datas', 'descricoes', 'privados'] as const

type Acao = (typeof ACOES)[number]
type Opcao = (typeof OPCOES)[number]

export interface DeidProfileEntry {
  etiqueta: string
  palavra: string
  vr: string
  /** The action of the basic confidentiality profile in DICOM PS3.15; "+" for what records that it was applied. */
  codigo: string
  acao: Acao
  opcao: Opcao | ''
  /** Takes the action's place when the option is chosen. */
  acaoRetido: Acao | ''
}

/** Tag, keyword, VR, code, action, option, action when the option is chosen. */
const PERFIL_TSV = `
(0002,0003)|MediaStorageSOPInstanceUID|UI|U|uid||
(0008,0014)|InstanceCreatorUID|UI|U|uid||
(0008,0018)|SOPInstanceUID|UI|U|uid||
(0008,0020)|StudyDate|DA|Z|zerar|datas|deslocar
(0008,0021)|SeriesDate|DA|X/D|remover|datas|deslocar
(0008,0022)|AcquisitionDate|DA|X/D|remover|datas|deslocar
(0008,0023)|ContentDate|DA|X/D|remover|datas|deslocar
(0008,002A)|AcquisitionDateTime|DT|X/D|remover|datas|deslocar
(0008,0030)|StudyTime|TM|Z|zerar|datas|manter
(0008,0031)|SeriesTime|TM|X/D|remover|datas|manter
(0008,0032)|AcquisitionTime|TM|X/D|remover|datas|manter
(0008,0033)|ContentTime|TM|X/D|remover|datas|manter
(0008,0050)|AccessionNumber|SH|Z|zerar||
(0008,0080)|InstitutionName|LO|X|remover||
(0008,0081)|InstitutionAddress|ST|X|remover||
(0008,0090)|ReferringPhysicianName|PN|Z|zerar||
(0008,0092)|ReferringPhysicianAddress|ST|X|remover||
(0008,0094)|ReferringPhysicianTelephoneNumbers|SH|X|remover||
(0008,1010)|StationName|SH|X/Z/D|remover||
(0008,1030)|StudyDescription|LO|X|remover|descricoes|manter
(0008,103E)|SeriesDescription|LO|X|remover|descricoes|manter
(0008,1040)|InstitutionalDepartmentName|LO|X|remover||
(0008,1048)|PhysiciansOfRecord|PN|X|remover||
(0008,1050)|PerformingPhysicianName|PN|X|remover||
(0008,1060)|NameOfPhysiciansReadingStudy|PN|X|remover||
(0008,1070)|OperatorsName|PN|X/D|remover||
(0008,1080)|AdmittingDiagnosesDescription|LO|X|remover||
(0008,1155)|ReferencedSOPInstanceUID|UI|U|uid||
(0010,0010)|PatientName|PN|Z|pseudonimo||
(0010,0020)|PatientID|LO|Z|pseudonimo||
(0010,0021)|IssuerOfPatientID|LO|X|remover||
(0010,0030)|PatientBirthDate|DA|Z|zerar|datas|deslocar
(0010,0032)|PatientBirthTime|TM|X|remover||
(0010,0040)|PatientSex|CS|Z|zerar||
(0010,1000)|OtherPatientIDs|LO|X|remover||
(0010,1001)|OtherPatientNames|PN|X|remover||
(0010,1005)|PatientBirthName|PN|X|remover||
(0010,1010)|PatientAge|AS|X|remover||
(0010,1020)|PatientSize|DS|X|remover||
(0010,1030)|PatientWeight|DS|X|remover||
(0010,1040)|PatientAddress|LO|X|remover||
(0010,1060)|PatientMotherBirthName|PN|X|remover||
(0010,2154)|PatientTelephoneNumbers|SH|X|remover||
(0010,2160)|EthnicGroup|SH|X|remover||
(0010,21B0)|AdditionalPatientHistory|LT|X|remover||
(0010,4000)|PatientComments|LT|X|remover||
(0012,0062)|PatientIdentityRemoved|CS|+|marcar||
(0012,0063)|DeidentificationMethod|LO|+|marcar||
(0018,1000)|DeviceSerialNumber|LO|X/Z/D|remover||
(0018,1030)|ProtocolName|LO|X/D|remover|descricoes|manter
(0020,000D)|StudyInstanceUID|UI|U|uid||
(0020,000E)|SeriesInstanceUID|UI|U|uid||
(0020,0010)|StudyID|SH|Z|zerar||
(0020,0052)|FrameOfReferenceUID|UI|U|uid||
(0020,4000)|ImageComments|LT|X|remover||
(0032,1032)|RequestingPhysician|PN|X|remover||
(0032,1033)|RequestingService|LO|X|remover||
(0032,1060)|RequestedProcedureDescription|LO|X/Z|remover|descricoes|manter
(0032,4000)|StudyComments|LT|X|remover||
(0038,0010)|AdmissionID|LO|X|remover||
(0038,0300)|CurrentPatientLocation|LO|X|remover||
(0038,0500)|PatientState|LO|X|remover||
(0038,4000)|VisitComments|LT|X|remover||
(0040,0241)|PerformedStationAETitle|AE|X|remover||
(0040,0275)|RequestAttributesSequence|SQ|X|remover||
(0040,1001)|RequestedProcedureID|SH|X|remover||
(0040,2016)|PlacerOrderNumberImagingServiceRequest|LO|Z|zerar||
(0040,2017)|FillerOrderNumberImagingServiceRequest|LO|Z|zerar||
(0040,A730)|ContentSequence|SQ|X|remover||
(0070,0084)|ContentCreatorName|PN|Z|zerar||
(4008,0114)|PhysicianApprovingInterpretation|PN|X|remover||
`

export const PERFIL: readonly DeidProfileEntry[] = lerPerfil(PERFIL_TSV)

/** Throws at the first row that can't be used. */
export function lerPerfil(text: string): DeidProfileEntry[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'))
    .map(readRow)
}

function readRow(line: string): DeidProfileEntry {
  const columns = line.split('|').map((column) => column.trim())
  if (columns.length !== 7) refuse(`Linha do perfil com ${columns.length} colunas`, line)
  const [etiqueta, palavra, vr, codigo, acao, opcao, acaoRetido] = columns as [
    string,
    string,
    string,
    string,
    string,
    string,
    string,
  ]
  if (!/^\([0-9A-F]{4},[0-9A-F]{4}\)$/.test(etiqueta))
    refuse('Etiqueta fora do formato (GGGG,EEEE)', etiqueta)
  if (!isOneOf(ACOES, acao)) refuse('Ação desconhecida', acao)
  if (opcao && !isOneOf(OPCOES, opcao)) refuse('Opção desconhecida', opcao)
  if (acaoRetido && !isOneOf(ACOES, acaoRetido)) refuse('Ação de retenção desconhecida', acaoRetido)
  if (!opcao !== !acaoRetido) refuse('Opção e ação de retenção têm de vir juntas', line)
  return { etiqueta, palavra, vr, codigo, acao, opcao, acaoRetido } as DeidProfileEntry
}

function isOneOf<T extends string>(known: readonly T[], value: string): value is T {
  return known.includes(value as T)
}

function refuse(reason: string, found: string): never {
  throw new Error(`[privacidade] ${reason}: "${found}"`)
}
