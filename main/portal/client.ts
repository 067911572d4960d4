import type { PortalCheck } from '../../shared/account'
import { DEFAULT_PORTAL_URL } from '../../shared/constants'
import { hasScheme, normalizePortalUrl } from '../../shared/portal-address'
import type { IpcResult } from '../../shared/result'
import { envelope, getSettings, log, Refusal, t } from '../app'
import { asRecord } from './answers'
import { sanitize } from './failures'
import { type Call, requestJson } from './http'

const API_PREFIX = '/api/v1'
const HEALTH_TIMEOUT_MS = 10_000

/** The address that the settings name now, so that a change applies from the next call on. */
export function portalBaseUrl(): string {
  return normalizePortalUrl(configuredUrl()) || normalizePortalUrl(DEFAULT_PORTAL_URL)
}

function configuredUrl(): string {
  try {
    return getSettings().portalUrl
  } catch (error) {
    log.warn('[portal] não foi possível ler as configurações:', error)
    return ''
  }
}

/** One call of the portal's API. A call that needs the account's token goes through `accountRequest`. */
export async function portalRequest(path: string, call?: Call): Promise<unknown> {
  const base = portalBaseUrl()
  if (!base) throw new Refusal('invalid-url', t('erro.portal.nao_configurado'))
  const url = buildApiUrl(base, path)
  if (!url) {
    log.warn('[portal] caminho de API inválido:', path)
    throw new Refusal('invalid-url', t('erro.portal.endereco_interno_invalido'))
  }
  return requestJson(url, call)
}

export function buildApiUrl(base: string, path: string): string {
  if (!base || !path || hasScheme(path) || path.includes('..')) return ''
  const absolute = path.startsWith('/') ? path : `/${path}`
  return `${base}${/^\/api\//i.test(absolute) ? '' : API_PREFIX}${absolute}`
}

/** Whether a portal of ours answers at an address, the configured one or any other. */
export function checkPortal(address: string): Promise<IpcResult<PortalCheck>> {
  return envelope(() => check(address))
}

async function check(address: string): Promise<PortalCheck> {
  const base = normalizePortalUrl(address)
  if (!base) throw new Refusal('invalid-url', t('erro.portal.endereco_invalido'))
  const answer = await requestJson(buildApiUrl(base, '/health'), { timeoutMs: HEALTH_TIMEOUT_MS })
  const { ok, service, api_version, apiVersion } = asRecord(answer)
  if (ok !== true) throw new Refusal('not-trevalion', t('erro.portal.nao_e_trevalion'))
  if (typeof service === 'string' && service.trim() && !/trevalion/i.test(service)) {
    throw new Refusal('not-trevalion', t('erro.portal.outro_servico', { servico: sanitize(service) }))
  }
  const version = api_version ?? apiVersion
  return {
    reachable: true,
    ...((typeof version === 'string' || typeof version === 'number') && { version: String(version) }),
  }
}
