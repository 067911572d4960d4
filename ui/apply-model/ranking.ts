import { avaliar, casarPapeis, nomeDoArquivo, sequenciaConfiavel } from '../../shared/compat'
import type { ImageKind } from '../../shared/files'
import type {
  CompatibilityKey,
  ModelCatalogEntry,
  ModelCompatibilityCheck,
  ModelCompatibilityInput,
  ModelCompatibilityReport,
  ModelEvidence,
} from '../../shared/models'
import { reconhecer } from '../models'
import { number, type Translate } from '../shell'
import type { ApplyAiDocument } from './participants'

/** A model, and what it would be given. */
export interface ModelRankItem {
  modelo: ModelCatalogEntry
  relatorio: ModelCompatibilityReport
  /** The files to choose from: the active one alone, or the participant's set. */
  entradas: ModelCompatibilityInput[]
  /** Those of them that the model takes. */
  chosen: ModelCompatibilityInput[]
  /** What is missing. */
  faltas: string[]
}

/** What is found of these are numbers and names: only the demand says what is missing. */
const MEASURED: ReadonlySet<CompatibilityKey> = new Set<CompatibilityKey>([
  'resolucao_mm',
  'matriz',
  'espaco',
  'canais',
  'taxa_hz',
  'janela_s',
])

/** The cards of the others lay any volume on their network's grid; this one's refuses all but that of its atlas. */
const KEEPS_GRID = 'lst-ai'

export type Ranking = Record<'serveAgora' | 'preparo' | 'outros', ModelRankItem[]>

/** What the name of a document tells; the file is not read. */
export function entradaDe({ path, kind, name }: ApplyAiDocument): ModelCompatibilityInput {
  const { sequencia, origem, espaco } = reconhecer(path)
  return {
    path,
    kind,
    nome: name ?? nomeDoArquivo(path),
    sequencia,
    origemSequencia: origem,
    ...(espaco && { espaco }),
  }
}

/** Of two files of one sequence the active one is taken, else the one opened last: what was prepared, not what it came from. */
export function byPreference(documentos: ApplyAiDocument[], ativo: ApplyAiDocument): ApplyAiDocument[] {
  return [ativo, ...documentos.filter(({ path }) => path !== ativo.path).reverse()]
}

/** Each model of the catalogue, by what it could do with these files. */
export function classificar(
  catalogo: ModelCatalogEntry[],
  ativa: ModelCompatibilityInput,
  conjunto: ModelCompatibilityInput[],
  t: Translate,
): Ranking {
  const ranking: Ranking = { serveAgora: [], preparo: [], outros: [] }
  for (const modelo of catalogo) {
    const alone = itemOf(modelo, [ativa], t)
    if (!leEsteTipo(modelo, ativa.kind)) {
      ranking.outros.push(alone)
      continue
    }
    const together = conjunto.length > 1 && itemOf(modelo, conjunto, t)
    const best = together && !servesAsWell(alone, together) ? together : alone
    ranking[best.relatorio.podeRodar ? 'serveAgora' : 'preparo'].push(best)
  }
  return ranking
}

/**
 * What a model demands beside what the files hold. What its card does itself stands in no one's way: it takes the channels
 * that the network knows out of more, brings a faster signal to its rate, and lays a volume on its grid.
 */
export function conferir(
  modelo: ModelCatalogEntry,
  entradas: ModelCompatibilityInput[],
  t: Translate,
): ModelCompatibilityReport {
  const { canais = Infinity, taxaHz = Infinity } = modelo.requisitos ?? {}
  const relatorio = avaliar(modelo, entradas, t)
  const verificacoes = relatorio.verificacoes.map((check): ModelCompatibilityCheck => {
    if (check.estado !== 'falha') return check
    if (check.chave === 'canais' && entradas.every((entrada) => (entrada.canais ?? 0) >= canais))
      return { ...check, estado: 'indeterminado' }
    if (check.chave === 'taxa_hz' && entradas.every((entrada) => (entrada.taxaHz ?? 0) >= taxaHz))
      return { ...check, estado: 'ok', motivo: t('aplicar_ia.pre.reamostra') }
    if ((check.chave === 'matriz' || check.chave === 'resolucao_mm') && modelo.id !== KEEPS_GRID)
      return { ...check, estado: 'ok', motivo: t('aplicar_ia.pre.grade') }
    return check
  })
  return {
    ...relatorio,
    verificacoes,
    podeRodar: verificacoes.every(({ estado }) => estado !== 'falha'),
    exigeConfirmacao: verificacoes.some(({ estado }) => estado === 'indeterminado'),
  }
}

function itemOf(modelo: ModelCatalogEntry, entradas: ModelCompatibilityInput[], t: Translate): ModelRankItem {
  const chosen = escolher(modelo, entradas)
  const relatorio = conferir(modelo, chosen, t)
  return {
    modelo,
    relatorio,
    entradas,
    chosen,
    faltas: relatorio.verificacoes
      .filter(({ estado }) => estado === 'falha')
      .map(({ chave, motivo, detectado, exigido }) =>
        MEASURED.has(chave) ? (motivo ?? exigido) : (motivo ?? detectado ?? exigido),
      ),
  }
}

/** A DICOM series can become a volume. */
function leEsteTipo({ modalidades }: ModelCatalogEntry, kind: ImageKind): boolean {
  return (
    modalidades.length === 0 ||
    modalidades.includes(kind) ||
    (kind === 'dicom' && modalidades.includes('nifti'))
  )
}

function servesAsWell({ relatorio: a }: ModelRankItem, { relatorio: b }: ModelRankItem): boolean {
  if (a.podeRodar !== b.podeRodar) return a.podeRodar
  // A model that takes several sequences, or only one, is the better for more.
  const roles = ({ mapeamento = {} }: ModelCompatibilityReport) => Object.keys(mapeamento).length
  if (roles(a) !== roles(b)) return roles(a) > roles(b)
  const open = ({ verificacoes }: ModelCompatibilityReport) =>
    verificacoes.filter(({ estado }) => estado === 'indeterminado').length
  return open(a) <= open(b)
}

/**
 * The files that a model takes: what fills none of its roles stays behind. While a role is empty, a file whose sequence
 * nobody knows may be the one for it.
 */
export function escolher(
  { requisitos: { sequencias = [], combinacoes = [] } = {} }: ModelCatalogEntry,
  entradas: ModelCompatibilityInput[],
): ModelCompatibilityInput[] {
  const [first, ...others] = [sequencias, ...combinacoes]
    .filter((papeis) => papeis.length > 0)
    .map((papeis) => casarPapeis(papeis, entradas))
  if (!first) return entradas
  const { mapping, missing } = others.reduce(
    (best, next) => (next.missing.length < best.missing.length ? next : best),
    first,
  )
  const taken = new Set(Object.values(mapping))
  const chosen = entradas.filter(
    (entrada) => taken.has(entrada.path) || (missing.length > 0 && sequenciaConfiavel(entrada) === null),
  )
  return chosen.length > 0 ? chosen : entradas
}

/** One item of what is known of a model, in a line. */
export function linhaDeEvidencia({ tipo, metrica, valor, n }: ModelEvidence, t: Translate): string {
  const selo = t(`galeria.evidencia.tipo.${tipo}`)
  if (!metrica || !valor) return selo
  return n === undefined
    ? t('aplicar_ia.evidencia.sem_n', { metrica, valor, selo })
    : t('aplicar_ia.evidencia.com_n', { metrica, valor, selo, n: number(n) })
}
