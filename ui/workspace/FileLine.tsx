import type { FileEntry } from '../../shared/workspace'
import { classes, fileSize, Icon, IconButton, kindIcon, useI18n } from '../shell'
import { openInViewer } from './actions'
import { type BidsLabel, rotuloTipo } from './entries'

/** What a file's row in a tree says. */
export function FileLine({ file, labels }: { file: FileEntry; labels: BidsLabel[] }) {
  const { t } = useI18n()
  return (
    <>
      <span className="caret" />
      {/* Beside folders, the sign for any other file would look like one of them. */}
      <Icon>{file.kind === 'unknown' ? '📄' : kindIcon(file.kind)}</Icon>
      <span className="name cut">{file.name}</span>
      <span className="tags">
        {labels.map(({ text, isModality }) => (
          <span key={text} className={classes('tag', isModality && 'mod')}>
            {text}
          </span>
        ))}
      </span>
      <span className="size">{fileSize(file.size)}</span>
      <IconButton
        size="sm"
        tabIndex={-1}
        title={t('trabalho.acao.abrir_visualizador')}
        onClick={() => openInViewer([file])}
      >
        👁
      </IconButton>
    </>
  )
}

export function tooltipOf({ path, kind, size }: FileEntry): string {
  return `${path}\n${rotuloTipo(kind)} · ${fileSize(size)}`
}
