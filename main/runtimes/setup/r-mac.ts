import { CRAN_SITE } from '../../../shared/constants'
import { captureChild, log, Refusal, t } from '../../app'
import { baixarInstalador, type InstallerSource, lerTexto } from './download'
import { rodarComando, type SetupCommand } from './installer'
import { failureOf } from './outcome'
import { newest } from './r-windows'
import { definir, type StepNews } from './state'

const INDEX = `${CRAN_SITE}/bin/macosx/`
const SIGNATURE_TIMEOUT_MS = 60_000

export async function instalarRNoMac(signal: AbortSignal): Promise<StepNews | null> {
  definir('r', { state: 'instalando', progresso: 14, detalhe: t('preparo.r_descobrindo_versao') })
  const source = pacoteMacDoIndice(await lerTexto(INDEX, signal), process.arch)
  if (!source) {
    const values = { url: INDEX, arquitetura: process.arch }
    throw new Refusal('cran-formato', t('preparo.cran_sem_pacote_mac', values))
  }
  const path = await baixarInstalador(source, [16, 70], signal)
  await requireSignature(path)
  signal.throwIfAborted()
  const tell = (detalhe: string) => definir('r', { state: 'instalando', progresso: 72, detalhe })
  tell(t('preparo.r_pedindo_senha_mac', { versao: source.versao }))
  const result = await rodarComando(comandoInstaladorMac(path), signal, () =>
    tell(t('preparo.r_sistema_termina')),
  )
  if (result.code === 0) return null
  signal.throwIfAborted()
  return failureOf(result, path)
}

/** CRAN tells no digest of these packages, and what they hold runs with all rights. */
async function requireSignature(path: string): Promise<void> {
  const { code, stdout, stderr } = await captureChild('/usr/sbin/pkgutil', ['--check-signature', path], {
    timeoutMs: SIGNATURE_TIMEOUT_MS,
  })
  if (code === 0 && isSigned(stdout)) return
  log.error('[preparo] O pacote do R não tem uma assinatura aceita:', stdout, stderr)
  throw new Refusal('assinatura', t('preparo.r_mac_sem_assinatura'))
}

/** An unknown signer is told as "signed by untrusted certificate". */
export function isSigned(said: string): boolean {
  return /^\s*Status: signed by a /m.test(said)
}

/** The newest package for the machine among the links of CRAN's own page. */
export function pacoteMacDoIndice(page: string, architecture: string): InstallerSource | null {
  const wanted = architecture === 'arm64' ? 'arm64' : 'x86_64'
  const offers = [...page.matchAll(/href="([^"]*R-(\d+\.\d+(?:\.\d+)?)-(arm64|x86_64)\.pkg)"/gi)].flatMap(
    ([, link, versao, runsOn]): InstallerSource[] => {
      if (runsOn !== wanted || !URL.canParse(link!, INDEX)) return []
      const { href, origin } = new URL(link!, INDEX)
      return origin === CRAN_SITE
        ? [{ url: href, arquivo: `R-${versao}-${wanted}.pkg`, versao: versao! }]
        : []
    },
  )
  return newest(offers, ({ versao }) => versao)
}

/** The path reaches the installer as an argument, and is never part of the script's text. */
export function comandoInstaladorMac(path: string): SetupCommand {
  const script =
    'do shell script "/usr/sbin/installer -pkg " & quoted form of (item 1 of argv) & " -target /" ' +
    `with prompt "${t('preparo.r_mac_pergunta')}" with administrator privileges`
  return {
    exe: '/usr/bin/osascript',
    args: ['-e', 'on run argv', '-e', script, '-e', 'end run', path],
  }
}
