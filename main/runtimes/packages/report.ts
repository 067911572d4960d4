/*
 * Builds the report of a compatibility run from the harness's output and writes it as a JSON file.
 * Each card's marker sorts it into passed, failed or skipped; titles and installed versions are
 * then added from elsewhere. Those two are extras: when they can't be read, the report is made
 * without them.
 */
import { join } from 'node:path'
import { messageOf } from '../../../shared/result'
import type { CompatibilityReport } from '../../../shared/runtimes'
import { log, paths, t, writeFileAtomic } from '../../app'
import { listScripts } from '../../scripts'
import type { CardResult, HarnessOutput } from './harness-output'
import { listPackages } from './inventory'

const COMPAT_PREFIXO = 'compatibilidade-'

export async function compatibilityReport(
  output: HarnessOutput,
  startedAt: string,
): Promise<CompatibilityReport> {
  // Taken before titles and versions are read, so that their time doesn't count in the duration.
  const finished = new Date()
  const titles = await titulosDosScripts()
  const results = [...output.results.values()]
  // The duration is held at zero in case the clock was set back. A failure's error falls through
  // empty texts too: the collected error, then the detail, then a general sentence.
  return {
    startedAt,
    finishedAt: finished.toISOString(),
    durationMs: Math.max(0, finished.getTime() - Date.parse(startedAt)),
    total: output.total,
    passed: results.filter(({ marker }) => marker === '✓').length,
    failed: results
      .filter(({ marker }) => marker === '✗')
      .map(({ scriptId, detail }) => ({
        scriptId,
        title: titles.get(scriptId) ?? scriptId,
        error: output.errors.get(scriptId) || detail || t('erro.pacotes.falha_sem_mensagem'),
      })),
    skipped: results
      .filter(({ marker }) => marker === '·' || marker === '◐')
      .map((result) => ({ scriptId: result.scriptId, reason: whySkipped(result) })),
    versions: await versoesObservadas(),
  }
}

/** Answers where it is; null when it could not be written. */
export function gravarRelatorio(report: CompatibilityReport): string | null {
  // Colons are not allowed in Windows file names, so a time like 10:20:30.123Z becomes
  // 10-20-30-123Z.
  const name = `${COMPAT_PREFIXO}${report.finishedAt.replace(/[:.]/g, '-')}.json`
  const path = join(paths.userDataDir(), name)
  try {
    writeFileAtomic(path, `${JSON.stringify(report, null, 2)}\n`)
    return path
  } catch (error) {
    log.error('[pacotes] Falha ao gravar o relatório de compatibilidade:', messageOf(error))
    return null
  }
}

function whySkipped({ marker, detail }: CardResult): string {
  // Python's cases are told by the detail alone and go first, whatever the marker: "Python: mne"
  // names mne as the missing package. After them the marker decides, and what is left is put down
  // to an R package.
  if (detail === 'Python') return t('erro.pacotes.sem_python')
  if (detail.startsWith('Python: ')) {
    return t('erro.pacotes.pacote_python_ausente', { detalhe: detail.slice('Python: '.length) })
  }
  if (marker === '·') return detail || t('erro.pacotes.entrada_nao_coberta')
  if (!detail) return t('erro.pacotes.pacote_r_ausente')
  return t('erro.pacotes.pacote_r_ausente_detalhe', { detalhe: detail })
}

async function titulosDosScripts(): Promise<Map<string, string>> {
  try {
    return new Map((await listScripts()).map(({ id, title }) => [id, title || id]))
  } catch (error) {
    log.warn('[pacotes] Não foi possível ler os títulos dos scripts:', messageOf(error))
    // With an empty map the report shows the script's id in place of its title.
    return new Map()
  }
}

async function versoesObservadas(): Promise<CompatibilityReport['versions']> {
  const answer = await listPackages()
  if (!answer.ok) {
    log.warn('[pacotes] Não foi possível registrar as versões instaladas:', answer.error)
    return []
  }
  // Packages without a version, such as those not installed, are left out.
  return answer.data.flatMap(({ ecosystem, name, installedVersion: version }) =>
    version ? [{ ecosystem, name, version }] : [],
  )
}
