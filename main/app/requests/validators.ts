import { isAbsolute, normalize } from 'node:path'
import type { FileFilter } from '../../../shared/files'
import type { TextKey, TextValues } from '../../../shared/i18n'
import { MAX_OBJECT_NAME } from '../../../shared/session'
import { isRecord, textoDe } from '../../../shared/values'
import { isPathInside, MAX_CAMINHO } from '../containment'
import { paths } from '../paths'
import { Refusal } from '../refusal'
import { numero, t } from '../translation'

export const MAX_TEXTO = 4000
const MAX_SHORT_TEXT = 2000
export const MAX_CODIGO_R = 2_000_000
/** Names in one request to install or update packages. */
export const MAX_PACOTES = 60
const MAX_ID = 128
const MAX_FILTROS = 20
const MAX_EXTENSOES = 80
const MAX_FILTER_NAME = 120

const RE_ID = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/
const RE_OBJETO_R = /^[A-Za-z][A-Za-z0-9._]*$/
const RE_EXTENSAO = /^(\*|[A-Za-z0-9]{1,12})$/

/** The text that names a field in the sentences about it, or one item of a field that is a list. */
export type Field = FieldKey | `${FieldKey}[${number}]`
type FieldKey = Extract<TextKey, `${string}campo.${string}`>

/** Ends a request whose arguments cannot be used. */
export function recusar(chave: TextKey, valores?: TextValues, code = 'invalid-argument'): never {
  throw new Refusal(code, t(chave, valores))
}

/** Lengths count the trimmed text. */
export function exigirTexto(valor: unknown, campo: Field, maximo = MAX_TEXTO): string {
  if (typeof valor !== 'string') refuseField('erro.ipc.esperado_texto', campo)
  const texto = valor.trim()
  if (!texto) refuseField('erro.ipc.texto_vazio', campo)
  if (texto.length > maximo) refuseField('erro.ipc.texto_longo', campo)
  if (texto.includes('\0')) refuseField('erro.ipc.caractere_proibido', campo)
  return texto
}

export function textoOpcional(valor: unknown, campo: Field, maximo = MAX_TEXTO): string | undefined {
  return valor === null || valor === undefined ? undefined : exigirTexto(valor, campo, maximo)
}

export function exigirId(valor: unknown, campo: Field): string {
  const id = exigirTexto(valor, campo, MAX_ID)
  return RE_ID.test(id) ? id : refuseField('erro.ipc.identificador_invalido', campo)
}

export function exigirNomeDeObjetoR(valor: unknown, campo: Field): string {
  const nome = exigirTexto(valor, campo, MAX_OBJECT_NAME)
  return RE_OBJETO_R.test(nome)
    ? nome
    : recusar('erro.ipc.nome_objeto_r_invalido', undefined, 'invalid-object-name')
}

/** A text with the blanks that names of files and folders may begin and end with. */
export function requireTextWithBlanks(valor: unknown, campo: Field): string {
  exigirTexto(valor, campo, MAX_CAMINHO)
  return valor as string
}

export function exigirCaminho(valor: unknown, campo: Field): string {
  const caminho = requireTextWithBlanks(valor, campo).trimStart()
  if (!isAbsolute(caminho)) refuseField('erro.ipc.caminho_relativo', campo, 'path-relative')
  return normalize(caminho)
}

/** A path in a folder that the interface may have opened: those of its user's work, and `outras`. */
export function exigirCaminhoPermitido(valor: unknown, campo: Field, outras: string[] = []): string {
  const caminho = exigirCaminho(valor, campo)
  const roots = [...raizesPermitidas(), ...outras]
  if (!roots.some((raiz) => isPathInside(caminho, raiz))) {
    recusar('erro.ipc.caminho_fora_das_pastas', undefined, 'path-forbidden')
  }
  return caminho
}

/** Worked out anew each time: the workspace can move while the application runs. */
export function raizesPermitidas(): string[] {
  return [paths.workspaceDir(), paths.jobsDir(), paths.scriptsUserDir(), paths.downloadsDir()]
}

export function exigirNumero(valor: unknown, campo: Field, minimo: number, maximo: number): number {
  if (typeof valor !== 'number' || !Number.isFinite(valor)) refuseField('erro.ipc.esperado_numero', campo)
  if (valor < minimo || valor > maximo) {
    recusar('erro.ipc.fora_do_intervalo', {
      campo: fieldName(campo),
      minimo: numero(minimo),
      maximo: numero(maximo),
    })
  }
  return valor
}

export function numeroOpcional(
  valor: unknown,
  campo: Field,
  minimo: number,
  maximo: number,
): number | undefined {
  return valor === null || valor === undefined ? undefined : exigirNumero(valor, campo, minimo, maximo)
}

/** The fraction is dropped. */
export function optionalWholeNumber(valor: unknown, campo: Field, minimo: number, maximo: number) {
  const n = numeroOpcional(valor, campo, minimo, maximo)
  return n === undefined ? undefined : Math.trunc(n)
}

export function exigirInteiro(valor: unknown, campo: Field, minimo: number, maximo: number): number {
  const n = exigirNumero(valor, campo, minimo, maximo)
  return Number.isInteger(n) ? n : refuseField('erro.ipc.esperado_inteiro', campo)
}

export function exigirObjeto(valor: unknown, campo: Field): Record<string, unknown> {
  return isRecord(valor) ? valor : refuseField('erro.ipc.dados_invalidos', campo)
}

export function listaDeTextos(
  valor: unknown,
  campo: FieldKey,
  maxItems: number,
  maximo = MAX_TEXTO,
): string[] {
  if (!Array.isArray(valor)) refuseField('erro.ipc.esperada_lista', campo)
  if (valor.length > maxItems) {
    recusar('erro.ipc.lista_longa', { campo: fieldName(campo), limite: numero(maxItems) })
  }
  return valor.map((item, i) => exigirTexto(item, `${campo}[${i}]`, maximo))
}

/** For channels that say themselves what is missing: the trimmed text, or undefined for what can't be one. */
export function textOrUndefined(valor: unknown): string | undefined {
  const texto = textoDe(valor)
  return texto && texto.length <= MAX_SHORT_TEXT ? texto : undefined
}

/** Leaves out the members that have no value, so that the callee's own defaults apply. */
export function withoutUndefined<T extends object>(registro: T): T {
  return Object.fromEntries(Object.entries(registro).filter(([, valor]) => valor !== undefined)) as T
}

/** Cleans the filters of a file dialog; only something that is no list is refused. */
export function listaDeFiltros(valor: unknown): FileFilter[] | undefined {
  if (valor === null || valor === undefined) return undefined
  if (!Array.isArray(valor)) recusar('erro.ipc.filtros_invalidos')
  const filtros = valor
    .slice(0, MAX_FILTROS)
    .filter((item) => typeof item === 'object' && item !== null)
    .map(({ name, extensions }) => ({
      name: typeof name === 'string' ? name.trim().slice(0, MAX_FILTER_NAME) : '',
      extensions: (Array.isArray(extensions) ? extensions : [])
        .filter((extensao) => typeof extensao === 'string' && RE_EXTENSAO.test(extensao))
        .slice(0, MAX_EXTENSOES),
    }))
    .filter(({ name, extensions }) => name && extensions.length)
  return filtros.length ? filtros : undefined
}

function fieldName(campo: Field): string {
  return campo.replace(/^[^[]+/, (chave) => t(chave as FieldKey))
}

function refuseField(chave: TextKey, campo: Field, code?: string): never {
  recusar(chave, { campo: fieldName(campo) }, code)
}
