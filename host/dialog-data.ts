import { detectExt, type FileFilter, isKnownEnding } from '../shared/files'

export interface MessageBoxOptions {
  type?: 'none' | 'info' | 'warning' | 'error' | 'question'
  title?: string
  message: string
  detail?: string
  buttons: string[]
  defaultId?: number
  cancelId?: number
}

export interface OpenDialogOptions {
  title?: string
  buttonLabel?: string
  defaultPath?: string
  filters?: FileFilter[]
  kind: 'file' | 'folder'
  multiple?: boolean
  /** Offer to make a new folder. */
  createFolder?: boolean
}

export interface SaveDialogOptions {
  title?: string
  buttonLabel?: string
  defaultPath?: string
  filters?: FileFilter[]
  /** Ask before a file that exists is replaced. */
  confirmOverwrite?: boolean
}

/** What the host says itself, in the user's language. */
export interface HostTexts {
  cancel: string
  choose: string
  /** Lies over the page while a dialog of the system is open. */
  answerDialogFirst: string
  folder: string
  parentFolder: string
  newFolder: string
  newFolderName: string
  fileName: string
  fileType: string
  folderNotOpened: string
  folderNotMade: string
  /** `{name}` stands for the file's name. */
  replaceQuestion: string
  replace: string
}

/** A question for paths, answered by the page where the system has no dialog for it. */
export type PathQuestion = { texts: HostTexts; folder: string } & (
  | ({ save: false } & OpenDialogOptions)
  | ({ save: true; name: string } & SaveDialogOptions)
)

export interface ChosenPaths {
  folder: string
  names: string[]
}

export interface FolderListing {
  path: string
  folders: string[]
  files: string[]
}

/**
 * The name with an extension: that of the proposed name when the filter has it, else the filter's first. Dialogs select
 * a proposed name up to its last dot, so somebody who types over "t1.nii.gz" is left with "mask.gz".
 */
export function withExtension(name: string, proposed: string, filter?: FileFilter): string {
  const { extensions = [] } = filter ?? {}
  const [first] = extensions
  if (!name || !first || first === '*') return name
  const whole = detectExt(proposed)
  const tail = whole.split('.').at(-1)!
  const [own, letters] = /\.([^./\\]+)$/.exec(name) ?? ['', '']
  if (!isKnownEnding(letters!) && !extensions.includes(letters!.toLowerCase()))
    return `${name}.${extensions.includes(tail) ? whole : first}`
  const isCut = own.toLowerCase() === `.${tail}` && !name.toLowerCase().endsWith(`.${whole}`)
  return isCut ? `${name.slice(0, -own.length)}.${whole}` : name
}

// Scanners write none, and a README has none.
const OFTEN_WITHOUT_EXTENSION = ['dcm', 'txt']

/** Whether a dialog that opens files shows one of this name. */
export function passes(name: string, { extensions }: FileFilter): boolean {
  if (extensions.includes('*')) return true
  if (!name.includes('.')) return extensions.some((extension) => OFTEN_WITHOUT_EXTENSION.includes(extension))
  return extensions.some((extension) => name.toLowerCase().endsWith(`.${extension.toLowerCase()}`))
}
