/*
 * Turns a model's demands into the lines of a report, in a fixed order, and sums them up in two
 * flags. Roles are matched first, because the mapping they give narrows the volumes that the later
 * checks compare; kinds, channels, rate and window get the whole list of files. One `falha` bars
 * the run and one `indeterminado` asks for confirmation, and both can hold at once.
 */
import type {
  ModelCatalogEntry,
  ModelCompatibilityCheck,
  ModelCompatibilityInput,
  ModelCompatibilityReport,
} from '../models'
import { checkCombinations, checkKinds, checkSequences } from './inputs'
import { casarPapeis, isVolume } from './roles'
import { checkChannels, checkPending, checkRate, checkWindow } from './signals'
import { checkGrid, checkResolution, checkSameSpace, checkSkull, checkSpace } from './volumes'
import type { Translate } from './wording'

export { canonizar, casarPapeis, sequenciaConfiavel } from './roles'
export { nomeDoArquivo, rotuloSequencia } from './wording'

/** What the checks read of a catalogue entry. */
export type DemandingModel = Pick<ModelCatalogEntry, 'id' | 'modalidades' | 'requisitos' | 'prepara'>

/**
 * Compares what a model demands with the chosen files: a line for each demand. The files' order counts: it decides
 * which of two equal sequences is taken, and which volume the others are compared with.
 */
export function avaliar(
  modelo: DemandingModel,
  entradas: ModelCompatibilityInput[],
  t: Translate,
): ModelCompatibilityReport {
  const wants = modelo.requisitos ?? {}
  const verificacoes: ModelCompatibilityCheck[] = []
  let mapping: Record<string, string> = {}

  // Without this line, a model that demands nothing could run on no files. The checks below still
  // run and add their own lines.
  if (entradas.length === 0)
    verificacoes.push({
      chave: 'entradas',
      exigido: t('compat.exige.entradas'),
      detectado: t('compat.detectado.nenhum_arquivo'),
      estado: 'falha',
    })
  if (wants.modalidades?.length) verificacoes.push(checkKinds(wants.modalidades, entradas, t))
  if (wants.sequencias?.length) {
    const match = casarPapeis(wants.sequencias, entradas)
    mapping = match.mapping
    verificacoes.push(checkSequences(wants.sequencias, match, t))
  }
  if (wants.combinacoes?.length) {
    const { check, mapping: found } = checkCombinations(wants, wants.combinacoes, entradas, t)
    verificacoes.push(check)
    // The mapping of `sequencias` takes precedence. A combination that doesn't fit answers an
    // empty one, which changes nothing.
    if (isEmpty(mapping)) mapping = found
  }

  // Must follow both matchings, or the checks would compare volumes that fill no role.
  const volumes = volumesEscolhidos(mapping, entradas)
  const { resolucaoMm, matriz, espaco, canais, taxaHz, janelaS } = wants
  if (wants.mesmoEspaco === true) verificacoes.push(checkSameSpace(modelo, volumes, t))
  if (wants.semCranio === true) verificacoes.push(checkSkull(modelo, volumes, t))
  // Tested by type, so that a 0 still counts as a demand; a blank text below does not.
  if (typeof resolucaoMm === 'number') verificacoes.push(checkResolution(modelo, resolucaoMm, volumes, t))
  if (matriz?.trim()) verificacoes.push(checkGrid(modelo, matriz, volumes, t))
  if (espaco?.trim()) verificacoes.push(checkSpace(modelo, espaco, volumes, t))
  if (typeof canais === 'number') verificacoes.push(checkChannels(modelo, canais, entradas, t))
  if (typeof taxaHz === 'number') verificacoes.push(checkRate(taxaHz, entradas, t))
  if (typeof janelaS === 'number') verificacoes.push(checkWindow(janelaS, entradas, t))
  if (wants.montagem === true) verificacoes.push(checkPending('montagem', t))
  if (wants.ica === true) verificacoes.push(checkPending('ica', t))

  return {
    modelId: modelo.id,
    podeRodar: verificacoes.every(({ estado }) => estado !== 'falha'),
    exigeConfirmacao: verificacoes.some(({ estado }) => estado === 'indeterminado'),
    verificacoes,
    ...(!isEmpty(mapping) && { mapeamento: mapping }),
  }
}

/** The volumes that fill a role; all of them when none does. */
function volumesEscolhidos(
  mapping: Record<string, string>,
  entradas: ModelCompatibilityInput[],
): ModelCompatibilityInput[] {
  // One filled role is enough to leave out the rest: with FLAIR found and T1 missing, only the
  // FLAIR volume goes on.
  if (isEmpty(mapping)) return entradas.filter(isVolume)
  const byPath = new Map(entradas.map((entrada) => [entrada.path, entrada]))
  // In the order of the roles, so the first role's volume leads. Each path was taken from these
  // same files, so the lookup finds one.
  return Object.values(mapping).map((path) => byPath.get(path)!)
}

function isEmpty(mapping: Record<string, string>): boolean {
  return Object.keys(mapping).length === 0
}
