/*
 * Lays out the workspace screen: a column of projects of adjustable width beside the tabs of the
 * selected one, with the dialogs on top. What is drawn comes from stores that outlive the
 * component, so mounting fills them and unmounting empties them. A change of selection starts a
 * new file tree before the tabs are painted. Parameters in the route can also choose a project,
 * open the new-project dialog or begin an import.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import type { Project } from '../../shared/workspace'
import { isRunning, reloadDownloads, useDownloads } from '../downloads'
import {
  Button,
  Empty,
  forgetParams,
  IconButton,
  type Route,
  Splitter,
  shortPath,
  type TabItem,
  Tabs,
  useI18n,
  useRoute,
  useStore,
} from '../shell'
import { BidsTab } from './BidsTab'
import { closeDataset, forgetScans } from './bids'
import { DownloadsTab } from './DownloadsTab'
import { FilesTab } from './FilesTab'
import { forgetFiles, startTree } from './files'
import { NewProjectDialog } from './NewProjectDialog'
import { ProjectColumn } from './ProjectColumn'
import {
  followSelection,
  forgetProjects,
  handleImport,
  loadProjects,
  selectedProject,
  showProject,
  useProjects,
  type WorkspaceTab,
} from './projects'
import { RemoveDialog } from './RemoveDialog'
import './workspace.css'

/**
 * Pixels. A drag is added to the current width and then held within these bounds: from 300, +200
 * gives 420 and -100 gives 240.
 */
const LEFT_MIN = 240
const LEFT_MAX = 420
const LEFT_DEFAULT = 300

/** The researcher's own data: registered folders, their files, and what was downloaded. */
export function WorkspaceView() {
  const [leftWidth, setLeftWidth] = useState(LEFT_DEFAULT)
  const [newOpen, setNewOpen] = useState(false)
  // The project doubles as the dialog's open state: null means that nothing is to be removed.
  const [removeTarget, setRemoveTarget] = useState<Project | null>(null)
  const openNewModal = () => setNewOpen(true)
  useLifeOfScreen()
  useArrival(openNewModal)

  return (
    <>
      <Bar />
      <div
        className="workspace side-by-side"
        style={{ gridTemplateColumns: `${leftWidth}px 5px minmax(0, 1fr)` }}
      >
        <ProjectColumn onNew={openNewModal} onRemove={setRemoveTarget} />
        <Splitter
          direction="col"
          onResize={(pixels) =>
            setLeftWidth((before) => Math.min(LEFT_MAX, Math.max(LEFT_MIN, before + pixels)))
          }
        />
        <section className="panel">
          <ProjectTabs onNew={openNewModal} />
        </section>
      </div>
      {newOpen && <NewProjectDialog onClose={() => setNewOpen(false)} />}
      <RemoveDialog target={removeTarget} onClose={() => setRemoveTarget(null)} />
    </>
  )
}

/** What the screen knows begins and ends with it. */
function useLifeOfScreen() {
  // Hears of another project before what is drawn does: its files are on their way meanwhile, and no project is seen
  // with another one's.
  useLayoutEffect(() => {
    // `followSelection` also calls back at once, before any list has been read, so the first tree
    // is usually started with null and asks the back end for nothing.
    const unfollow = followSelection((id) => {
      startTree(id)
      closeDataset()
    })
    loadProjects()
    reloadDownloads()
    return () => {
      // Must come first: `forgetProjects` empties the list, which turns the selected id into null,
      // and a listener still attached would start one more tree for it.
      unfollow()
      // Keeps `selectedId`, so coming back to the screen finds the same project again if the list
      // still holds it.
      forgetProjects()
      forgetFiles()
      forgetScans()
    }
  }, [])
}

/**
 * Kept outside the component, so mounting the screen again with the same route object doesn't
 * repeat the request. Routes are compared by identity, not by content.
 */
let handled: Route | null = null

/** Does once what the address asks for. */
function useArrival(openNewModal: () => void) {
  const route = useRoute()
  // Has no dependency list and so runs after every render; the check against `handled` is what
  // limits it to once per route.
  useEffect(() => {
    const { projeto, acao } = route.params
    if (route === handled || !(projeto || acao)) return
    // Set before the actions below, since they change state and may bring another render with the
    // same route.
    handled = route
    forgetParams()
    // Independent of `acao`: a route with both gets its project shown and its action done.
    if (projeto) showProject(projeto)
    if (acao === 'novo-projeto') openNewModal()
    else if (acao === 'importar-bids') handleImport()
  })
}

function Bar() {
  const { t } = useI18n()
  const workspacePath = useStore(({ settings }) => settings?.workspacePath)
  // Falsy until the settings hold a folder; the `filter` below then drops it, so no separator is
  // left dangling.
  const place = workspacePath && t('trabalho.pasta_de_trabalho', { caminho: shortPath(workspacePath, 56) })
  return (
    <div className="toolbar">
      <h2>{t('trabalho.titulo')}</h2>
      <span className="faint small cut" title={workspacePath}>
        {[t('trabalho.subtitulo'), place].filter(Boolean).join(' · ')}
      </span>
      <span className="spacer" />
      <IconButton size="sm" title={t('trabalho.acao.recarregar')} onClick={loadProjects}>
        ⟳
      </IconButton>
    </div>
  )
}

function NoProjects({ onNew }: { onNew: () => void }) {
  const { t } = useI18n()
  const workspacePath = useStore(({ settings }) => settings?.workspacePath)
  const complemento = workspacePath
    ? t('trabalho.vazio.dentro_da_pasta', { caminho: shortPath(workspacePath, 46) })
    : ''
  return (
    <Empty
      title={t('trabalho.vazio.titulo')}
      action={
        <>
          <Button variant="primary" icon="📂" onClick={handleImport}>
            {t('trabalho.acao.importar_pasta')}
          </Button>
          <Button onClick={onNew}>{t('trabalho.acao.nova_pasta')}</Button>
        </>
      }
    >
      {t('trabalho.vazio.texto', { complemento })}
    </Empty>
  )
}

function ProjectTabs({ onNew }: { onNew: () => void }) {
  const { t } = useI18n()
  const { projectsLoading, projectsError } = useProjects()
  // The selector returns an element of the list or null, never a fresh object, so its result stays
  // the same while list and selection do.
  const project = useProjects(selectedProject)
  const tab = useProjects((state) => state.tab)
  const running = useDownloads(({ downloads }) => downloads.filter(isRunning).length)
  // The BIDS tab exists only for a BIDS project. `settle` in projects.ts moves `tab` back to
  // 'arquivos' when the selection changes to a project without it, so the active tab is still
  // among these.
  const tabs: TabItem<WorkspaceTab>[] = [
    { id: 'arquivos', label: t('trabalho.aba.arquivos') },
    ...(project?.isBids ? [{ id: 'bids' as const, label: t('trabalho.aba.bids') }] : []),
    { id: 'downloads', label: t('trabalho.aba.downloads'), badge: running },
  ]
  return (
    <Tabs
      tabs={tabs}
      active={tab}
      label={t('trabalho.titulo')}
      onChange={(tab) => useProjects.setState({ tab })}
    >
      {tab === 'arquivos' &&
        (project || projectsLoading ? (
          <FilesTab project={project} />
        ) : (
          // Beside a list that couldn't be read, nobody is asked for data that may be in it.
          !projectsError && <NoProjects onNew={onNew} />
        ))}
      {tab === 'bids' && <BidsTab project={project} />}
      {tab === 'downloads' && <DownloadsTab />}
    </Tabs>
  )
}
