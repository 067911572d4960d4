/*
 * Starts package installations or updates as jobs, at most one for each ecosystem, and keeps what
 * a dialog needs to follow them. The chosen installer hides how R and Python differ in starting a
 * job. Closing the dialog clears the operation but not the list of started ids, so runs that go on
 * are still counted when they end.
 */
import { useState } from 'react'
import type { JobRecord } from '../../../shared/jobs'
import type { Ecosystem, PackageStatus } from '../../../shared/runtimes'
import { installPackages, updatePackages } from '../../packages'
import { isInProgress, useJobs } from '../../runs'
import { api, errorMessage, t, unwrap, useOneAtATime, useStore } from '../../shell'
import { ecosystemLabel } from './inventory'
import { endingOf, type OperationRun } from './OperationDialog'

type OperationTitle =
  `config.pacotes.op.${'instalar_ausentes' | 'instalar_selecionados' | 'atualizar_selecionados' | 'instalar_r'}`

export interface Operation {
  title: OperationTitle
  runs: OperationRun[]
}

/** Starts a run for each ecosystem and answers its id. A refusal is thrown. */
type Installer = Record<Ecosystem, (names: string[]) => Promise<string>>

export const INSTALL: Installer = {
  r: installPackages,
  // Python's call answers with a result to unwrap, which throws on a refusal as the type asks.
  python: async (names) => unwrap(await api.py.install(names)).jobId,
}
export const UPDATE: Installer = {
  r: updatePackages,
  python: async (names) => unwrap(await api.packages.update({ ecosystem: 'python', names })).jobId,
}

/** Installs packages, one run for each ecosystem, and follows them in a dialog. */
export function useOperation() {
  const [operation, setOperation] = useState<Operation | null>(null)
  const [starting, oneAtATime] = useOneAtATime()
  /** Every run that this screen has started; those whose dialog was closed go on. */
  const [started, setStarted] = useState<string[]>([])
  // Counts ended runs whatever their outcome, so the number also rises after a failure or a
  // cancellation.
  const installations = useJobs(
    ({ jobs }) => jobs.filter((job) => started.includes(job.id) && !isInProgress(job)).length,
  )

  const start = (title: OperationTitle, packages: PackageStatus[], installer: Installer) =>
    oneAtATime(async () => {
      const runs: OperationRun[] = []
      for (const ecosystem of ['r', 'python'] as const) {
        const names = packages.filter((row) => row.ecosystem === ecosystem).map((row) => row.name)
        if (names.length === 0) continue
        const name = ecosystemLabel(ecosystem)
        try {
          runs.push({ id: await installer[ecosystem](names), name })
        } catch (error) {
          const told = t('config.pacotes.op.nao_iniciou', { linguagem: name })
          useStore.getState().toast({ kind: 'error', title: told, message: errorMessage(error) })
          // If R is refused, Python isn't tried; if Python is refused, the R run already started
          // is still followed below.
          break
        }
      }
      // With nothing started, no dialog opens.
      if (runs.length === 0) return
      setStarted((before) => [...before, ...runs.map(({ id }) => id)])
      setOperation({ title, runs })
    })

  return { operation, starting, installations, start, close: () => setOperation(null) }
}

/**
 * Pairs the toast's kind with a key prefix, completed by _titulo or _msg: a failed run uses
 * config.pacotes.op.falhou_titulo.
 */
const ENDINGS = {
  succeeded: ['success', 'config.pacotes.op.concluida'],
  failed: ['error', 'config.pacotes.op.falhou'],
  canceled: ['warning', 'config.pacotes.op.interrompida'],
} as const

export function tellEnd({ title }: Operation, jobs: JobRecord[]) {
  const [kind, ending] = ENDINGS[endingOf(jobs)]
  useStore.getState().toast({
    kind,
    title: t(`${ending}_titulo`, { operacao: t(title) }),
    message: t(`${ending}_msg`),
  })
}
