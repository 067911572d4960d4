/*
 * Brings together the reviewer's identity, the choice of a project, and the records that can be
 * drawn from that project. The projects are fetched once when the tab appears, and the one chosen
 * is worked out anew at each render from the list and the remembered id. Both the frozen weights
 * and the provenance package follow that one project. The reviewer card stands apart and works
 * whatever becomes of the list.
 */
import { useEffect, useState } from 'react'
import type { Project } from '../../shared/workspace'
import { PacoteProveniencia, PesosCongelados } from '../rigor'
import {
  Alert,
  api,
  Button,
  Empty,
  errorMessage,
  Field,
  Loading,
  navigate,
  ROUTES,
  Section,
  Select,
  useI18n,
} from '../shell'
import { RevisorCard } from './RevisorCard'

/**
 * The state field tells which other fields exist, so a reason can be read only after a failure and
 * a list only after success.
 */
type Projects =
  { state: 'loading' } | { state: 'failed'; reason: string } | { state: 'ready'; projects: Project[] }

/** Who signs reviews, and a project's records for auditing it. */
export function RigorTab() {
  const { t } = useI18n()
  const loaded = useProjects()
  // Loading and failure both count as an empty list here, which leaves no project; the screen
  // tells them apart by the state and shows the empty notice only when the list is ready.
  const projects = loaded.state === 'ready' ? loaded.projects : []
  // Only the id is kept, not the project, so the details always come from the loaded list. Null
  // means that the person hasn't chosen yet.
  const [chosen, setChosen] = useState<string | null>(null)
  // Falls back to the first project when nothing is chosen or the id isn't found. With projects a
  // and b, null gives a and choosing b gives b; an empty list gives undefined, which disables the
  // package button.
  const project = projects.find(({ id }) => id === chosen) ?? projects[0]

  return (
    <>
      <RevisorCard />
      <Section icon="📁" title={t('config.rigor.projeto.titulo')}>
        <p className="dim">{t('config.rigor.projeto.texto')}</p>
        {loaded.state === 'loading' && <Loading text={t('config.rigor.projeto.carregando')} />}
        {loaded.state === 'failed' && (
          <Alert kind="error" title={t('config.rigor.projeto.erro')}>
            {loaded.reason}
          </Alert>
        )}
        {loaded.state === 'ready' &&
          (project ? (
            <Field hint={t('config.rigor.projeto.dica')} className="short">
              <Select
                label={t('config.rigor.projeto.aria')}
                value={project.id}
                options={projects.map(({ id, name }) => [id, name])}
                onChange={setChosen}
              />
            </Field>
          ) : (
            <Empty
              icon="📁"
              title={t('config.rigor.projeto.vazio.titulo')}
              action={
                <Button variant="primary" onClick={() => navigate(ROUTES.workspace)}>
                  {t('config.rigor.projeto.vazio.acao')}
                </Button>
              }
            >
              {t('config.rigor.projeto.vazio.texto')}
            </Empty>
          ))}
      </Section>
      <PesosCongelados projectId={project?.id ?? ''} projectName={project?.name} />
      <Section icon="📦" title={t('config.rigor.pacote.titulo')}>
        <p className="dim">{t('config.rigor.pacote.texto')}</p>
        <PacoteProveniencia
          escopo="projeto"
          id={project?.id ?? ''}
          rotulo={project?.name}
          variant="primary"
          disabled={!project}
        />
        <p className="small faint">{t('config.rigor.pacote.execucao')}</p>
      </Section>
    </>
  )
}

function useProjects(): Projects {
  const [projects, setProjects] = useState<Projects>({ state: 'loading' })
  useEffect(() => {
    // Belongs to this run of the effect. Once the cleanup has set it to false, an answer that
    // arrives late is ignored.
    let mounted = true
    const take = (answer: Projects) => mounted && setProjects(answer)
    // Success and failure are given to the same call, so each request ends in exactly one of the
    // two states. The list isn't fetched again until the tab is mounted anew.
    api.projects.list().then(
      (list) => take({ state: 'ready', projects: list }),
      (error) => take({ state: 'failed', reason: errorMessage(error) }),
    )
    return () => {
      mounted = false
    }
  }, [])
  return projects
}
