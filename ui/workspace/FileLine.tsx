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
      <Name name={file.name} />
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

/** A long name, and its end, which tells it from its neighbours: "_desc-preproc_bold.nii.gz". */
const LONG_NAME = /^(.{16,})([_ .][\u0020-\u024f]{19,39})$/su

/** The name, cut in its middle when it has no room. */
function Name({ name }: { name: string }) {
  const [, start, end] = LONG_NAME.exec(name) ?? []
  if (!end) return <span className="name cut">{name}</span>
  return (
    <span className="name ends">
      <span className="cut">{start}</span>
      <span>{end}</span>
    </span>
  )
}

export function tooltipOf({ path, kind, size }: FileEntry): string {
  return `${path}\n${rotuloTipo(kind)} · ${fileSize(size)}`
}
