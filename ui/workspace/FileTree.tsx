/*
 * Draws the visible part of the file tree, as already filtered and nested by the files store. Each
 * level is cut into blocks of rows that are built only when their block asks for them, and an open
 * folder draws its own level in the same way, one step deeper. Clicks go back to the store, which
 * hands down a new tree. Rows are memoized, so unchanged ones are skipped.
 */
import { type CSSProperties, memo, useLayoutEffect, useRef } from 'react'
import { Alert, Icon, IconButton, Loading, Tree, TreeBlock, TreeGroup, TreeItem, useI18n } from '../shell'
import { openInViewer } from './actions'
import { FileLine, tooltipOf } from './FileLine'
import {
  clickFile,
  enterFolder,
  type TreeEntry,
  toggleFolder,
  useFiles,
  type VisibleLevel,
  type VisibleNode,
  type VisibleTree,
} from './files'

/**
 * Nodes per block, not rows: an open folder counts as one node here but brings the rows below it
 * along. A level of 95 nodes makes ten blocks, the last with five.
 */
const BLOCK = 10
/** As many as a window shows at once. */
const FIRST_ROWS = 30

/** The folder at the root, with the folders that are open below it. */
export function FileTree({ tree: { root, filesQuery } }: { tree: VisibleTree }) {
  const { t } = useI18n()
  const area = useRef<HTMLDivElement>(null)
  // What a filter finds is read from the top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as said
  useLayoutEffect(() => {
    // As a layout effect this runs before the browser paints, so the new rows are never seen at
    // the old scroll position. It depends on the filter alone, so opening a folder leaves the
    // position as it is.
    area.current!.scrollTop = 0
  }, [filesQuery])
  return (
    <div ref={area} className="scroll">
      <Tree label={t('trabalho.arquivos.arvore_rotulo')} multiselectable note={<LevelNote level={root} />}>
        {rowsOf(root, 0, filesQuery)}
      </Tree>
    </div>
  )
}

/** @param filter With another one, only what is in sight is drawn again. */
function rowsOf({ nodes }: VisibleLevel, depth: number, filter = '') {
  // Null rather than an empty list, so that a folder without visible nodes draws no group around
  // nothing.
  if (nodes.length === 0) return null
  const blocks = []
  for (let start = 0; start < nodes.length; start += BLOCK) {
    const block = nodes.slice(start, start + BLOCK)
    // Counts each node and whatever is open below it, so that the block's size is known without
    // building its rows. Ten nodes, one of them a folder with 40 visible rows, give 50.
    const rows = block.reduce((sum, { children }) => sum + 1 + (children?.rows ?? 0), 0)
    // With 30 first rows, the blocks starting at 0, 10 and 20 are marked as first, in each level
    // anew. The filter is part of the key, so another filter mounts the root's blocks afresh;
    // nested levels are called without it and keep their keys.
    blocks.push(
      <TreeBlock key={`${start} ${filter}`} rows={rows} first={start < FIRST_ROWS}>
        {() =>
          block.map(({ entry, open, children }) =>
            entry.dir ? (
              <FolderRow key={entry.rel} entry={entry} open={open} level={children} depth={depth} />
            ) : (
              <FileRow key={entry.rel} entry={entry} />
            ),
          )
        }
      </TreeBlock>,
    )
  }
  return blocks
}

/** What a folder has to say beside its rows, or in place of them. */
function LevelNote({ level: { nodes, total, truncated, loading, error } }: { level: VisibleLevel }) {
  const { t, tn } = useI18n()
  // Loading wins over an error, and an error over the texts about the content.
  if (loading) return <Loading text={t('trabalho.arvore.lendo')} />
  if (error)
    return (
      <Alert kind="error" title={t('trabalho.arvore.erro_titulo')}>
        {error}
      </Alert>
    )
  // Without nodes, the total tells the cases apart: 12 entries and none visible means that the
  // filter hid them, while 0 means an empty folder. With nodes and nothing truncated this is
  // false, which React doesn't draw.
  const text =
    nodes.length === 0
      ? t(total > 0 ? 'trabalho.arvore.sem_filtro' : 'trabalho.arvore.pasta_vazia')
      : truncated > 0 && tn('trabalho.arvore.nao_exibidos', truncated)
  return text && <p className="note">{text}</p>
}

interface FolderRowProps {
  entry: TreeEntry
  open: boolean
  level: VisibleNode['children']
  depth: number
}

/**
 * Calls rowsOf for its own level, which may hold further folder rows, so the nesting follows the
 * data. The root's folders have depth 0 and their content is drawn with 1. Without a level there
 * is neither a group nor a note.
 */
const FolderRow = memo(function FolderRow({ entry, open, level, depth }: FolderRowProps) {
  const { t } = useI18n()
  const { file, rel } = entry
  const rows = level && rowsOf(level, depth + 1)
  return (
    <TreeItem
      title={file.path}
      open={open}
      row={
        <>
          <span className="caret" />
          <Icon>📁</Icon>
          <span className="name cut">{file.name}</span>
          <IconButton
            size="sm"
            tabIndex={-1}
            title={t('trabalho.arvore.abrir_pasta_trilha')}
            onClick={() => enterFolder(rel)}
          >
            ↳
          </IconButton>
        </>
      }
      // The second press of a double click must not close what the first has opened.
      onClick={({ detail }) => detail > 1 || toggleFolder(rel)}
      onDoubleClick={() => enterFolder(rel)}
    >
      {rows && <TreeGroup level={depth + 1}>{rows}</TreeGroup>}
      {level && (
        <div className="below" style={{ '--level': depth + 1 } as CSSProperties}>
          <LevelNote level={level} />
        </div>
      )}
    </TreeItem>
  )
})

/**
 * The selector answers a boolean, so a change in the selection redraws only the rows that enter or
 * leave it. A double click runs the click handler for each of its presses before the file is
 * opened.
 */
const FileRow = memo(function FileRow({ entry: { file, labels } }: { entry: TreeEntry }) {
  const selected = useFiles(({ selection }) => selection.has(file.path))
  return (
    <TreeItem
      title={tooltipOf(file)}
      selected={selected}
      row={<FileLine file={file} labels={labels} />}
      onClick={(event) => clickFile(file, event)}
      onDoubleClick={() => openInViewer([file])}
    />
  )
})
