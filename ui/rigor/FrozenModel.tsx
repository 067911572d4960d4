/*
 * Draws one frozen model with its files and digests, a tag for the state of its last check and, if
 * that went wrong, a warning. It keeps no state of its own: the caller runs the check, turns the
 * answer into a `CheckState` with `classificarConferencia` and passes it back in. The tag and the
 * warning both branch on `estado`, which also decides what other data is there.
 */
import type { FreezeCheckResult, FrozenWeightEntry } from '../../shared/rigor'
import {
  Alert,
  Button,
  dateTime,
  fileSize,
  relativeTime,
  Spinner,
  Tag,
  type TagVariant,
  useI18n,
} from '../shell'
import { Digest } from './Digest'

/**
 * `resultado` exists only for the two failed outcomes and `motivo` only for 'erro', so `estado`
 * has to be tested before either is read.
 */
export type CheckState =
  | { estado: 'nao_conferido' | 'conferindo' | 'conferido' }
  | { estado: 'divergente' | 'ausente'; resultado: Extract<FreezeCheckResult, { ok: false }> }
  | { estado: 'erro'; motivo: string }

/**
 * A failed check that still found a digest means that the file is there but differs
 * ('divergente'); without one, the file counts as missing ('ausente'). 'erro' never comes from
 * here: the caller sets it when there is no result to classify.
 */
export function classificarConferencia(resultado: FreezeCheckResult): CheckState {
  if (resultado.ok) return { estado: 'conferido' }
  return { estado: resultado.encontrado ? 'divergente' : 'ausente', resultado }
}

export interface FrozenModelProps {
  modelId: string
  title: string
  /**
   * File names serve as row keys, so they must be unique within a model.
   */
  entries: FrozenWeightEntry[]
  check: CheckState
  onCheck: () => void
  /**
   * Its button stays enabled during a check, unlike the one for `onCheck`.
   */
  onUnfreeze: () => void
}

/** One frozen model: what it is, its files, and what is wrong with them. */
export function FrozenModel({ modelId, title, entries, check, onCheck, onUnfreeze }: FrozenModelProps) {
  const { t } = useI18n()
  return (
    <article className="frozen-model">
      <div className="head">
        <h3 className="cut" title={title}>
          {title}
        </h3>
        <span className="mono faint">{modelId}</span>
        <CheckTag check={check} />
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t('congelados.acao.conferir_dica')}
          disabled={check.estado === 'conferindo'}
          onClick={onCheck}
        >
          {t('congelados.acao.conferir')}
        </Button>
        <Button size="sm" variant="subtle" title={t('congelados.acao.descongelar_dica')} onClick={onUnfreeze}>
          {t('congelados.acao.descongelar')}
        </Button>
      </div>
      <div className="table">
        <table>
          <thead>
            <tr>
              <th>{t('congelados.col.arquivo')}</th>
              <th>{t('congelados.col.resumo')}</th>
              <th className="number">{t('congelados.col.tamanho')}</th>
              <th>{t('congelados.col.quando')}</th>
            </tr>
          </thead>
          <tbody>
            {entries.map(({ arquivo, sha256, bytes, congeladoEm }) => (
              <tr key={arquivo}>
                <td title={arquivo}>{arquivo}</td>
                <td>
                  <Digest sha256={sha256} />
                </td>
                <td className="number">{fileSize(bytes)}</td>
                <td title={dateTime(congeladoEm)}>{relativeTime(congeladoEm)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <CheckWarning check={check} title={title} />
    </article>
  )
}

/**
 * States left out, 'nao_conferido' and 'conferindo', get a plain tag without a sign. As the record
 * is partial, the compiler doesn't ask for an entry when a state is added.
 */
const TAGS: Partial<Record<CheckState['estado'], { variant: TagVariant; sign: string }>> = {
  conferido: { variant: 'ok', sign: '✓ ' },
  divergente: { variant: 'err', sign: '✕ ' },
  ausente: { variant: 'err', sign: '✕ ' },
  erro: { variant: 'warn', sign: '' },
}

function CheckTag({ check }: { check: CheckState }) {
  const { t } = useI18n()
  // Text keys are built from the state's name, so a new or renamed state needs its own texts.
  // 'erro' has no fixed hint and shows its reason instead.
  const hint = check.estado === 'erro' ? check.motivo : t(`congelados.estado.${check.estado}_dica`)
  const { variant, sign } = TAGS[check.estado] ?? {}
  return (
    <Tag variant={variant} title={hint}>
      {check.estado === 'conferindo' && <Spinner />}
      {sign}
      {t(`congelados.estado.${check.estado}`)}
    </Tag>
  )
}

function CheckWarning({ check, title: modelo }: { check: CheckState; title: string }) {
  const { t } = useI18n()
  if (check.estado === 'erro')
    return (
      <Alert kind="warning" title={t('congelados.erro.conferencia')}>
        {check.motivo}
      </Alert>
    )
  // Leaves only the two states that carry `resultado`; the destructuring below doesn't compile
  // without this return.
  if (check.estado !== 'divergente' && check.estado !== 'ausente') return null
  const { arquivo, esperado, encontrado } = check.resultado
  // The text keys say 'divergiu' where the state says 'divergente', so the name can't be used
  // directly as it is in the tag.
  const kind = check.estado === 'ausente' ? 'ausente' : 'divergiu'
  return (
    <Alert kind="error" title={t(`congelados.${kind}.titulo`)}>
      {t(`congelados.${kind}.texto`, { arquivo, modelo })}
      <dl className="digests small">
        <dt>{t('congelados.divergiu.esperado')}</dt>
        <dd className="mono">{esperado}</dd>
        <dt>{t('congelados.divergiu.encontrado')}</dt>
        {encontrado ? (
          <dd className="mono">{encontrado}</dd>
        ) : (
          <dd>{t('congelados.divergiu.sem_arquivo')}</dd>
        )}
      </dl>
      {t('congelados.divergiu.saidas')}
    </Alert>
  )
}
