import { type ChildProcess, execFile } from 'node:child_process'
import type { FileFilter } from '../shared/files'
import type { OpenDialogOptions, SaveDialogOptions } from './dialog-data'
import { findProgram } from './programs'

/** File dialogs of the desktop, each a program of its own. Paths are absolute; none when cancelled. */
export interface SystemDialogs {
  /** Whether it can be asked for folders. */
  choosesFolders: boolean
  open(options: OpenDialogOptions, start: string): Promise<string[]>
  save(options: SaveDialogOptions, start: string): Promise<string[]>
}

/** People may choose many thousands of files. */
const MAX_OUTPUT = 2 ** 26

const open = new Set<ChildProcess>()
process.once('exit', () => {
  for (const dialog of open) dialog.kill()
})

/** null when the desktop has no such program. */
export function findSystemDialogs(): SystemDialogs | null {
  const isKde = /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '')
  const program = findProgram(isKde ? ['kdialog', 'zenity'] : ['zenity', 'kdialog'])
  if (!program) return null
  return program.endsWith('zenity') ? zenity(program) : kdialog(program)
}

const zenity = (program: string): SystemDialogs => ({
  // It completes a typed path by what the names of the folders inside have in common, such as "sub-0", and then makes
  // a folder of that name among somebody's data.
  choosesFolders: false,
  open: ({ title, multiple, filters }, start) =>
    choose(program, [
      '--file-selection',
      `--filename=${start}/`,
      '--separator=\n',
      ...(title ? [`--title=${title}`] : []),
      ...zenityFilters(filters),
      ...(multiple ? ['--multiple'] : []),
    ]),
  save: ({ title, filters, confirmOverwrite }, start) =>
    choose(program, [
      '--file-selection',
      '--save',
      `--filename=${start}`,
      ...(title ? [`--title=${title}`] : []),
      ...(confirmOverwrite ? ['--confirm-overwrite'] : []),
      ...zenityFilters(filters),
    ]),
})

const kdialog = (program: string): SystemDialogs => ({
  choosesFolders: true,
  open: ({ title, kind, multiple, filters }, start) =>
    choose(program, [
      ...(title ? ['--title', title] : []),
      ...(multiple ? ['--multiple', '--separate-output'] : []),
      ...(kind === 'folder'
        ? ['--getexistingdirectory', start]
        : ['--getopenfilename', start, qtFilters(filters)]),
    ]),
  // Asks by itself before it answers a file that exists.
  save: ({ title, filters }, start) =>
    choose(program, [...(title ? ['--title', title] : []), '--getsavefilename', start, qtFilters(filters)]),
})

function zenityFilters(filters: FileFilter[] = []): string[] {
  return filters.map(
    ({ name, extensions }) => `--file-filter=${name.replaceAll('|', ' ')} | ${patterns(extensions)}`,
  )
}

function qtFilters(filters: FileFilter[] = []): string {
  return filters
    .map(({ name, extensions }) => `${name.replace(/[()]/g, ' ')} (${patterns(extensions)})`)
    .join(';;')
}

/** These dialogs tell "a.nii" from "A.NII". */
function patterns(extensions: string[]): string {
  const all = extensions.flatMap((ending) => [ending.toLowerCase(), ending.toUpperCase()])
  return [...new Set(all)].map((ending) => (ending === '*' ? '*' : `*.${ending}`)).join(' ')
}

async function choose(program: string, parameters: string[]): Promise<string[]> {
  const output = await run(program, parameters)
  return output.split('\n').filter(Boolean)
}

/** What the program printed; empty when it ended with 1, which means cancelled. */
function run(program: string, parameters: string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = execFile(
      program,
      parameters,
      // Without this, zenity refuses accents in its options and answers "?" for those of paths, wherever the
      // user's locale is not UTF-8 or not installed.
      { encoding: 'utf8', maxBuffer: MAX_OUTPUT, env: { ...process.env, CHARSET: 'UTF-8' } },
      (error, output, messages) => {
        open.delete(child)
        if (!error) resolve(output)
        else if (error.code === 1) resolve('')
        else reject(new Error(`${program}: ${messages.trim() || error.message}`))
      },
    )
    open.add(child)
  })
}
