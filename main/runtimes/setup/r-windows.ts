/*
 * Installs R on Windows with the newest installer that the CRAN page names. The version found
 * there yields both the file name and the address of the MD5 text, and the downloaded file is then
 * run without dialogs. Null stands for exit code 0 alone; whether R is really there is for the
 * caller to find out.
 */
import { CRAN_SITE } from '../../../shared/constants'
import { log, Refusal, t } from '../../app'
import { compareVersions } from '../packages'
import { baixarInstalador, type InstallerSource, lerTexto } from './download'
import { rodarComando } from './installer'
import { failureOf } from './outcome'
import { definir, type StepNews } from './state'

const INDEX = `${CRAN_SITE}/bin/windows/base/`

export async function instalarRNoWindows(signal: AbortSignal): Promise<StepNews | null> {
  definir('r', { state: 'instalando', progresso: 5, detalhe: t('preparo.r_descobrindo_versao') })
  const source = await resolverInstaladorWindows(signal)
  const exe = await baixarInstalador(source, [8, 70], signal)
  const tell = (detalhe: string) => definir('r', { state: 'instalando', progresso: 72, detalhe })
  tell(t('preparo.r_rodando_instalador_windows', { versao: source.versao }))
  const args = ['/VERYSILENT', '/SUPPRESSMSGBOXES', '/NORESTART']
  const result = await rodarComando({ exe, args }, signal, () => tell(t('preparo.r_sistema_termina')))
  if (result.code === 0) return null
  // Asked only after a failure: a cancelled run counts as cancelled and not as a broken installer,
  // while a success that beat the cancellation still counts.
  signal.throwIfAborted()
  return failureOf(result, exe)
}

export async function resolverInstaladorWindows(signal: AbortSignal): Promise<InstallerSource> {
  const versao = versaoRDoIndiceWindows(await lerTexto(INDEX, signal))
  if (!versao) throw new Refusal('cran-formato', t('preparo.cran_sem_versao', { url: INDEX }))
  const arquivo = `R-${versao}-win.exe`
  // A checksum that can't be fetched doesn't stop the installation. The error's message takes the
  // place of the text, yields no MD5 and ends up in the warning below. Only a cancellation gets
  // through.
  const sums = await lerTexto(`${INDEX}md5sum.R-${versao}.txt`, signal).catch((error: Error) => {
    signal.throwIfAborted()
    return error.message
  })
  const [md5] = /^[0-9a-f]{32}\b/i.exec(sums.trim()) ?? []
  if (!md5) log.warn(`[preparo] ${arquivo} será instalado sem conferência: o CRAN não disse o MD5.`, sums)
  return { url: INDEX + arquivo, arquivo, versao, ...(md5 && { md5 }) }
}

/**
 * Null when the page names no installer, which the caller turns into a refusal.
 */
export function versaoRDoIndiceWindows(page: string): string | null {
  const versions = Array.from(page.matchAll(/R-(\d+\.\d+(?:\.\d+)?)-win\.exe/gi), ([, version]) => version!)
  return newest(versions, (version) => version)
}

/** The first one in the page among equal versions. */
export function newest<T>(offers: T[], versionOf: (offer: T) => string): T | null {
  return offers.reduce<T | null>(
    (best, next) => (best && compareVersions(versionOf(best), versionOf(next)) >= 0 ? best : next),
    null,
  )
}
