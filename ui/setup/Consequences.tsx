/*
 * Lists the set-up's steps in one of two forms, chosen from its state. When the state is ready and
 * idle, every step stands with its outcome; otherwise only what is missing is listed, with what
 * that costs. Both forms rely on missingOf, which gives at most one step for R and one for Python,
 * so a step that waits for another isn't explained as well.
 */
import type { ReactNode } from 'react'
import type { SetupState, SetupStepId } from '../../shared/runtimes'
import { useI18n } from '../shell'
import { missingOf, type Overview } from './overview'

const CONSEQUENCIA = {
  r: 'preparo.consequencia.geral',
  'pacotes-r': 'preparo.consequencia.pacotes-r',
  python: 'preparo.consequencia.python',
  'pacotes-python': 'preparo.consequencia.pacotes-python',
} as const

interface ConsequencesProps {
  estado: SetupState | null
  overview: Overview
  firstStart: boolean
}

/** What a person goes without who doesn't wait for the set-up; at its end, how each step came out. */
export function Consequences({ estado, overview, firstStart }: ConsequencesProps) {
  const { t } = useI18n()
  const { passos, concluido } = overview
  const missing = missingOf(passos)
  const titleOf = (id: SetupStepId) => t(`preparo.passo.${id}.titulo`)
  // An answer without steps leaves nothing to list. A null state goes on, since missingOf then
  // names 'r' and 'python' and both are shown.
  if (estado && passos.length === 0) return null

  // With R and its packages ok and both Python steps skipped, missing is ['python']: that row gets
  // a consequence after its state, the 'pacotes-python' row only its state, and the closing line
  // speaks of something pending.
  if (estado?.pronto && !estado.ativo)
    return (
      <section className="without">
        <h2>{t(concluido ? 'preparo.fim.titulo' : 'preparo.fim.titulo.parcial')}</h2>
        <dl className="small">
          {passos.map(({ id, state }) => (
            <Linha key={id} titulo={titleOf(id)}>
              {t(`preparo.estado.${state}`)}
              {missing.includes(id) && `. ${t(CONSEQUENCIA[id])}`}
            </Linha>
          ))}
        </dl>
        <p className="small faint">{t(missing.length ? 'preparo.fim.pendente' : 'preparo.fim.texto')}</p>
      </section>
    )

  // The note on a run under way depends on whether R itself is missing. Looking at index 0 is
  // enough, because missing keeps the order of SETUP_STEPS, where 'r' comes first.
  return (
    <section className="without">
      <h2>{t(firstStart ? 'preparo.continuar.titulo' : 'preparo.continuar.titulo_depois')}</h2>
      <dl className="small">
        <Linha titulo={t('preparo.continuar.funciona')}>{t('preparo.continuar.funciona_texto')}</Linha>
        {missing.map((id) => (
          <Linha key={id} titulo={titleOf(id)}>
            {t(CONSEQUENCIA[id])}
          </Linha>
        ))}
      </dl>
      <p className="small faint">
        {estado?.ativo &&
          t(missing[0] === 'r' ? 'preparo.continuar.andamento_r' : 'preparo.continuar.andamento')}{' '}
        {firstStart && t('preparo.continuar.voltar')}
      </p>
    </section>
  )
}

function Linha({ titulo, children }: { titulo: string; children: ReactNode }) {
  return (
    <div>
      <dt>{titulo}</dt>
      <dd>{children}</dd>
    </div>
  )
}
