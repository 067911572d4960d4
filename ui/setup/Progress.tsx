import { type MouseEvent, useEffect, useRef } from 'react'
import type { SetupState } from '../../shared/runtimes'
import { Alert, Button, ProgressBar, Spinner, useI18n } from '../shell'
import { missingOf, type Overview } from './overview'
import type { useSetup } from './useSetup'

interface ProgressProps {
  setup: ReturnType<typeof useSetup>
  overview: Overview
  firstStart: boolean
}

/** How far the set-up is, and what can be done now. */
export function Progress({ setup, overview, firstStart }: ProgressProps) {
  const { t } = useI18n()
  const { estado, ocupada, falha, executar, cancelar, concluir } = setup
  const { passos, prontas, corrente, pendentes, aFazer } = overview
  const { ativo = false, pronto = false, progresso = 0 } = estado ?? {}
  const isWorking = ativo || corrente !== undefined
  const place = useRef<HTMLElement>(null)

  // The button that began or stopped the run is gone; without this the keys would start again from the top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a run that begins or ends replaces buttons
  useEffect(() => {
    if (document.activeElement === document.body) place.current?.focus({ preventScroll: true })
  }, [ativo])

  return (
    <section className="now" ref={place} tabIndex={-1}>
      <div className="far">
        <div>
          <h2>{t('preparo.progresso.titulo')}</h2>
          <span className="small dim">
            {t('preparo.progresso.contagem', { feitas: prontas, total: passos.length })}
          </span>
        </div>
        <b>{progresso}%</b>
      </div>
      <ProgressBar value={progresso} label={t('preparo.progresso.titulo')} />
      <div className="status" role="status">
        {(isWorking || !estado) && <Spinner />}
        <Sentence estado={estado} overview={overview} />
      </div>
      {/* The way out always stands first: what comes and goes beside it never moves it under the pointer. */}
      <div className="actions">
        {pronto ? (
          <Button variant="primary" loading={ocupada === 'concluir'} onClick={concluir}>
            {t('preparo.acao.comecar')}
          </Button>
        ) : (
          firstStart && (
            <Button loading={ocupada === 'concluir'} onClick={concluir}>
              {t('preparo.acao.continuar')}
            </Button>
          )
        )}
        {ativo ? (
          <Button key="cancelar" variant="ghost" onClick={unlessDoubled(cancelar)}>
            {t('acao.cancelar')}
          </Button>
        ) : (
          pendentes &&
          !corrente && (
            <Button
              key="instalar"
              variant={pronto ? 'default' : 'primary'}
              loading={ocupada === 'todas'}
              disabled={ocupada !== null}
              onClick={unlessDoubled(() => executar(aFazer))}
            >
              {t('preparo.acao.instalar')}
            </Button>
          )
        )}
      </div>
      {falha && (
        <Alert kind="error" title={t('preparo.erro.acao')}>
          {falha}
        </Alert>
      )}
    </section>
  )
}

/** Install and cancel take each other's place: the second click of a double click was meant for the first. */
function unlessDoubled(action: () => void) {
  return ({ detail }: MouseEvent) => {
    if (detail < 2) action()
  }
}

function Sentence({ estado, overview }: { estado: SetupState | null; overview: Overview }) {
  const { t } = useI18n()
  const { passos, corrente, concluido } = overview
  if (!estado) return t('estado.carregando')
  if (corrente) {
    const etapa = t(`preparo.passo.${corrente.id}.titulo`)
    return t(corrente.state === 'conferindo' ? 'preparo.progresso.conferindo' : 'preparo.progresso.etapa', {
      etapa,
    })
  }
  if (estado.ativo) return t('preparo.progresso.preparando')
  if (passos.length === 0) return null
  if (concluido) return t('preparo.progresso.pronto')
  if (estado.pronto) return t('preparo.progresso.obrigatorio')
  return t('preparo.progresso.parado', { etapa: t(`preparo.passo.${missingOf(passos)[0]!}.titulo`) })
}
