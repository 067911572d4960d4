/*
 * Lists the projects, with buttons to import or create one and a filter by name or folder. The
 * projects, the selection and the loading state come from the projects store; only the filter text
 * is kept here. Choosing a row tells the store, while creating and removing are handed to the
 * parent through callbacks. A layout effect looks after the focus whenever the list changes.
 */
import { memo, useLayoutEffect, useRef, useState } from 'react'
import type { Project } from '../../shared/workspace'
import {
  Ago,
  Alert,
  Button,
  classes,
  dateTime,
  IconButton,
  Loading,
  normalizeText,
  number,
  SearchInput,
  shortPath,
  Tag,
  useI18n,
} from '../shell'
import { showInFolder } from './actions'
import { handleImport, loadProjects, selectedProject, selectProject, useProjects } from './projects'

/** So few are seen at a glance. */
const UNFILTERED_PROJECTS = 6

/**
 * Neither callback is expected to answer. The column changes only when the store does.
 */
interface ProjectColumnProps {
  onNew: () => void
  onRemove: (project: Project) => void
}

export function ProjectColumn({ onNew, onRemove }: ProjectColumnProps) {
  const { t } = useI18n()
  // Called without a selector, so any change in the store redraws the column; the memoized rows
  // limit what that costs.
  const { projects, projectsLoading, projectsError, busy } = useProjects()
  // Compared with the rows by identity below, so it has to be the very object that is in the list.
  const selected = useProjects(selectedProject)
  const [projectQuery, setProjectQuery] = useState('')
  const column = useKeptFocus(projects, projectsLoading)
  // Query, names and folders pass through the same normalizing before they are compared. An empty
  // query is contained in any text, so it shows all projects.
  const query = normalizeText(projectQuery.trim())
  const shown = projects.filter(
    ({ name, rootPath }) => normalizeText(name).includes(query) || normalizeText(rootPath).includes(query),
  )
  // Stays silent while loading or after an error, which have their own display. Then no projects
  // at all comes before no match: with 8 projects and none matching, the filter's text appears. It
  // is false when there are rows to show.
  const hint =
    projectsLoading || projectsError
      ? null
      : projects.length === 0
        ? t('trabalho.projetos.vazio')
        : shown.length === 0 && t('trabalho.projetos.sem_filtro')

  return (
    <section ref={column}>
      <div className="head">
        <h2>{t('trabalho.projetos.titulo')}</h2>
        <span className="faint small">{number(projects.length)}</span>
      </div>
      <div className="above">
        <Button size="sm" icon="📂" loading={busy} onClick={handleImport}>
          {t('trabalho.acao.importar_pasta')}
        </Button>
        <Button size="sm" disabled={busy} onClick={onNew}>
          {t('trabalho.acao.nova_pasta')}
        </Button>
        {projects.length > UNFILTERED_PROJECTS && (
          <SearchInput
            value={projectQuery}
            placeholder={t('trabalho.projetos.filtrar')}
            onChange={setProjectQuery}
          />
        )}
      </div>
      <div className="scroll">
        {projectsLoading && <Loading text={t('trabalho.projetos.carregando')} />}
        {!projectsLoading && projectsError && (
          <Alert kind="error" title={t('trabalho.projetos.erro_titulo')} onRetry={loadProjects}>
            {projectsError}
          </Alert>
        )}
        {hint && <p className="faint small">{hint}</p>}
        <ul>
          {shown.map((project) => (
            <ProjectRow
              key={project.id}
              project={project}
              selected={project === selected}
              onRemove={onRemove}
            />
          ))}
        </ul>
      </div>
    </section>
  )
}

/** The focus doesn't get lost with a project that is removed, or with the button that has brought the first one. */
function useKeptFocus(projects: Project[], projectsLoading: boolean) {
  const column = useRef<HTMLElement>(null)
  // Keeps the column from taking the focus when the screen opens. It is still true when the first
  // list arrives, since the run before it saw loading, and turns false only after that.
  const isFirstList = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: at each list
  useLayoutEffect(() => {
    // When the focused element leaves the page, the browser falls back to the body. Any other
    // active element means that the person is somewhere else, and the focus must not be pulled
    // away.
    if (!isFirstList.current && document.activeElement === document.body) {
      // Prefers the button of the selected project. Without one, the column's first button takes
      // the focus, which is the one for importing.
      const selected = column.current!.querySelector<HTMLElement>('[aria-current]')
      ;(selected ?? column.current!.querySelector('button'))!.focus()
    }
    // Set after the check, so that each run judges by the state of the run before. During a later
    // loading it turns true again, and the list that follows doesn't move the focus either.
    isFirstList.current = projectsLoading
  }, [projects, projectsLoading])
  return column
}

interface ProjectRowProps {
  project: Project
  /**
   * A boolean rather than the selected project itself, so that a new selection changes this prop
   * only in the row that loses it and the row that gains it.
   */
  selected: boolean
  onRemove: (project: Project) => void
}

/**
 * The left mouse button selects on its way down, and the click then selects the same project
 * again. The click handler is still needed: Enter or Space on the inner button fires a click that
 * bubbles up to the row. The span with the actions stops both events, so showing the folder or
 * removing a project doesn't select it.
 */
const ProjectRow = memo(function ProjectRow({ project, selected, onRemove }: ProjectRowProps) {
  const { t } = useI18n()
  const { id, name, rootPath, isBids, datasetId, updatedAt } = project
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the button in it
    <li
      className={classes('item project', selected && 'active')}
      title={rootPath}
      // While the mouse button goes up again, the files are already being read.
      onMouseDown={({ button }) => button === 0 && selectProject(id)}
      onClick={() => selectProject(id)}
    >
      <button type="button" className="choose cut" aria-current={selected || undefined}>
        {name}
      </button>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the row */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <span
        className="act"
        onMouseDown={(event) => event.stopPropagation()}
        onClick={(event) => event.stopPropagation()}
      >
        <IconButton
          size="sm"
          title={t('trabalho.projeto.mostrar_pasta')}
          onClick={() => showInFolder(rootPath)}
        >
          📁
        </IconButton>
        <IconButton size="sm" title={t('trabalho.projeto.remover')} onClick={() => onRemove(project)}>
          ✕
        </IconButton>
      </span>
      <span className="small dim cut start">
        <bdi>{shortPath(rootPath, 42)}</bdi>
      </span>
      <span className="tags">
        {isBids && <Tag title={t('trabalho.projeto.bids_dica')}>BIDS</Tag>}
        {datasetId && <span className="tag mod exact">{datasetId}</span>}
        <Tag title={t('trabalho.projeto.atualizado_em', { data: dateTime(updatedAt) })}>
          <Ago iso={updatedAt} />
        </Tag>
      </span>
    </li>
  )
})
