/*
 * Turns the traced origins of a run into Markdown lines: one bullet per step, then a table of the
 * source files with digest and size. Each list is cut at a fixed length, with a closing entry that
 * counts what was left off.
 */
import { basename, sep } from 'node:path'
import type { InputOrigins, OriginStep } from '../../shared/rigor'
import { t } from '../app'
import { code, row } from './markdown'

/** A study may have thousands. */
const MOST_STEPS = 50
const MOST_FILES = 20
const MOST_NAMES = 3

/** The way back from what a run read to the person's own files, for readers of its package. */
export function originLines({ files, steps }: InputOrigins, read: string[]): string[] {
  // A step can start from what another step made, so these paths join those the run read; the Set
  // drops repeats.
  const used = [...new Set([...read, ...steps.flatMap(({ from }) => from)])]
  const alone = new Set(steps.map(({ made }) => made))
  // What a step made is a file or a whole folder. A path beneath the folder counts for it unless
  // it has a step of its own, as a file changed by hand does.
  const madeBy = ({ made }: OriginStep) =>
    used.filter((path) => path === made || (!alone.has(path) && path.startsWith(made + sep)))
  return [
    `## ${t('rigor.doc.secao_origens')}`,
    '',
    t('rigor.doc.aviso_origens'),
    '',
    ...steps.slice(0, MOST_STEPS).map((step) => `- ${stepLine(step, madeBy(step))}`),
    ...rest(steps.length - MOST_STEPS).map((more) => `- ${more}`),
    '',
    row(t('rigor.doc.col_arquivo'), 'SHA-256', t('rigor.doc.col_bytes')),
    row('---', '---', '---'),
    ...files
      .slice(0, MOST_FILES)
      .map(({ arquivo, sha256, bytes }) =>
        sha256
          ? row(code(arquivo), code(sha256), String(bytes))
          : row(code(arquivo), t('rigor.doc.origem_sem_resumo'), ''),
      ),
    ...rest(files.length - MOST_FILES).map((more) => row(more, '', '')),
    '',
  ]
}

function stepLine({ from, run, byHand, unclear, review }: OriginStep, made: string[]): string {
  // A run of which only files are named that somebody has changed since left what was read before that.
  const feito = names(made) || t('rigor.doc.antes_de_alterado')
  const arquivos = names(from) || t('rigor.doc.nenhum_arquivo')
  // Without a run the step was a conversion, which has no card or id to name.
  if (!run) return t('rigor.doc.origem_conversao', { feito, arquivos })
  const { id, scriptId, scriptTitle: titulo } = run
  const values = { feito, titulo, cartao: code(scriptId), id: code(id), arquivos }
  if (!byHand) return t('rigor.doc.origem_execucao', values)
  // A review settles who changed the file, so the uncertain wording is for steps without one.
  if (unclear && !review) return t('rigor.doc.origem_incerta', values)
  const reviewed = review ? ` ${t('rigor.doc.origem_revisao', { registro: names([review]) })}` : ''
  return t('rigor.doc.origem_manual', values) + reviewed
}

function names(files: string[]): string {
  const first = files.slice(0, MOST_NAMES).map((path) => code(basename(path)))
  return [...first, ...rest(files.length - MOST_NAMES)].join(', ')
}

/**
 * An array, so that spreading it adds nothing when all fits: 53 steps give n = 3 and one more
 * line, 50 give none.
 */
function rest(n: number): string[] {
  return n > 0 ? [t('rigor.doc.mais', { n })] : []
}
