import { useCallback, useEffect, useState } from 'react'
import type { FrozenWeightEntry } from '../../shared/rigor'
import { useModelos } from '../models'
import {
  Alert,
  api,
  Button,
  ConfirmDialog,
  Empty,
  errorMessage,
  Loading,
  Section,
  tellFailure,
  unwrap,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { ChooseModel } from './ChooseModel'
import { type CheckState, classificarConferencia, FrozenModel } from './FrozenModel'
import { LocalLog } from './LocalLog'
import { type FreezeLogEvent, gravarRegistro, lerRegistro } from './log'
import './rigor.css'

export interface PesosCongeladosProps {
  /** Empty when no project is chosen. */
  projectId: string
  projectName?: string
}

/** The model weights that a project has frozen. */
export function PesosCongelados({ projectId, projectName }: PesosCongeladosProps) {
  const { t } = useI18n()
  if (!projectId)
    return (
      <Section icon="🧊" title={t('congelados.titulo')}>
        <Empty icon="🧊" title={t('congelados.sem_projeto.titulo')}>
          {t('congelados.sem_projeto.texto')}
        </Empty>
      </Section>
    )
  // What is known of one project says nothing of another.
  return <OfProject key={projectId} projectId={projectId} projeto={projectName?.trim() || projectId} />
}

interface ListState {
  entries: FrozenWeightEntry[]
  loading: boolean
  error: string | null
}

function OfProject({ projectId, projeto }: { projectId: string; projeto: string }) {
  const { t } = useI18n()
  const { porId } = useModelos()
  const [{ entries, loading, error }, setList] = useState<ListState>({
    entries: [],
    loading: true,
    error: null,
  })
  const [log, setLog] = useState(lerRegistro)
  const [choosing, setChoosing] = useState(false)
  const [unfreezing, setUnfreezing] = useState<string | null>(null)
  const [, runOnce] = useOneAtATime()
  const { checks, check, forget } = useChecks(projectId, entries)
  const titleOf = (modelId: string) => porId.get(modelId)?.titulo ?? modelId

  const load = useCallback(async () => {
    setList((before) => ({ ...before, loading: true }))
    try {
      setList({ entries: unwrap(await api.freeze.list(projectId)), loading: false, error: null })
    } catch (reason) {
      setList({ entries: [], loading: false, error: errorMessage(reason) })
    }
  }, [projectId])
  useEffect(() => {
    load()
  }, [load])

  /** @param of Whose entries tell what was frozen or unfrozen. */
  function take(
    now: FrozenWeightEntry[],
    modelId: string,
    acao: FreezeLogEvent['acao'],
    of: FrozenWeightEntry[],
  ) {
    const arquivos = of
      .filter((entry) => entry.modelId === modelId)
      .map(({ arquivo, sha256 }) => ({ arquivo, sha256 }))
    setList({ entries: now, loading: false, error: null })
    setLog(gravarRegistro({ quando: new Date().toISOString(), projectId, modelId, acao, arquivos }))
    forget(modelId)
  }

  async function freeze(modelId: string) {
    try {
      const now = unwrap(await api.freeze.set(projectId, modelId))
      take(now, modelId, 'congelou', now)
      setChoosing(false)
      useStore.getState().toast({
        kind: 'success',
        title: t('congelados.toast.congelado.titulo'),
        message: t('congelados.toast.congelado.mensagem', { modelo: titleOf(modelId), projeto }),
      })
    } catch (reason) {
      tellFailure('congelados.toast.erro', reason)
    }
  }

  async function unfreeze(modelId: string) {
    try {
      take(unwrap(await api.freeze.clear(projectId, modelId)), modelId, 'descongelou', entries)
      useStore.getState().toast({
        kind: 'info',
        title: t('congelados.toast.descongelado.titulo'),
        message: t('congelados.toast.descongelado.mensagem', { modelo: titleOf(modelId), projeto }),
      })
    } catch (reason) {
      tellFailure('congelados.toast.erro', reason)
    }
    setUnfreezing(null)
  }

  return (
    <Section
      icon="🧊"
      title={t('congelados.titulo')}
      aside={
        <>
          <span className="spacer" />
          <Button size="sm" variant="subtle" title={t('congelados.acao.atualizar_dica')} onClick={load}>
            {t('acao.atualizar')}
          </Button>
          <Button size="sm" title={t('congelados.acao.congelar_dica')} onClick={() => setChoosing(true)}>
            {t('congelados.acao.congelar')}
          </Button>
        </>
      }
    >
      <p className="dim">{t('congelados.texto', { projeto })}</p>
      {error && (
        <Alert kind="error" title={t('congelados.erro.titulo')}>
          {error}
        </Alert>
      )}
      {loading && entries.length === 0 && <Loading text={t('congelados.carregando')} />}
      {!loading && !error && entries.length === 0 && (
        <Empty icon="🧊" title={t('congelados.vazio.titulo')}>
          {t('congelados.vazio.texto')}
        </Empty>
      )}
      {modelsOf(entries).map((modelId) => (
        <FrozenModel
          key={modelId}
          modelId={modelId}
          title={titleOf(modelId)}
          entries={entries.filter((entry) => entry.modelId === modelId)}
          check={checks.get(modelId) ?? { estado: 'nao_conferido' }}
          onCheck={() => check(modelId)}
          onUnfreeze={() => setUnfreezing(modelId)}
        />
      ))}
      <LocalLog events={log.filter((event) => event.projectId === projectId)} titleOf={titleOf} />
      {choosing && (
        <ChooseModel
          projeto={projeto}
          frozen={modelsOf(entries)}
          onFreeze={freeze}
          onClose={() => setChoosing(false)}
        />
      )}
      <ConfirmDialog
        open={unfreezing !== null}
        danger
        title={t('congelados.confirmar.titulo', { modelo: titleOf(unfreezing ?? '') })}
        message={
          <>
            <p>{t('congelados.confirmar.texto', { modelo: titleOf(unfreezing ?? ''), projeto })}</p>
            <p>{t('congelados.confirmar.registro')}</p>
          </>
        }
        confirmLabel={t('congelados.confirmar.acao')}
        onConfirm={() => unfreezing && runOnce(() => unfreeze(unfreezing))}
        onCancel={() => setUnfreezing(null)}
      />
    </Section>
  )
}

function modelsOf(entries: FrozenWeightEntry[]): string[] {
  return [...new Set(entries.map(({ modelId }) => modelId))]
}

/** Checks every frozen model once, and again whenever what was found is forgotten. */
function useChecks(projectId: string, entries: FrozenWeightEntry[]) {
  const [checks, setChecks] = useState<ReadonlyMap<string, CheckState>>(new Map())
  const put = useCallback(
    (modelId: string, state: CheckState) => setChecks((before) => new Map(before).set(modelId, state)),
    [],
  )
  const check = useCallback(
    async (modelId: string) => {
      put(modelId, { estado: 'conferindo' })
      try {
        put(modelId, classificarConferencia(unwrap(await api.freeze.check(projectId, modelId))))
      } catch (reason) {
        put(modelId, { estado: 'erro', motivo: errorMessage(reason) })
      }
    },
    [projectId, put],
  )
  const forget = useCallback(
    (modelId: string) => setChecks((before) => new Map([...before].filter(([id]) => id !== modelId))),
    [],
  )
  useEffect(() => {
    for (const modelId of modelsOf(entries)) if (!checks.has(modelId)) check(modelId)
  }, [entries, checks, check])
  return { checks, check, forget }
}
