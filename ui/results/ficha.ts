import { useEffect, useState } from 'react'
import type { JobRecord } from '../../shared/jobs'
import { MODEL_CARD_FILE } from '../../shared/rigor'
import { lista, numeroOuNulo, trimmed } from '../../shared/values'
import { caminhoNaPasta } from '../runs'
import { api } from '../shell'

const MAX_BYTES_FICHA = 512 * 1024

/** What a run's AI model was when it ran. Texts that the file lacks are empty. */
export interface ModelCardSummary {
  modelId: string
  registradoEm: string
  appVersao: string
  titulo: string
  proposito: string
  licenca: string
  licencaUrl: string
  pesos: { arquivo: string; bytes: number; sha256Local: string; presente: boolean }[]
}

/** The card in a run's folder, read again when the run's state changes: it is written while the run starts. */
export function useModelCard({ jobDir, state }: JobRecord): ModelCardSummary | null {
  const moment = `${state} ${jobDir}`
  const [read, setRead] = useState<{ moment: string; card: ModelCardSummary | null } | null>(null)
  useEffect(() => {
    let current = true
    api.fs.readText(caminhoNaPasta(jobDir, MODEL_CARD_FILE), MAX_BYTES_FICHA).then((answer) => {
      if (current && answer.ok) setRead({ moment, card: lerFicha(answer.data) })
    })
    return () => {
      current = false
    }
  }, [jobDir, moment])
  return read?.moment === moment ? read.card : null
}

export function lerFicha(text: string): ModelCardSummary | null {
  const file = objectOf(parseJson(text))
  const modelId = trimmed(file.modelId)
  if (!modelId) return null
  const catalogo = objectOf(file.catalogo)
  const licenca = objectOf(file.licenca)
  const pesos = lista(file.pesos).map(objectOf)
  return {
    modelId,
    registradoEm: trimmed(file.registradoEm),
    appVersao: trimmed(file.appVersao),
    titulo: trimmed(catalogo.titulo) || modelId,
    proposito: trimmed(catalogo.proposito),
    licenca: trimmed(licenca.nome) || trimmed(catalogo.licenca),
    licencaUrl: trimmed(licenca.url) || trimmed(catalogo.licencaUrl),
    pesos: pesos
      .filter(({ arquivo }) => trimmed(arquivo))
      .map(({ arquivo, bytes, sha256Local, presente }) => ({
        arquivo: trimmed(arquivo),
        bytes: numeroOuNulo(bytes) ?? 0,
        sha256Local: trimmed(sha256Local),
        presente: presente === true,
      })),
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function objectOf(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}
