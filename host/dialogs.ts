import { existsSync } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import {
  type ChosenPaths,
  type FolderListing,
  type HostTexts,
  type MessageBoxOptions,
  type OpenDialogOptions,
  type PathQuestion,
  type SaveDialogOptions,
  withExtension,
} from './dialog-data'
import { findSystemDialogs, type SystemDialogs } from './system-dialogs'
import type { AppWindow } from './window'

export interface DialogOptions {
  headless: boolean
  texts(): Promise<HostTexts>
  /** Where dialogs begin until the user has chosen something. */
  startFolder(): string
}

/** File dialogs of the desktop where it has any, else of the page. Messages are always drawn by the page. */
export function createDialogs({ headless, texts, startFolder }: DialogOptions) {
  // The browser's own dialog only opens files, and on Linux it forgets a path that was typed.
  const browserOpensFiles = !headless && process.platform !== 'linux'
  const desktop = headless ? null : findSystemDialogs()
  let lastFolder = ''
  let browsing = 0

  async function message(window: AppWindow, options: MessageBoxOptions): Promise<number> {
    // A page that goes away takes its questions along.
    return window.ask<number>('message', options).catch(() => options.cancelId ?? 0)
  }

  async function open(window: AppWindow, options: OpenDialogOptions): Promise<string[]> {
    const paths = await choose(window, options, beginning(options.defaultPath))
    if (paths[0]) lastFolder = options.kind === 'folder' ? paths[0] : dirname(paths[0])
    return paths
  }

  async function choose(window: AppWindow, options: OpenDialogOptions, folder: string): Promise<string[]> {
    const isFile = options.kind === 'file'
    if (desktop && (isFile || desktop.choosesFolders))
      return covered(window, () => desktop.open(options, folder))
    if (isFile && browserOpensFiles) return covered(window, () => window.pickFiles(options))
    return inPage(window, { ...options, save: false, folder, texts: await texts() })
  }

  async function save(window: AppWindow, options: SaveDialogOptions): Promise<string | null> {
    const start = beginning(options.defaultPath && dirname(options.defaultPath))
    const name = basename(options.defaultPath ?? '')
    const [path] = desktop
      ? await saveWith(desktop, window, options, join(start, name))
      : await inPage(window, { ...options, save: true, folder: start, name, texts: await texts() })
    if (path) lastFolder = dirname(path)
    return path ?? null
  }

  /** The desktop's dialog leaves the extension to the user, and so hasn't asked about the completed name. */
  async function saveWith(
    desktop: SystemDialogs,
    window: AppWindow,
    options: SaveDialogOptions,
    start: string,
  ) {
    for (;;) {
      const [path] = await covered(window, () => desktop.save(options, start))
      if (!path) return []
      const complete = join(
        dirname(path),
        withExtension(basename(path), basename(start), options.filters?.[0]),
      )
      const isNew = complete === path || !options.confirmOverwrite || !existsSync(complete)
      if (isNew || (await mayReplace(window, basename(complete)))) return [complete]
    }
  }

  async function mayReplace(window: AppWindow, name: string): Promise<boolean> {
    const { replace, cancel, replaceQuestion } = await texts()
    const question = replaceQuestion.replace('{name}', name)
    const options = {
      type: 'warning',
      message: question,
      buttons: [replace, cancel],
      defaultId: 1,
      cancelId: 1,
    }
    return (await message(window, options as MessageBoxOptions)) === 0
  }

  /** The page can't be used while a dialog of another program is open. */
  async function covered<T>(window: AppWindow, dialog: () => Promise<T>): Promise<T> {
    window.cover((await texts()).answerDialogFirst)
    try {
      return await dialog()
    } finally {
      window.cover(null)
    }
  }

  async function inPage(window: AppWindow, question: PathQuestion): Promise<string[]> {
    browsing++
    try {
      const chosen = await window.ask<ChosenPaths | null>('path', question)
      return chosen ? chosen.names.map((name) => resolve(chosen.folder, name)) : []
    } catch {
      return []
    } finally {
      browsing--
    }
  }

  /** Not every system has the folder for documents, and any folder may be gone by now. */
  function beginning(asked = ''): string {
    const folders = [asked, lastFolder, startFolder()]
    return folders.find((folder) => isAbsolute(folder) && existsSync(folder)) ?? homedir()
  }

  /** What the folder browser in the page asks for; nothing else may look around like that. */
  async function answer(name: string, value: unknown): Promise<unknown> {
    if (browsing === 0) throw new Error('No dialog is open')
    const [from, to] = value as [string, string]
    const path = resolve(from, to.replace(/^~(?=\/|$)/, homedir()))
    const { folderNotMade, folderNotOpened } = await texts()
    if (name === 'host:make-folder') return mkdir(path).catch(refuse(folderNotMade))
    return listFolder(path).catch(refuse(folderNotOpened))
  }

  return { message, open, save, answer }
}

function refuse(sentence: string) {
  return (error: Error): never => {
    throw new Error(sentence, { cause: error })
  }
}

async function listFolder(path: string): Promise<FolderListing> {
  const folders: string[] = []
  const files: string[] = []
  for (const entry of await readdir(path, { withFileTypes: true })) {
    if (entry.name.startsWith('.')) continue
    const isFolder = entry.isSymbolicLink()
      ? await stat(join(path, entry.name)).then(
          (target) => target.isDirectory(),
          () => false,
        )
      : entry.isDirectory()
    if (isFolder) folders.push(entry.name)
    else files.push(entry.name)
  }
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  return { path, folders: folders.sort(compare), files: files.sort(compare) }
}
