import { DOI_SITE, OPENNEURO_BUCKET, OPENNEURO_MIRROR, OPENNEURO_SITE } from '../../shared/constants'

/** The page of a version at the repository. */
export function versionPage(id: string, tag: string): string {
  return `${OPENNEURO_SITE}/datasets/${id}/versions/${encodeURIComponent(tag)}`
}

/** The page that a DOI leads to, however its authors wrote it; null when there is nothing to look up. */
export function doiToUrl(doi: string | null): string | null {
  const text = doi?.trim() ?? ''
  if (/^https?:\/\//i.test(text)) return text
  const bare = text.replace(/^doi:\s*/i, '')
  return bare ? `${DOI_SITE}/${bare}` : null
}

// Commands to be pasted into a terminal. The dataset's id has been checked by whoever found it.

export function s3Command(id: string): string {
  return `aws s3 sync --no-sign-request ${OPENNEURO_BUCKET}/${id} ${id}/`
}

export function dataladCommand(id: string): string {
  return `datalad install ${OPENNEURO_MIRROR}/${id}.git\ncd ${id} && datalad get .`
}

export function pyCommand(id: string, tag: string): string {
  // Strangers write the tags, and no way of quoting holds in every shell. Without one, the newest version comes.
  const version = /^[\w.+-]+$/.test(tag) ? ` --tag=${tag}` : ''
  return `pip install openneuro-py\nopenneuro-py download --dataset=${id}${version}`
}
