/*
 * Shows the files of the selected project: a path trail, a filter box with its count, a bar for
 * the selection, and the tree. All parts read the files store and act through its functions, so
 * they share the folder, the filter and the selection without passing them around. Only the tree
 * may lag behind, by drawing a deferred copy while the person types. Without a project, a hint
 * takes the place of everything.
 */
import { Fragment, useDeferredValue } from 'react'
import type { Project } from '../../shared/workspace'
import { Button, classes, Empty, fileSize, IconButton, SearchInput, useI18n } from '../shell'
import { analyzeInR, openInViewer, showInFolder } from './actions'
import { FileTree } from './FileTree'
import { clearSelection, enterFolder, reloadTree, selectAllVisible, useFiles, visibleTree } from './files'

/**
 * The hooks stand above the early return because React needs them to run in the same order at each
 * render, with or without a project.
 */
export function FilesTab({ project }: { project: Project | null }) {
  const { t, tn } = useI18n()
  const filesQuery = useFiles((state) => state.filesQuery)
  const tree = useFiles(visibleTree)
  // Typing goes on while many rows change. But what was read is shown at once.
  const before = useDeferredValue(tree)
  // Children are compared by identity. While both trees share the same object, the deferred one is
  // drawn; as soon as the object differs, the current one is drawn without delay. The count beside
  // the filter uses the current tree, so it can be ahead of the rows for a moment.
  const shown = before.children === tree.children ? before : tree
  if (!project)
    return (
      <div className="late contents">
        <Empty title={t('trabalho.arquivos.escolha_projeto')}>
          {t('trabalho.arquivos.escolha_projeto_texto')}
        </Empty>
      </div>
    )
  return (
    <>
      <Trail project={project} hasFiles={tree.files.length > 0} />
      <div className="toolbar find">
        <SearchInput
          value={filesQuery}
          placeholder={t('trabalho.arquivos.filtrar')}
          onChange={(filesQuery) => useFiles.setState({ filesQuery })}
        />
        <span className="faint small" role="status">
          {tn('trabalho.arquivos.visiveis', tree.files.length)}
        </span>
      </div>
      <Chosen />
      <FileTree tree={shown} />
    </>
  )
}

function Trail({ project: { name, rootPath }, hasFiles }: { project: Project; hasFiles: boolean }) {
  const { t } = useI18n()
  // A path relative to the project's root with "/" between its parts; the root itself is the empty
  // string.
  const cwd = useFiles((state) => state.cwd)
  // Splitting an empty string gives one empty name, which the filter drops, so the root has no
  // names and shows only the project's crumb.
  const names = cwd.split('/').filter(Boolean)
  // Joins the first names again: for "sub-01/anat", depth 0 gives "", 1 gives "sub-01" and 2 the
  // whole path.
  const folder = (depth: number) => names.slice(0, depth).join('/')
  // The crumb whose depth equals the number of names is the current folder. At the root that is
  // the project's own crumb, with 0 on both sides.
  const crumb = (name: string, depth: number, title?: string) => (
    <Button
      size="sm"
      variant="subtle"
      className={classes('cut', depth === names.length && 'here')}
      aria-current={depth === names.length || undefined}
      title={title}
      onClick={() => enterFolder(folder(depth))}
    >
      {name}
    </Button>
  )
  return (
    <div className="toolbar trail">
      <IconButton
        size="sm"
        title={t('trabalho.arquivos.voltar_pasta')}
        disabled={cwd === ''}
        onClick={({ currentTarget }) => {
          // At the top this button is disabled, which would lose the focus.
          if (names.length === 1) (currentTarget.nextElementSibling as HTMLElement).focus()
          // Goes up by dropping the last name, so "sub-01/anat" leads to "sub-01". When only one
          // name is left, the focus has already moved to the next element, the project's crumb.
          enterFolder(folder(names.length - 1))
        }}
      >
        ↑
      </IconButton>
      {crumb(name, 0, rootPath)}
      {names.map((name, i) => (
        <Fragment key={folder(i + 1)}>
          <span className="faint">/</span>
          {crumb(name, i + 1, name)}
        </Fragment>
      ))}
      <span className="spacer" />
      <IconButton
        size="sm"
        title={t('trabalho.arquivos.mostrar_pasta')}
        onClick={() => showInFolder(rootPath)}
      >
        📁
      </IconButton>
      <IconButton
        size="sm"
        title={t('trabalho.arquivos.selecionar_visiveis')}
        disabled={!hasFiles}
        onClick={selectAllVisible}
      >
        ☑
      </IconButton>
      <IconButton size="sm" title={t('trabalho.arquivos.reler')} onClick={reloadTree}>
        ⟳
      </IconButton>
    </div>
  )
}

/** What can be done with the selection, or how to make one. */
function Chosen() {
  const { t, tn } = useI18n()
  // Selecting the whole collection redraws this bar at each change of it, which the count and the
  // total size need.
  const selection = useFiles((state) => state.selection)
  if (selection.size === 0)
    return (
      <div className="toolbar chosen dim">
        <span>{t('trabalho.arquivos.dica_clique')}</span>
        <kbd>Ctrl</kbd>
        <kbd>⌘</kbd>
        <span>{t('trabalho.arquivos.dica_somar')}</span>
        <kbd>Shift</kbd>
        <span>{t('trabalho.arquivos.dica_intervalo')}</span>
        <kbd>Enter</kbd>
        <span>{t('trabalho.arquivos.dica_abre')}</span>
      </div>
    )
  // Keeps the order in which the selection yields its files, and both actions receive them in that
  // order.
  const files = [...selection.values()]
  return (
    <div className="toolbar chosen">
      <b>{tn('trabalho.arquivos.selecionados', files.length)}</b>
      <span className="dim">({fileSize(files.reduce((sum, { size }) => sum + size, 0))})</span>
      <span className="spacer" />
      <Button size="sm" variant="primary" onClick={() => openInViewer(files)}>
        {t('trabalho.acao.abrir_visualizador')}
      </Button>
      <Button size="sm" onClick={() => analyzeInR(files)}>
        {t('trabalho.acao.analisar_r')}
      </Button>
      <Button
        size="sm"
        variant="subtle"
        onClick={({ currentTarget }) => {
          // This button goes with the selection; the focus goes back to where that was made.
          const tree = currentTarget.closest('[role=tabpanel]')!.querySelector('[role=tree]')
          // Looks for the one place in the tree that the Tab key can reach. If there is no tree or
          // no such row, the focus is left alone. Without preventScroll the list could jump to
          // that row.
          tree?.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })
          // Comes last, because an empty selection replaces this bar, and with it the button from
          // which the search above starts.
          clearSelection()
        }}
      >
        {t('trabalho.acao.limpar_selecao')}
      </Button>
    </div>
  )
}
