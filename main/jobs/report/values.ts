import type { JobState } from '../../../shared/jobs'

/*
 * The report is always Portuguese, whatever the interface speaks: it may be read years later by others.
 */

const NUMBERS = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 6 })
const DATES = new Intl.DateTimeFormat('pt-BR', { dateStyle: 'short', timeStyle: 'medium' })

const STATES: Record<JobState, { label: string; badge: string }> = {
  pending: { label: 'Na fila', badge: 'selo-ativo' },
  running: { label: 'Em execução', badge: 'selo-ativo' },
  succeeded: { label: 'Concluída', badge: 'selo-ok' },
  failed: { label: 'Falhou', badge: 'selo-erro' },
  canceled: { label: 'Cancelada', badge: 'selo-neutro' },
}

export function reportState(state: JobState): { label: string; badge: string } {
  return STATES[state]
}

export function descreverValor(value: unknown): string {
  if (value === undefined || value === null) return '—'
  if (typeof value === 'string') return value
  if (typeof value === 'number') return formatarNumero(value)
  if (typeof value === 'boolean') return value ? 'sim' : 'não'
  if (Array.isArray(value)) return value.map(descreverValor).join(', ')
  return JSON.stringify(value) ?? '—'
}

function formatarNumero(value: number): string {
  if (!Number.isFinite(value)) return String(value)
  // A p value of 7e-21 is not 0.
  if (value !== 0 && Math.abs(value) < 1e-6) return value.toPrecision(3).replace('.', ',')
  return NUMBERS.format(value)
}

export function formatarDataHora(iso: string | undefined): string {
  if (!iso) return '—'
  const date = new Date(iso)
  return Number.isNaN(date.getTime()) ? iso : DATES.format(date)
}

export function formatarDuracao(ms: number | undefined): string {
  if (ms === undefined || !Number.isFinite(ms) || ms < 0) return '—'
  if (ms < 1000) return `${Math.round(ms)} ms`
  const total = Math.round(ms / 1000)
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor(total / 60) % 60
  const seconds = `${total % 60} s`
  if (hours) return `${hours} h ${minutes} min ${seconds}`
  return minutes ? `${minutes} min ${seconds}` : seconds
}

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

export function esc(text: unknown): string {
  return String(text).replace(/[&<>"']/g, (character) => ESCAPES[character]!)
}
