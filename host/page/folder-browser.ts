/*
 * Shows one folder at a time in a modal dialog and resolves with its path and the names chosen
 * there, or with null when the dialog closes without a choice. `open` asks the back end for a
 * listing, `fill` draws it through the current filter, and `enter` and `accept` decide whether a
 * selection leads into a folder or ends the question. They share `listing`, the last folder that
 * could be read, so a failed request leaves the dialog usable where it was.
 */
import { detectExt } from '../../shared/files'
import {
  type ChosenPaths,
  type FolderListing,
  type PathQuestion,
  passes,
  withExtension,
} from '../dialog-data'
import { request } from './connection'
import { askForName, showMessage } from './dialogs'
import { button, element, openDialog } from './elements'

/** Lets the user go through folders and choose files, a folder, or a name to save under. */
export function askForPath(question: PathQuestion): Promise<ChosenPaths | null> {
  const { texts, filters = [] } = question
  const wanted = question.save ? 'name' : question.kind
  let listing: FolderListing = { path: question.folder, folders: [], files: [] }

  const path = element('input', {
    className: 'input',
    ariaLabel: texts.folder,
    value: question.folder,
  })
  const up = button('only-icon', '↑', () => open('..'))
  up.title = texts.parentFolder
  const list = element('select', {
    className: 'input list',
    size: 12,
    multiple: !question.save && question.multiple === true,
    ariaLabel: texts.folder,
    ondblclick: enter,
  })
  const name = element('input', { className: 'input', ariaLabel: texts.fileName })
  if (question.save) name.value = question.name
  const types = element('select', { className: 'input', ariaLabel: texts.fileType, onchange: fill })
  for (const filter of filters) types.append(element('option', { textContent: filter.name }))
  const problem = element('p', { className: 'error', role: 'alert' })

  let newest = 0
  async function open(folder: string): Promise<void> {
    // Answers may arrive out of order. With two requests under way `newest` is 2, and the one that
    // took turn 1 returns without touching the listing or the problem text.
    const turn = ++newest
    const typed = path.value
    let failed = ''
    const answer = await request('host:folder', [listing.path, folder]).catch((error: Error) => {
      failed = error.message
    })
    if (turn !== newest) return
    problem.textContent = failed
    if (answer) listing = answer as FolderListing
    // What somebody types while a folder is being read stays, and so does a selection: even the same value would
    // take it away.
    if (path.value === typed && typed !== listing.path) path.value = listing.path
    fill()
  }

  function fill(): void {
    // Without filters `selectedIndex` is -1, which finds no filter, so every file fits.
    const filter = filters[types.selectedIndex]
    const fits = (file: string) => !filter || passes(file, filter)
    const files = wanted === 'folder' ? [] : listing.files.filter(fits)
    list.replaceChildren(
      ...listing.folders.map((folder) => element('option', { value: folder, textContent: `📁 ${folder}` })),
      ...files.map((file) => element('option', { value: file, textContent: file })),
    )
  }

  /** A chosen folder is gone into, anything else is the answer. */
  function enter(): void {
    const folder = listing.folders.find((other) => other === list.value)
    if (folder) open(folder)
    else accept()
  }

  async function accept(): Promise<void> {
    // A folder that was only typed so far is meant too.
    if (path.value !== listing.path) {
      // `open` reports a failed request through `problem` instead of throwing, so that text tells
      // whether the typed folder was read.
      await open(path.value)
      if (problem.textContent) return
    }
    const chosen = [...list.selectedOptions].map((option) => option.value)
    // '.' stands for the listed folder itself. That is also the answer after a typed path, because
    // `fill` has just replaced the options and the selection with them.
    if (wanted === 'folder') return finish(chosen.length > 0 ? chosen : ['.'])
    if (wanted === 'file') {
      // `fill` puts folders before files, so `list.value`, the first selected option, is a folder
      // here. With another order `enter` could call `accept` again without end.
      if (chosen.some((item) => listing.folders.includes(item))) return enter()
      if (chosen.length > 0) finish(chosen)
      return
    }
    const full = withExtension(
      name.value.trim(),
      question.save ? question.name : '',
      filters[types.selectedIndex],
    )
    if (!full) return name.focus()
    // The name is looked up in the unfiltered listing, so a file that the current filter hides is
    // asked about too.
    if (!question.save || !question.confirmOverwrite || !listing.files.includes(full)) return finish([full])
    const message = texts.replaceQuestion.replace('{name}', full)
    const buttons = [texts.replace, texts.cancel]
    // Only 0 replaces the file. The default button and Escape both give 1, which leaves this
    // dialog open with the name as it was.
    if ((await showMessage({ type: 'warning', message, buttons, defaultId: 1, cancelId: 1 })) === 0)
      finish([full])
  }

  async function makeFolder(): Promise<void> {
    const folder = await askForName(texts.newFolderName, texts.newFolder, texts.cancel)
    if (!folder) return
    try {
      await request('host:make-folder', [listing.path, folder])
      await open(folder)
    } catch (error) {
      problem.textContent = (error as Error).message
    }
  }

  // Set inside the promise below, because it needs `resolve` and `dialog`. `accept` reads the
  // variable when it runs, so it gets the later function.
  let finish = (_names: string[]): void => {}
  return new Promise((resolve) => {
    const body = element('div', { className: 'body browser' }, up, path, list, problem)
    if (question.save) body.append(element('span', { textContent: texts.fileName }), name)
    // A single filter still applies, as its option is selected by default; there is just nothing
    // to choose.
    if (filters.length > 1) body.append(element('span', { textContent: texts.fileType }), types)
    const offersFolder = question.save || question.createFolder
    const dialog = openDialog(
      'wide',
      () => resolve(null),
      element('header', {}, element('h2', { textContent: question.title ?? texts.folder })),
      body,
      element(
        'footer',
        {},
        ...(offersFolder ? [button('subtle', texts.newFolder, makeFolder)] : []),
        button('ghost', texts.cancel, () => dialog.close()),
        button('primary', question.buttonLabel ?? texts.choose, accept),
      ),
    )
    finish = (names) => {
      resolve({ folder: listing.path, names })
      dialog.close()
    }
    dialog.addEventListener('keydown', (event) => {
      // Enter on a button stays with that button, or Cancel would accept the choice.
      if (event.key !== 'Enter' || event.target instanceof HTMLButtonElement) return
      event.preventDefault()
      if (event.target === path) open(path.value)
      else if (event.target === list) enter()
      else accept()
    })
    list.addEventListener('change', () => {
      if (question.save && listing.files.includes(list.value)) name.value = list.value
    })
    open('.')
    if (!question.save) return list.focus()
    name.focus()
    // What is typed takes the place of the proposed name, but not of its ending.
    const ending = detectExt(question.name)
    // For 'photo.png' with the ending 'png' this is 9 - (3 + 1) = 5, which selects 'photo'.
    name.setSelectionRange(0, question.name.length - (ending ? ending.length + 1 : 0))
  })
}
