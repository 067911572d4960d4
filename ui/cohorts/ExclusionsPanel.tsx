/*
 * Shows the exclusions of a cohort beside a form that adds one. Both sides write through the same
 * `onGravar`, handing over just the one entry that is new or changed, and neither touches the
 * cohort it was given: the list follows the `coorte` prop. An exclusion is revoked by turning
 * `ativa` off, which keeps its row and lets it be restored. The form holds its fields in one
 * object and empties it once a save has succeeded.
 */
import { memo, useState } from 'react'
import { CATEGORIAS, type Cohort, type ExclusionCategory, MAX_EXCLUSION_REASON } from '../../shared/cohorts'
import { Alert, Button, Field, Scroll, Select, useI18n, useOneAtATime } from '../shell'
import type { Save } from './cohorts'
import { RevocableCells } from './Revocable'

interface ExclusionsPanelProps {
  coorte: Cohort
  onGravar: Save
}

/** Who is left out of the analysis, and why. */
export function ExclusionsPanel({ coorte, onGravar }: ExclusionsPanelProps) {
  return (
    <div className="work form-first">
      <div>
        <ExclusionList exclusoes={coorte.exclusoes} onGravar={onGravar} />
      </div>
      <aside>
        <NewExclusion participantes={coorte.participantes} onGravar={onGravar} />
      </aside>
    </div>
  )
}

function ExclusionList({ exclusoes, onGravar }: Pick<Cohort, 'exclusoes'> & { onGravar: Save }) {
  const { t } = useI18n()
  // One `run` serves all rows. Its busy flag is dropped, so no row shows that a save is under way.
  const [, run] = useOneAtATime()
  if (exclusoes.length === 0) return <p className="nothing dim">{t('coorte.exclusao.vazio')}</p>
  return (
    <Scroll className="table flush revocable">
      <table>
        <thead>
          <tr>
            <th>{t('coorte.col.participante')}</th>
            <th>{t('coorte.col.sessao')}</th>
            <th>{t('coorte.col.categoria')}</th>
            <th>{t('coorte.col.motivo')}</th>
            <th>{t('coorte.col.estado')}</th>
            <th />
          </tr>
        </thead>
        <tbody>
          {exclusoes.map((exclusao) => {
            // The entry is also kept whole, as the toggle below sends all of it back and not just
            // its id.
            const { id, participanteId, sessaoId, categoria, motivo, ativa } = exclusao
            return (
              <tr key={id} className={ativa ? undefined : 'out'}>
                <td title={participanteId}>{participanteId}</td>
                <td>{sessaoId ?? t('coorte.exclusao.sessao_todas')}</td>
                <td>{t(`coorte.categoria.${categoria}`)}</td>
                <td className="rest whole" title={motivo}>
                  {motivo}
                </td>
                <RevocableCells
                  ativa={ativa}
                  onToggle={() =>
                    run(async () => {
                      // The spread comes first so that the flipped `ativa` wins over the old one;
                      // `id`, reason and the rest go along unchanged.
                      await onGravar({ exclusoes: [{ ...exclusao, ativa: !ativa }] })
                    })
                  }
                />
              </tr>
            )
          })}
        </tbody>
      </table>
    </Scroll>
  )
}

/**
 * The empty form, which also gives the form its type; without the cast `categoria` would widen to
 * any string. An empty `participanteId` means that nobody is chosen yet, an empty `sessaoId` that
 * all sessions are meant.
 */
const BLANK = {
  participanteId: '',
  sessaoId: '',
  categoria: 'tecnica' as ExclusionCategory,
  motivo: '',
}

