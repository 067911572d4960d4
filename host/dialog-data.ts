import type { FileFilter } from '../shared/files'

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
  /** No browser is installed that could show the window. */
  noBrowser: string
  /** There is no screen to show it on. */
  noDisplay: string
  /** Nothing can be kept in the profile; `{folder}` stands for its path. */
  noProfile: string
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

/** The name, with the filter's first extension when it has none of its own. */
export function withExtension(name: string, filter?: FileFilter): string {
  const extension = filter?.extensions[0]
  if (!name || !extension || extension === '*' || /\.[^./\\]+$/.test(name)) return name
  return `${name}.${extension}`
}
