/*
 * Starts R package installations as background jobs, one at a time. A call checks the names, makes
 * sure that R and the library folder are there, writes an R script and hands it to the job runner;
 * the caller gets a job id while the work goes on. The per-host state remembers the latest start,
 * first as a promise and then as a job id, and that is what turns a second call away. The script
 * itself finds out which packages are missing at the end and makes the job fail if there are any.
 */
import { mkdir } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import type { TextKey } from '../../../shared/i18n'
import type { StartedJob } from '../../../shared/jobs'
import type { IpcResult } from '../../../shared/result'
import { dataOf, diskReason, envelope, log, paths, perHost, Refusal, standInFor, t, tn } from '../../app'
import { getJob, runRawR } from '../../jobs'
import { toRLiteral } from '../../r'
import { ensureRReady } from './r-packages'
import { isValidPackageName } from './usage'

const CRAN_REPO = 'https://cloud.r-project.org'
const MAX_PACKAGES_PER_CALL = 200
/** Some packages take half an hour to compile. */
const INSTALL_TIMEOUT_MS = 90 * 60_000
/**
 * Upper bound for R's Ncpus: 16 processors give 4, and 2 give 2. The script uses it only when it
 * compiles from source and finds make; otherwise it passes 1.
 */
const MOST_COMPILERS = 4
/** People learn within a minute that no package will come. */
const INDEX_TIMEOUT_S = 50

/** The installation that was started last: its job, or what is still becoming one. */
const state = perHost(() => ({ latest: null as string | Promise<unknown> | null }))

/** Installs packages into the person's own library, or brings them up to date. */
export function installPackages(names: string[]): Promise<IpcResult<StartedJob>> {
  return envelope(async () => {
    const wanted = checkedNames(names)
    // Two at a time would lock each other's packages.
    if (isInstalling()) throw new Refusal('r-ocupado', t('erro.pacotes.instalacao_em_andamento'))
    // Kept in a variable so that the later writes reach the same object that was marked here,
    // whatever happens during the wait.
    const now = state()
    // Not awaited yet: the promise must be in latest before the first wait. Between the check
    // above and that assignment nothing else can run, so two calls in quick succession cannot both
    // pass.
    const starting = start(wanted)
    now.latest = starting
    try {
      const { jobId } = await starting
      now.latest = jobId
      log.info(`[R] Instalação de pacotes iniciada (${wanted.join(', ')}).`)
      return { jobId }
    } catch (error) {
      // A rejected promise left here would count as an installation in progress and block every
      // later one.
      now.latest = null
      throw error
    }
  })
}

function isInstalling(): boolean {
  const { latest } = state()
  // Still a promise means that a job is being started; null means that there is nothing to wait
  // for.
  if (typeof latest !== 'string') return latest !== null
  // A job that getJob does not know gives an empty state and so doesn't block.
  return ['pending', 'running'].includes(getJob(latest)?.state ?? '')
}

function checkedNames(names: string[]): string[] {
  if (!names.length) throw new Refusal('empty', t('erro.pacotes.nenhum_informado'))
  // One bad name refuses the whole call, since the names go into R code and into the job's
  // messages.
  const invalid = names.filter((name) => !isValidPackageName(name))
  if (invalid.length) {
    // At most three are quoted, however many are wrong.
    const amostra = invalid.slice(0, 3).join(', ')
    throw new Refusal('invalid-name', t('erro.pacotes.nome_invalido', { amostra }))
  }
  // Duplicates go before the cap is applied: 250 names of which 60 are repeats leave 190, and all
  // are kept. Order is preserved, so the first name is still the caller's first.
  return [...new Set(names)].slice(0, MAX_PACKAGES_PER_CALL)
}

async function start(names: string[]): Promise<StartedJob> {
  // Comes before the folder is made, so that without a usable R nothing is created on disk.
  await ensureRReady()
  const library = paths.rUserLibDir()
  try {
    await mkdir(library, { recursive: true })
  } catch (error) {
    throw new Refusal('lib-dir', t('erro.pacotes.pasta_falhou', { detalhe: diskReason(error) }))
  }
  // The count picks the wording: one name gives a label with that package, four give a label with
  // the number. The first name exists because checkedNames refuses an empty list.
  const label = tn('pacotes.instalacao.rotulo', names.length, { pacote: names[0]! })
  return dataOf(await runRawR(installationScript(names, library), label, INSTALL_TIMEOUT_MS))
}

/**
 * On macOS and Windows R installs binaries. With "never" it leaves alone what would have to be compiled: there is seldom
 * a compiler, and on a Mac the attempt opens a dialog of the system. Elsewhere R knows no binaries and refuses "both".
 */
