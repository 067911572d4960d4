import { memo, useState } from 'react'
import type { Project } from '../../shared/workspace'
import {
  Alert,
  Button,
  classes,
  dateTime,
  IconButton,
  Loading,
  number,
  relativeTime,
  SearchInput,
  shortPath,
  Tag,
  useI18n,
} from '../shell'
import { showInFolder } from './actions'
import { searchable } from './entries'
import { handleImport, loadProjects, selectedProject, selectProject, useProjects } from './projects'

/** So few are seen at a glance. */
const UNFILTERED_PROJECTS = 6

interface ProjectColumnProps {
  onNew: () => void
  onRemove: (project: Project) => void
}

export function ProjectColumn({ onNew, onRemove }: ProjectColumnProps) {
  const { t } = useI18n()
  const { projects, projectsLoading, projectsError, busy } = useProjects()
  const selected = useProjects(selectedProject)
  const [projectQuery, setProjectQuery] = useState('')
  const query = searchable(projectQuery.trim())
  const shown = projects.filter(
    ({ name, rootPath }) => searchable(name).includes(query) || searchable(rootPath).includes(query),
  )
  const hint =
    projectsLoading || projectsError
      ? null
      : projects.length === 0
        ? t('trabalho.projetos.vazio')
        : shown.length === 0 && t('trabalho.projetos.sem_filtro')

  return (
    <section>
      <div className="head">
        <h2>{t('trabalho.projetos.titulo')}</h2>
        <span className="faint small">{number(projects.length)}</span>
      </div>
      <div className="above">
        <Button size="sm" icon="📂" disabled={busy} onClick={handleImport}>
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

interface ProjectRowProps {
  project: Project
  selected: boolean
  onRemove: (project: Project) => void
}

const ProjectRow = memo(function ProjectRow({ project, selected, onRemove }: ProjectRowProps) {
  const { t } = useI18n()
  const { id, name, rootPath, isBids, datasetId, updatedAt } = project
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the button in it
    <li
      className={classes('item project', selected && 'active')}
      title={rootPath}
      // While the mouse button goes up again, the files are already being read.
      onMouseDown={() => selectProject(id)}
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
          {relativeTime(updatedAt)}
        </Tag>
      </span>
    </li>
  )
})
