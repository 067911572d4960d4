import { numberIn } from '../../../shared/values'
import type { TableData } from '../../../shared/workspace'

/** One contact of an electrode in the brain, as its table gives it. In millimetres. */
export interface ContactRecord {
  nome: string
  eletrodo: string | null
  numero: number | null
  x: number
  y: number
  z: number
  /** What the analysis measured: distances from the electrode's axis and from the contact before. */
  distanciaTabela: number | null
  espacamentoTabela: number | null
  regiao: string | null
  rotulo: number | null
  fracaoRotulo: number | null
  /** Why the analysis wants the contact looked at, and whether it does. */
  motivoTabela: string | null
  revisarTabela: boolean | null
}

export type TableProblem =
  'sem_coluna_nome' | 'sem_coluna_coordenada' | 'coordenada_nao_numerica' | 'sem_linhas' | 'nomes_repetidos'

export interface ContactTable {
  contatos: ContactRecord[]
  /** Contacts without a usable place. */
  unplaced: string[]
  temEletrodo: boolean
  /** The analysis says why contacts are to be looked at. */
  temMotivo: boolean
  temDistancia: boolean
  /** The headers that were understood. */
  colunas: string[]
}

/** Headers as people, this application and BIDS write them, the likelier ones first. */
const PAPEIS = {
  nome: ['nome', 'name', 'contato', 'contact'],
  eletrodo: ['eletrodo', 'electrode', 'grupo', 'group', 'haste', 'shaft'],
  numero: ['numero', 'number', 'indice', 'index'],
  x: ['x_mm', 'x'],
  y: ['y_mm', 'y'],
  z: ['z_mm', 'z'],
  distancia: ['distancia_ao_eixo_mm'],
  espacamento: ['espacamento_anterior_mm'],
  regiao: ['regiao', 'anatomical_label', 'region'],
  rotulo: ['rotulo', 'label'],
  fracao: ['fracao_rotulo'],
  motivo: ['motivo_revisao'],
  revisar: ['revisar'],
}
type ColumnRole = keyof typeof PAPEIS

const MAX_NAMES = 12

/** The contacts of a table, or why it holds none that can be reviewed. `mmPerUnit` brings its places to millimetres. */
export function lerTabelaDeContatos(
  { columns, rows }: TableData,
  mmPerUnit = 1,
): ContactTable | { problema: TableProblem; detalhe: string } {
  const keys = columns.map(chaveDeColuna)
  const columnOf = (papel: ColumnRole) => {
    const key = PAPEIS[papel].find((alias) => keys.includes(alias))
    return key === undefined ? -1 : keys.indexOf(key)
  }
  const places = Object.fromEntries(
    Object.keys(PAPEIS).map((papel) => [papel, columnOf(papel as ColumnRole)]),
  ) as Record<ColumnRole, number>
  const refuse = (problema: TableProblem, names: readonly string[]) => ({
    problema,
    detalhe: names.join(', '),
  })
  if (places.nome < 0) return refuse('sem_coluna_nome', columns)
  if (places.x < 0 || places.y < 0 || places.z < 0) return refuse('sem_coluna_coordenada', columns)

  const contatos: ContactRecord[] = []
  const unplaced: string[] = []
  for (const row of rows) {
    const text = (papel: ColumnRole) => textoDeCelula(row[places[papel]])
    const number = (papel: ColumnRole) => numeroDeCelula(row[places[papel]])
    const nome = text('nome')
    if (!nome) continue
    const [x, y, z] = [number('x'), number('y'), number('z')]
    if (x === null || y === null || z === null) {
      unplaced.push(nome)
      continue
    }
    contatos.push({
      nome,
      eletrodo: text('eletrodo'),
      numero: number('numero'),
      x: x * mmPerUnit,
      y: y * mmPerUnit,
      z: z * mmPerUnit,
      distanciaTabela: number('distancia'),
      espacamentoTabela: number('espacamento'),
      regiao: text('regiao'),
      rotulo: number('rotulo'),
      fracaoRotulo: number('fracao'),
      motivoTabela: text('motivo'),
      revisarTabela: boolDeCelula(row[places.revisar]),
    })
  }
  if (contatos.length === 0) {
    return unplaced.length
      ? refuse('coordenada_nao_numerica', unplaced.slice(0, MAX_NAMES))
      : refuse('sem_linhas', [])
  }
  const repeated = repeatedNames(contatos)
  if (repeated.length) return refuse('nomes_repetidos', repeated.slice(0, MAX_NAMES))
  return {
    contatos,
    unplaced,
    temEletrodo: contatos.some(({ eletrodo }) => eletrodo),
    temMotivo: places.motivo >= 0,
    temDistancia: places.distancia >= 0,
    colunas: Object.values(places).flatMap((column) => columns[column] ?? []),
  }
}

/** Programs that read the table may not tell A1 from a1. */
function repeatedNames(contacts: ContactRecord[]): string[] {
  const known = new Set<string>()
  return contacts.flatMap(({ nome }) => {
    const name = nome.toUpperCase()
    if (known.has(name)) return [nome]
    known.add(name)
    return []
  })
}

/** "Distância ao eixo (mm)" becomes "distancia_ao_eixo_mm". */
function chaveDeColuna(header: string): string {
  return header
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
}

function textoDeCelula(cell: unknown): string | null {
  const text = String(cell ?? '').trim()
  return text === '' || text === 'n/a' || text === 'NA' ? null : text
}

function numeroDeCelula(cell: unknown): number | null {
  return numberIn(textoDeCelula(cell) ?? '')
}

function boolDeCelula(cell: unknown): boolean | null {
  const text = textoDeCelula(cell)?.toLowerCase() ?? ''
  if (['true', 'sim', 'yes', '1'].includes(text)) return true
  return ['false', 'nao', 'no', '0'].includes(text) ? false : null
}

/** "LA12" is contact 12 of electrode LA. Answers also the names that tell nothing. */
export function aplicarDerivacaoDeNome(contacts: ContactRecord[]) {
  const semDerivacao: string[] = []
  const contatos = contacts.map((contact) => {
    const [, eletrodo, digits] = /^(.*?\D)(\d+)$/.exec(contact.nome) ?? []
    if (!eletrodo?.trim()) {
      semDerivacao.push(contact.nome)
      return contact
    }
    return {
      ...contact,
      eletrodo: contact.eletrodo ?? eletrodo.trim(),
      numero: contact.numero ?? Number(digits),
    }
  })
  return { contatos, semDerivacao }
}