function NewExclusion({ participantes, onGravar }: Pick<Cohort, 'participantes'> & { onGravar: Save }) {
  const { t } = useI18n()
  const [form, setForm] = useState(BLANK)
  const [aviso, setAviso] = useState<'sem_participante' | 'sem_motivo' | null>(null)
  const [ocupado, run] = useOneAtATime()
  const { participanteId, sessaoId, categoria, motivo } = form
  // Merges into the latest state and not into the `form` of this render, so two changes before the
  // next render don't undo each other.
  const change = (part: Partial<typeof form>) => setForm((before) => ({ ...before, ...part }))
  // Empty as long as no listed participant is chosen. Sessions without an id are dropped from the
  // options further down, so somebody who has no other kind can be excluded only as a whole.
  const sessions = participantes.find(({ id }) => id === participanteId)?.sessoes ?? []

  const registrar = () =>
    run(async () => {
      const reason = motivo.trim()
      // One warning at a time, the participant before the reason. A reason of nothing but spaces
      // trims to '' and counts as missing.
      const missing = !participanteId ? 'sem_participante' : !reason ? 'sem_motivo' : null
      // Set even when nothing is missing, since null takes away the warning of the attempt before.
      setAviso(missing)
      if (missing) return
      // The select can't hold null, so its '' becomes null here, which the list shows as all
      // sessions. A new entry has neither `id` nor `ativa`, unlike one that is toggled.
      const exclusao = { participanteId, sessaoId: sessaoId || null, categoria, motivo: reason }
      // A falsy result leaves the form as it is, so that a long reason needn't be typed twice.
      if (await onGravar({ exclusoes: [exclusao] })) setForm(BLANK)
    })

  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        registrar()
      }}
    >
      <h3>{t('coorte.exclusao.titulo')}</h3>
      <p className="small dim">{t('coorte.exclusao.explicacao')}</p>
      <Field label={t('coorte.exclusao.participante')}>
        <ParticipantChoice participantes={participantes} value={participanteId} onChange={setForm} />
      </Field>
      <Field label={t('coorte.exclusao.sessao')}>
        <Select
          disabled={!participanteId}
          value={sessaoId}
          options={[
            ['', t('coorte.exclusao.sessao_todas')] as const,
            ...sessions.flatMap(({ id }) => (id ? [[id, id] as const] : [])),
          ]}
          onChange={(sessaoId) => change({ sessaoId })}
        />
      </Field>
      <Field label={t('coorte.exclusao.categoria')}>
        <Select
          value={categoria}
          options={CATEGORIAS.map((name) => [name, t(`coorte.categoria.${name}`)] as const)}
          onChange={(categoria) => change({ categoria })}
        />
      </Field>
      <Field className="reason" label={t('coorte.exclusao.motivo')} hint={t('coorte.exclusao.motivo_dica')}>
        <input
          className="input"
          maxLength={MAX_EXCLUSION_REASON}
          value={motivo}
          onChange={({ target }) => change({ motivo: target.value })}
        />
      </Field>
      {aviso && <Alert kind="warning">{t(`coorte.exclusao.${aviso}`)}</Alert>}
      <Button type="submit" variant="primary" loading={ocupado}>
        {t('coorte.acao.excluir')}
      </Button>
    </form>
  )
}

/**
 * `onChange` takes an updater so that `setForm` can be passed as it is. React keeps that function
 * the same between renders, which lets `memo` skip this select; an arrow function made by the
 * parent would be new each time and defeat it.
 */
interface ParticipantChoiceProps extends Pick<Cohort, 'participantes'> {
  value: string
  onChange: (change: (form: typeof BLANK) => typeof BLANK) => void
}

/** Thousands of options, which nobody wants drawn again at each letter of the reason. */
const ParticipantChoice = memo(function ParticipantChoice({
  participantes,
  value,
  onChange,
}: ParticipantChoiceProps) {
  return (
    <Select
      value={value}
      options={[['', '—'] as const, ...participantes.map(({ id }) => [id, id] as const)]}
      // Another person has other sessions.
      onChange={(participanteId) => onChange((form) => ({ ...form, participanteId, sessaoId: '' }))}
    />
  )
})
