import type { AuthStatus, PortalCheck } from '../../shared/account'
import type { IpcResult } from '../../shared/result'
import { indisponivel } from '../app'

export function getStatus(): AuthStatus {
  return { state: 'signed-out' }
}

export function getToken(): string | null {
  return null
}

export async function login(
  _email: string,
  _password: string,
  _remember: boolean,
): Promise<IpcResult<AuthStatus>> {
  return indisponivel()
}

export async function logout(): Promise<void> {}

export async function refresh(): Promise<AuthStatus> {
  return getStatus()
}

export function startPeriodicRevalidation(_periodMs?: number): void {}

export async function checkPortal(_address: string): Promise<IpcResult<PortalCheck>> {
  return indisponivel()
}

/** Hands a search to the account's history; never fails or delays its caller. */
export function logSearch(_parameters: { q?: string; modality?: string }, _resultCount: number): void {}

/** Hands a finished download to the account's history. */
export function logDownload(_download: {
  datasetId: string
  datasetName?: string
  filename: string
  kind?: string
}): void {}
