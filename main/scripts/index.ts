import type { IpcResult } from '../../shared/result'
import type { RScriptMeta, ScriptCode } from '../../shared/scripts'
import { indisponivel } from '../app'

export function listScripts(): RScriptMeta[] {
  return []
}

export async function readScript(_id: string): Promise<IpcResult<ScriptCode>> {
  return indisponivel()
}

export async function saveUserCopy(_request: { id: string; code: string }): Promise<IpcResult<RScriptMeta>> {
  return indisponivel()
}

export async function duplicateScript(_request: {
  id: string
  title: string
}): Promise<IpcResult<RScriptMeta>> {
  return indisponivel()
}

export async function removeScript(_id: string): Promise<IpcResult> {
  return indisponivel()
}

export async function createScript(_request: { code: string }): Promise<IpcResult<RScriptMeta>> {
  return indisponivel()
}
