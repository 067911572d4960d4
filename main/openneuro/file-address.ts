import { OPENNEURO_SITE } from '../../shared/constants'

const SITE_HOST = new URL(OPENNEURO_SITE).hostname
/** The repository's public bucket has the name of its site. */
const BUCKET = SITE_HOST
/** The storage service, in any of its regions. */
const STORAGE_HOST_RE = /^s3([.-][a-z0-9.-]+)?\.amazonaws\.com$/

/** The address from which a listed file is fetched: the site's own, else that of its storage, else none. */
export function pickSafeUrl(addresses: string[]): string | null {
  const secure = addresses
    .filter((address) => URL.canParse(address))
    .map((address) => new URL(address))
    .filter(({ protocol }) => protocol === 'https:')
  return (secure.find(isOpenNeuroHost) ?? secure.find(isOpenNeuroBucket))?.href ?? null
}

export function isFileAddress(address: URL): boolean {
  return isOpenNeuroHost(address) || isOpenNeuroBucket(address)
}

function isOpenNeuroHost({ hostname }: URL): boolean {
  return hostname === SITE_HOST || hostname.endsWith(`.${SITE_HOST}`)
}

function isOpenNeuroBucket({ hostname, pathname }: URL): boolean {
  if (hostname.startsWith(`${BUCKET}.`)) return STORAGE_HOST_RE.test(hostname.slice(BUCKET.length + 1))
  return STORAGE_HOST_RE.test(hostname) && pathname.startsWith(`/${BUCKET}/`)
}
