import { type ChildProcess, execFile } from 'node:child_process'
import type { FileFilter } from '../shared/files'
import type { OpenDialogOptions, SaveDialogOptions } from './dialog-data'

/** File dialogs of the desktop, each a program of its own. Paths are absolute; none when cancelled. */
export interface SystemDialogs {
  open(options: OpenDialogOptions, start: string): Promise<string[]>
  save(options: SaveDialogOptions, start: string): Promise<string[]>
}

const open = new Set<ChildProcess>()
process.once('exit', () => {
  for (const dialog of open) dialog.kill()
})

/** null when the desktop has no such program. */
export async function findSystemDialogs(): Promise<SystemDialogs | null> {
  if (process.platform !== 'linux') return null
  const isKde = /kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '')
  for (const name of isKde ? ['kdialog', 'zenity'] : ['zenity', 'kdialog']) {
    const found = await run(name, ['--version']).catch(() => null)
    if (found) return name === 'zenity' ? zenity : kdialog
  }
  return null
}

const zenity: SystemDialogs = {
  open: ({ title, kind, multiple, filters }, start) =>
    choose('zenity', [
      '--file-selection',
      `--filename=${start}/`,
      '--separator=\n',
      ...(title ? [`--title=${title}`] : []),
      ...(kind === 'folder' ? ['--directory'] : zenityFilters(filters)),
      ...(multiple ? ['--multiple'] : []),
    ]),
  save: ({ title, filters, confirmOverwrite }, start) =>
    choose('zenity', [
      '--file-selection',
      '--save',
      `--filename=${start}`,
      ...(title ? [`--title=${title}`] : []),
      ...(confirmOverwrite ? ['--confirm-overwrite'] : []),
      ...zenityFilters(filters),
    ]),
}

const kdialog: SystemDialogs = {
  open: ({ title, kind, multiple, filters }, start) =>
    choose('kdialog', [
      ...(title ? ['--title', title] : []),
      ...(multiple ? ['--multiple', '--separate-output'] : []),
      ...(kind === 'folder'
        ? ['--getexistingdirectory', start]
        : ['--getopenfilename', start, qtFilters(filters)]),
    ]),
  // Asks by itself before it answers a file that exists.
  save: ({ title, filters }, start) =>
    choose('kdialog', [...(title ? ['--title', title] : []), '--getsavefilename', start, qtFilters(filters)]),
}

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
    const child = execFile(program, parameters, { encoding: 'utf8' }, (error, output, messages) => {
      open.delete(child)
      if (!error) resolve(output)
      else if (error.code === 1) resolve('')
      else reject(new Error(`${program}: ${messages.trim() || error.message}`))
    })
    open.add(child)
  })
}
