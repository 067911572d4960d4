/*
 * Judges the chosen files by kind and by sequence, each time as one line of the report.
 * `checkSequences` gets its roles already matched, while `checkCombinations` matches every
 * combination itself and hands back the mapping of the one that fits. Where roles stay empty, both
 * leave it to `lacking` to choose between failure and doubt.
 */
import type { ImageKind } from '../files'
import type { ModelCompatibilityCheck, ModelCompatibilityInput, ModelRequirements } from '../models'
import { canonizar, casarPapeis, type RoleMatch, sequenciaConfiavel } from './roles'
import {
  listaDeSequencias,
  namesOf,
  nomeDe,
  nomeDoArquivo,
  rotuloSequencia,
  rotuloTipo,
  type Translate,
} from './wording'

export function checkKinds(
  accepted: ImageKind[],
  entradas: ModelCompatibilityInput[],
  t: Translate,
): ModelCompatibilityCheck {
  // Duplicates are dropped after labelling, so kinds that share a label are listed once.
  const labels = (kinds: ImageKind[]) => [...new Set(kinds.map((kind) => rotuloTipo(kind, t)))].join(' · ')
  const line = {
    chave: 'modalidades',
    exigido: t('compat.exige.modalidades', { lista: labels(accepted) }),
  } as const
  if (entradas.length === 0)
    return { ...line, detectado: null, estado: 'indeterminado', motivo: t('compat.motivo.sem_arquivo') }

  const outside = entradas.filter(({ kind }) => !accepted.includes(kind))
  if (outside.length === 0) {
    const lista = labels(entradas.map(({ kind }) => kind))
    return { ...line, detectado: t('compat.detectado.modalidades', { lista }), estado: 'ok' }
  }
  // Holds only if every file outside is DICOM and the model takes NIfTI. The state is `falha`
  // either way; only the sentence differs. A recording among them leads to the general one, which
  // gives each file's kind.
  const convertible = accepted.includes('nifti') && outside.every(({ kind }) => kind === 'dicom')
  const detectado = convertible
    ? t('compat.detectado.precisa_converter', { arquivos: namesOf(outside) })
    : t('compat.detectado.modalidade_fora', {
        arquivos: outside.map((entrada) => `${nomeDe(entrada)} (${rotuloTipo(entrada.kind, t)})`).join(', '),
      })
  return { ...line, detectado, estado: 'falha' }
}

export function checkSequences(papeis: string[], match: RoleMatch, t: Translate): ModelCompatibilityCheck {
  const line = {
    chave: 'sequencias',
    exigido: t('compat.exige.sequencias', { lista: listaDeSequencias(papeis, t) }),
  } as const
  const { mapping, missing, unrecognised } = match
  if (missing.length > 0) {
    const faltando = listaDeSequencias(missing, t)
    return { ...line, detectado: t('compat.detectado.sequencias_faltam', { faltando }), ...lacking(match, t) }
  }
  const lista = papeis
    .map((papel) => `${rotuloSequencia(papel, t)} = ${nomeDoArquivo(mapping[papel]!)}`)
    .join(' · ')
  const detectado = t('compat.detectado.sequencias_todas', { lista })
  // A spare volume of a known sequence does no harm, but one without a trusted label might be a
  // better match for a role, so the user is asked.
  if (unrecognised.length === 0) return { ...line, detectado, estado: 'ok' }
  const motivo = t('compat.motivo.sequencia_sobrando', { arquivos: namesOf(unrecognised) })
  return { ...line, detectado, estado: 'indeterminado', motivo }
}

/** Also answers who fills the roles of the combination that fits. */
export function checkCombinations(
  { pesoPorCombinacao }: ModelRequirements,
  combinacoes: string[][],
  entradas: ModelCompatibilityInput[],
  t: Translate,
): { check: ModelCompatibilityCheck; mapping: Record<string, string> } {
  const line = {
    chave: 'combinacoes',
    exigido: t('compat.exige.combinacoes', {
      lista: combinacoes.map((papeis) => listaDeSequencias(papeis, t)).join(' | '),
    }),
  } as const
  // Distinct sequences, not files: two T1c files count once.
  const found = [...new Set(entradas.map(sequenciaConfiavel).filter((sequence) => sequence !== null))]
  const candidates = combinacoes.map((papeis) => ({ papeis, match: casarPapeis(papeis, entradas) }))
  const filled = candidates.filter(({ match }) => match.missing.length === 0)

  // Where each combination has its own weights, no sequence may be left over. A filled combination
  // has all its roles among those found, so for distinct roles equal counts mean equal sets. T2
  // with T1c makes 2 against the 1 of `['T1c']`, which doesn't fit.
  const fitting = filled.find(({ papeis }) => pesoPorCombinacao !== true || found.length === papeis.length)
  if (fitting) {
    const detectado = t('compat.detectado.combinacao_ok', { lista: listaDeSequencias(fitting.papeis, t) })
    return { check: { ...line, detectado, estado: 'ok' }, mapping: fitting.match.mapping }
  }

  // Roles can be filled here, but each time with something to spare. The first such combination is
  // reported: T1c used, T2 left over.
  if (filled[0]) {
    const { papeis } = filled[0]
    const used = new Set(papeis.map(canonizar))
    const sobrando = listaDeSequencias(
      found.filter((sequence) => !used.has(sequence)),
      t,
    )
    const detectado = t('compat.detectado.combinacao_sobrando', {
      lista: listaDeSequencias(papeis, t),
      sobrando,
    })
    const motivo = t('compat.motivo.sem_peso_para_o_conjunto', { sobrando })
    return { check: { ...line, detectado, estado: 'falha', motivo }, mapping: {} }
  }

  // A tie keeps the earlier one. There is no starting value, so an empty list would throw;
  // `avaliar` calls this only with combinations. For one unlabelled file and combinations of 3, 2
  // and 1 roles, the last is nearest.
  const nearest = candidates.reduce((best, next) =>
    next.match.missing.length < best.match.missing.length ? next : best,
  )
  const detectado = t('compat.detectado.combinacao_perto', {
    lista: listaDeSequencias(nearest.papeis, t),
    faltando: listaDeSequencias(nearest.match.missing, t),
  })
  return { check: { ...line, detectado, ...lacking(nearest.match, t) }, mapping: {} }
}

/** Files without a label may be the missing sequences, if there are enough of them. */
function lacking(
  { missing, unrecognised }: RoleMatch,
  t: Translate,
): Pick<ModelCompatibilityCheck, 'estado' | 'motivo'> {
  const faltando = listaDeSequencias(missing, t)
  // One unlabelled file can't fill two missing roles, so that is a failure; with as many files as
  // roles it stays open.
  if (unrecognised.length < missing.length)
    return { estado: 'falha', motivo: t('compat.motivo.sequencia_falta', { faltando }) }
  const arquivos = namesOf(unrecognised)
  return {
    estado: 'indeterminado',
    motivo: t('compat.motivo.sequencia_desconhecida', { arquivos, faltando }),
  }
}
