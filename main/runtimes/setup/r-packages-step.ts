/*
 * Finds out which R packages are missing and installs them in batches, the required ones before
 * the optional ones. The check and the installation start from the same comparison of wanted names
 * with missing ones. The installation repeats that comparison at the end, so a good outcome rests
 * on the second look and not on the jobs having ended. A refusal for a required batch ends the
 * step, while one for an optional batch is logged and the next batch follows.
 */
import { dataOf, log, Refusal, t } from '../../app'
import { listScripts } from '../../scripts'
import { installPackages, isValidPackageName, missingFor, REQUIRED_PACKAGES } from '../packages'
import { acompanharJob } from './follow-job'
import { definir, type StepNews, type StepWork } from './state'

const BATCH = 4
const NAMES_TOLD = 8

export const rPackagesStep: StepWork = {
  looking: 'preparo.pacotes_r_conferindo',
  after: { step: 'r', sentence: 'preparo.pacotes_r_dependem_do_r' },

  async check(): Promise<StepNews> {
    const { needed, total, optional } = await missingPackages()
    if (needed.length) {
      const values = { valor1: listar(needed) }
      return { state: 'pendente', detalhe: t('preparo.pacotes_r_faltando', values) }
    }
    return { state: 'ok', detalhe: complete(total, optional) }
  },

  async install(signal): Promise<StepNews> {
    const { needed, optional } = await missingPackages()
    const batches = [
      ...emLotes(needed).map((names) => ({ names, isNeeded: true })),
      ...emLotes(optional).map((names) => ({ names, isNeeded: false })),
    ]
    // The batches share the range from 5 to 98: three of them begin at 5, 36 and 67, and the last
    // ends at 98. It is called only inside the loop, so an empty list of batches never leads to a
    // division by zero.
    const at = (done: number) => 5 + (93 * done) / batches.length
    for (const [i, { names, isNeeded }] of batches.entries()) {
      signal.throwIfAborted()
      const pacotes = names.join(', ')
      const sentence = tellBatch(pacotes, i + 1, batches.length)
      definir('pacotes-r', { state: 'instalando', progresso: at(i), detalhe: sentence })
      try {
        const started = await installPackages(names)
        await acompanharJob('pacotes-r', started, sentence, [at(i), at(i + 1)], signal)
      } catch (error) {
        // Comes before the error is judged. Otherwise a cancellation during the last optional
        // batch could be logged as a refusal, and the step would run on to its end.
        signal.throwIfAborted()
        if (!(error instanceof Refusal)) throw error
        if (isNeeded) {
          // Most reasons begin with the very packages that failed.
          if (names.some((name) => error.message.includes(name))) throw error
          // The reason names none of the packages, so the names of the whole batch are added to
          // it. The code of the refusal stays the same.
          const values = { valor1: pacotes, detalhe: error.message }
          throw new Refusal(error.code, t('preparo.pacotes_r_falhou', values))
        }
        log.warn(`[preparo] Pacote opcional não instalado (${pacotes}):`, error.message)
      }
    }
    const left = await missingPackages()
    if (left.needed.length) {
      return { state: 'erro', erro: t('preparo.pacotes_r_ainda_faltam', { valor1: listar(left.needed) }) }
    }
    return { state: 'ok', detalhe: complete(left.total, left.optional) }
  },
}

/** With the optional ones that are missing, if any. */
function complete(total: number, missing: string[]): string {
  const sentence = t('preparo.pacotes_r_completos', { total })
  if (!missing.length) return sentence
  return `${sentence}. ${t('preparo.pacotes_r_opcionais_pendentes', { valor1: listar(missing) })}`
}

function tellBatch(pacotes: string, atual: number, total: number): string {
  const sentence = t('preparo.pacotes_r_instalando', { valor1: pacotes, atual, total })
  return process.platform === 'linux' ? `${sentence} ${t('preparo.pacotes_r_compilados')}` : sentence
}

async function missingPackages() {
  const { obrigatorios, opcionais } = await pacotesDosCartoes()
  // One query covers both lists. Filtering them against the set afterwards keeps each in its
  // sorted order.
  const missing = new Set(dataOf(await missingFor([...obrigatorios, ...opcionais])))
  return {
    total: obrigatorios.length,
    needed: obrigatorios.filter((name) => missing.has(name)),
    optional: opcionais.filter((name) => missing.has(name)),
  }
}

interface SetupRPackageSet {
  /** Without one of them the step fails. */
  obrigatorios: string[]
  /**
   * When they can't be had the step still ends as `ok`, and its sentence lists them.
   */
  opcionais: string[]
}

/** What our own list and the cards that come with the application name. */
export async function pacotesDosCartoes(): Promise<SetupRPackageSet> {
  const namesOf = (isOptional: boolean) =>
    REQUIRED_PACKAGES.filter(({ optional }) => optional === isOptional).map(({ name }) => name)
  const curated = namesOf(true)
  const cards = (await listScripts()).filter(({ builtin }) => builtin)
  // Our own list has the last word: a package that it marks as optional stays optional even if a
  // card requires it.
  const needed = new Set([
    ...namesOf(false),
    ...cards.flatMap(({ packages }) => packages).filter((name) => !curated.includes(name)),
  ])
  // A name that is already needed is left out here, so that what one card merely suggests and
  // another requires isn't put into two batches.
  const optional = new Set([
    ...curated,
    ...cards.flatMap(({ optionalPackages = [] }) => optionalPackages).filter((name) => !needed.has(name)),
  ])
  const sorted = (names: Set<string>) => [...names].filter(isValidPackageName).sort()
  return { obrigatorios: sorted(needed), opcionais: sorted(optional) }
}

/**
 * Nine names make batches of 4, 4 and 1. No names make no batch at all.
 */
function emLotes(names: string[]): string[][] {
  return Array.from({ length: Math.ceil(names.length / BATCH) }, (_, i) =>
    names.slice(i * BATCH, (i + 1) * BATCH),
  )
}

/**
 * Ten names give the first eight and a closing text with `n` = 2. Up to eight are told in full,
 * without that text.
 */
export function listar(names: string[]): string {
  const more = names.length - NAMES_TOLD
  return names.slice(0, NAMES_TOLD).join(', ') + (more > 0 ? t('erro.pacotes.e_mais', { n: more }) : '')
}