function installationScript(names: string[], library: string): string {
  // The order of the script matters. Former versions leave their locks before the locks are
  // deleted, or they would be lost. The index is then fetched under the short timeout, and only
  // afterwards is the limit raised for the downloads. Since install.packages merely warns about a
  // package that fails, the script compares versions itself: if signal 1.0 is still there and the
  // mirror offers 2.0, it loads but counts as missing. desistir then prints the error line and
  // quits with status 1, which fails the job.
  return `# Instalação de pacotes solicitada pelo Trevalion Lumacrest.
lib <- ${toRLiteral(library)}
dir.create(lib, recursive = TRUE, showWarnings = FALSE)
.libPaths(c(lib, .libPaths()))

# Uma instalação interrompida à força deixa o pacote travado, com a versão anterior dentro da trava.
for (trava in list.files(lib, "^00LOCK", full.names = TRUE)) {
  for (anterior in setdiff(list.files(trava), "00new")) {
    unlink(file.path(lib, anterior), recursive = TRUE)
    file.rename(file.path(trava, anterior), file.path(lib, anterior))
  }
  unlink(trava, recursive = TRUE)
}

pacotes <- ${toRLiteral(names)}
espelho <- ${toRLiteral(standInFor(CRAN_REPO))}
options(repos = c(CRAN = espelho))
options(install.packages.compile.from.source = "never")
desistir <- function(aviso, nomes) {
  cat(sub("{pacotes}", paste(nomes, collapse = ", "), aviso, fixed = TRUE), "\\n", sep = "")
  quit(save = "no", status = 1)
}
# Um espelho que aceita a conexão e se cala faria esperar pelo limite dos pacotes.
options(timeout = ${INDEX_TIMEOUT_S})
responde <- tryCatch({
  indice <- url(paste0(contrib.url(espelho, "source"), "/PACKAGES"), "rb")
  lido <- length(readBin(indice, "raw", 1))
  close(indice)
  lido == 1
}, error = function(e) FALSE, warning = function(w) FALSE)
# O R guarda os índices inteiros, e assim não os pede de novo com o limite dos pacotes.
for (tipo in if (responde) unique(c(.Platform$pkgType, "source"))) {
  responde <- nrow(suppressWarnings(available.packages(repos = espelho, type = tipo, filters = list()))) > 0
}
if (!responde) desistir(${errorLine('pacotes.instalacao.sem_indice')}, pacotes)
# O padrão, de 60 segundos por arquivo, é pouco para os maiores em conexões lentas.
options(timeout = max(1800, getOption("timeout")))
tipo <- if (identical(.Platform$pkgType, "source")) "source" else "both"
compila <- tipo == "source" && nzchar(Sys.which("make"))
cat(${toRLiteral(t('pacotes.instalacao.inicio', { n: names.length, pasta: library }))}, "\\n")
install.packages(
  pacotes, lib = lib, type = tipo, repos = espelho,
  Ncpus = if (compila) ${Math.min(MOST_COMPILERS, availableParallelism())}L else 1L
)

# A versão antiga também carrega: só conta a que o espelho oferece para este R.
oferta <- available.packages(repos = espelho, type = .Platform$pkgType)
instalado <- function(nome) {
  nome %in% rownames(oferta) && requireNamespace(nome, quietly = TRUE) &&
    utils::packageVersion(nome) >= oferta[nome, "Version"]
}
faltando <- pacotes[!vapply(pacotes, instalado, logical(1))]
if (length(faltando) > 0) {
  aviso <- if (nrow(oferta) == 0) {
    ${errorLine('pacotes.instalacao.sem_indice')}
  } else if (!any(faltando %in% rownames(oferta))) {
    ${errorLine('pacotes.instalacao.sem_versao')}
  } else if (tipo == "source" && !compila) {
    ${errorLine('pacotes.instalacao.sem_make')}
  } else {
    ${errorLine('pacotes.instalacao.faltaram', 'pacotes.instalacao.motivo_no_console')}
  }
  desistir(aviso, faltando)
}
cat(${toRLiteral(t('pacotes.instalacao.concluida'))}, "\\n")
`
}

/** The line by which a script tells why it gives up, with a place for the packages' names. */
function errorLine(...sentences: TextKey[]): string {
  // Translated without parameters, so the {pacotes} placeholder stays in the text for desistir to
  // fill in R.
  const text = sentences.map((sentence) => t(sentence)).join(' ')
  // Encoded twice, as JSON for whoever reads the output and then as an R literal for the script.
  // The package names are put in after that, unescaped, which relies on checkedNames having let
  // only valid names through.
  return toRLiteral(`[[TV:LOG]]${JSON.stringify({ level: 'error', text })}`)
}
