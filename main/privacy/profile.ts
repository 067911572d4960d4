import table from '../../r-library/lib/data/dicom-profile.txt?raw'

/** What de-identification does with an attribute of a DICOM file. */
const ACOES = ['remover', 'zerar', 'pseudonimo', 'uid', 'deslocar', 'manter', 'marcar'] as const
/** What a study may choose to keep: dates, descriptions, private attributes. */
const OPCOES = ['datas', 'descricoes', 'privados'] as const

type Action = (typeof ACOES)[number]
type Option = (typeof OPCOES)[number]

export interface DeidProfileEntry {
  etiqueta: string
  palavra: string
  vr: string
  /** The action of the basic confidentiality profile in DICOM PS3.15; "+" for what records that it was applied. */
  codigo: string
  acao: Action
  opcao: Option | ''
  /** Takes the action's place when the option is chosen. */
  acaoRetido: Action | ''
}

export const PERFIL: readonly DeidProfileEntry[] = lerPerfil(table)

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
