import { useState } from 'react'
import type { JobRecord } from '../../../shared/jobs'
import type { Ecosystem, PackageStatus } from '../../../shared/runtimes'
import { installPackages, updatePackages } from '../../packages'
import { isInProgress, useJobs } from '../../runs'
import {
  Ago,
  Alert,
  api,
  Button,
  dateTime,
  Empty,
  errorMessage,
  Loading,
  openSettings,
  Section,
  Select,
  Switch,
  t,
  unwrap,
  useI18n,
  useOneAtATime,
  useStore,
} from '../../shell'
import { CompatibilitySection } from './CompatibilitySection'
import { Figure } from './Figure'
import { ImagingPackagesSection } from './ImagingPackagesSection'
import {
  ecosystemLabel,
  filterPackages,
  type Inventory,
  isMissing,
  NO_FILTER,
  packageKey,
  useInventory,
} from './inventory'
import { endingOf, OperationDialog, type OperationRun } from './OperationDialog'
import { PackageTable } from './PackageTable'
import type { RuntimeTabProps } from './RuntimeTab'

type OperationTitle = `config.pacotes.op.${'instalar_ausentes' | 'atualizar_selecionados' | 'instalar_r'}`

interface Operation {
  title: OperationTitle
  runs: OperationRun[]
}

/** Starts a run for each ecosystem and answers its id. A refusal is thrown. */
type Installer = Record<Ecosystem, (names: string[]) => Promise<string>>

const INSTALL: Installer = {
  r: installPackages,
  python: async (names) => unwrap(await api.py.install(names)).jobId,
}
const UPDATE: Installer = {
  r: updatePackages,
  python: async (names) => unwrap(await api.packages.update({ ecosystem: 'python', names })).jobId,
}

/** The packages of R and Python that analyses use, with what is missing or outdated. */
export function PackagesTab({ rInfo }: Pick<RuntimeTabProps, 'rInfo'>) {
  const { t } = useI18n()
  const { operation, starting, installations, start, close } = useOperation()
  const inventory = useInventory(installations)
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())

  const packages = inventory.packages ?? []
  const missing = packages.filter((row) => isMissing(row) && !row.optional)
  const chosen = packages.filter((row) => selected.has(packageKey(row)))
  const busy = starting || operation !== null

  return (
    <>
      {!rInfo?.available && (
        <Alert
          kind="warning"
          title={t('config.pacotes.sem_r.titulo')}
          action={
            <Button size="sm" variant="primary" onClick={() => openSettings('r')}>
              {t('config.pacotes.sem_r.acao')}
            </Button>
          }
        >
          {t('config.pacotes.sem_r.texto')}
        </Alert>
      )}
      <Section
        icon="📦"
        title={t('config.pacotes.titulo')}
        aside={
          <>
            <span className="spacer" />
            <Button
              size="sm"
              variant="subtle"
              loading={inventory.loading}
              title={t('config.pacotes.acao.recarregar_dica')}
              onClick={inventory.reload}
            >
              {t('config.pacotes.acao.recarregar')}
            </Button>
            <Button
              size="sm"
              loading={inventory.checking}
              title={t('config.pacotes.acao.verificar_dica')}
              onClick={inventory.checkUpdates}
            >
              {t('config.pacotes.acao.verificar')}
            </Button>
          </>
        }
      >
        <div className="summary">
          <Figure label={t('config.pacotes.resumo.catalogo')} value={packages.length} />
          <Figure
            label={t('config.pacotes.resumo.instalados')}
            value={packages.filter(({ installed }) => installed).length}
          />
          <Figure label={t('config.pacotes.resumo.ausentes')} value={missing.length} kind="err" />
          <Figure
            label={t('config.pacotes.resumo.com_atualizacao')}
            value={packages.filter(({ updateAvailable }) => updateAvailable).length}
            kind="warn"
          />
          <Figure label={t('config.pacotes.resumo.selecionados')} value={chosen.length} />
          <div className="actions">
            <Button
              loading={starting}
              disabled={chosen.length === 0 || busy}
              title={t('config.pacotes.acao.atualizar_dica')}
              onClick={() => start('config.pacotes.op.atualizar_selecionados', chosen, UPDATE)}
            >
              {t('config.pacotes.acao.atualizar')}
            </Button>
            <Button
              variant="primary"
              disabled={missing.length === 0 || busy}
              title={
                missing.length > 0
                  ? t('config.pacotes.acao.instalar_lista', { pacotes: namesOf(missing) })
                  : t('config.pacotes.acao.instalar_nada')
              }
              onClick={() => start('config.pacotes.op.instalar_ausentes', missing, INSTALL)}
            >
              {t('config.pacotes.acao.instalar')}
            </Button>
          </div>
        </div>
        <Unavailable inventory={inventory} withoutR={!rInfo?.available} />
        {missing.length > 0 && <MissingPackages missing={missing} />}
        <Contents inventory={inventory} selected={selected} onSelect={setSelected} />
      </Section>
      <CompatibilitySection blocked={busy} />
      <ImagingPackagesSection
        list={packages}
        starting={busy}
        onInstall={(names) =>
          start(
            'config.pacotes.op.instalar_r',
            packages.filter(({ ecosystem, name }) => ecosystem === 'r' && names.includes(name)),
            INSTALL,
          )
        }
      />
      <p className="small faint">{t('config.pacotes.nota_origem')}</p>
      {operation && (
        <OperationDialog
          title={t(operation.title)}
          description={t('config.pacotes.console.descricao')}
          stopHint={t('config.pacotes.console.interromper_dica')}
          runs={operation.runs}
          onEnd={(jobs) => {
            setSelected(new Set())
            tellEnd(operation, jobs)
          }}
          onClose={close}
        />
      )}
    </>
  )
}

/** Installs packages, one run for each ecosystem, and follows them in a dialog. */
function useOperation() {
  const [operation, setOperation] = useState<Operation | null>(null)
  const [starting, oneAtATime] = useOneAtATime()
  /** Every run that this screen has started; those whose dialog was closed go on. */
  const [started, setStarted] = useState<string[]>([])
  const installations = useJobs(
    ({ jobs }) => jobs.filter((job) => started.includes(job.id) && !isInProgress(job)).length,
  )

  const start = (title: OperationTitle, packages: PackageStatus[], installer: Installer) =>
    oneAtATime(async () => {
      const runs: OperationRun[] = []
      for (const ecosystem of ['r', 'python'] as const) {
        const names = packages.filter((row) => row.ecosystem === ecosystem).map((row) => row.name)
        if (names.length === 0) continue
        const name = ecosystemLabel(ecosystem)
        try {
          runs.push({ id: await installer[ecosystem](names), name })
        } catch (error) {
          const told = t('config.pacotes.op.nao_iniciou', { linguagem: name })
          useStore.getState().toast({ kind: 'error', title: told, message: errorMessage(error) })
          break
        }
      }
      if (runs.length === 0) return
      setStarted((before) => [...before, ...runs.map(({ id }) => id)])
      setOperation({ title, runs })
    })

  return { operation, starting, installations, start, close: () => setOperation(null) }
}

const ENDINGS = {
  succeeded: ['success', 'config.pacotes.op.concluida'],
  failed: ['error', 'config.pacotes.op.falhou'],
  canceled: ['warning', 'config.pacotes.op.interrompida'],
} as const

function tellEnd({ title }: Operation, jobs: JobRecord[]) {
  const [kind, ending] = ENDINGS[endingOf(jobs)]
  useStore.getState().toast({
    kind,
    title: t(`${ending}_titulo`, { operacao: t(title) }),
    message: t(`${ending}_msg`),
  })
}

function namesOf(packages: PackageStatus[]) {
  return packages.map(({ name }) => name).join(', ')
}

function MissingPackages({ missing }: { missing: PackageStatus[] }) {
  const { t, tn } = useI18n()
  return (
    <Alert kind="warning" title={tn('config.pacotes.bloqueio.contagem', missing.length)}>
      <span className="mono">{namesOf(missing)}</span>. {t('config.pacotes.bloqueio.texto')}
    </Alert>
  )
}

/** What could not be asked: an index for the published versions, or R and Python for the installed ones. */
function Unavailable({ inventory, withoutR }: { inventory: Inventory; withoutR: boolean }) {
  const { t } = useI18n()
  const sources = (['r', 'python'] as const).flatMap((ecosystem) => {
    if (ecosystem === 'r' && withoutR) return [] // told already
    const unread = inventory.packages?.find((row) => row.ecosystem === ecosystem && row.error)
    const reason = unread?.error ?? inventory.unavailable.find((row) => row.ecosystem === ecosystem)?.reason
    return reason ? [{ ecosystem, reason }] : []
  })
  if (sources.length === 0) return null
  return (
    <Alert kind="warning" title={t('config.pacotes.incompleta.titulo')}>
      <ul>
        {sources.map(({ ecosystem, reason }) => (
          <li key={ecosystem}>
            <strong>{ecosystemLabel(ecosystem)}</strong> — {reason}
          </li>
        ))}
      </ul>
      {t('config.pacotes.incompleta.nota')}
    </Alert>
  )
}

interface ContentsProps {
  inventory: ReturnType<typeof useInventory>
  selected: ReadonlySet<string>
  onSelect: (selected: ReadonlySet<string>) => void
}

function Contents({ inventory, selected, onSelect }: ContentsProps) {
  const { t } = useI18n()
  const [filter, setFilter] = useState(NO_FILTER)
  const { packages, error, loading, reload, checkedAt } = inventory
  if (error)
    return (
      <Alert kind="error" title={t('config.pacotes.lista_erro')} onRetry={reload}>
        {error}
      </Alert>
    )
  if (!packages) return loading && <Loading text={t('config.pacotes.consultando')} />
  const shown = filterPackages(packages, filter)
  return (
    <>
      <div className="filters">
        <Select
          size="sm"
          label={t('config.pacotes.filtro.aria')}
          value={filter.ecosystem}
          options={[
            ['todos', t('config.pacotes.filtro.todos')],
            ['r', 'R'],
            ['python', 'Python'],
          ]}
          onChange={(ecosystem) => setFilter({ ...filter, ecosystem })}
        />
        <Switch
          checked={filter.onlyMissing}
          label={t('config.pacotes.filtro.ausentes')}
          onChange={(onlyMissing) => setFilter({ ...filter, onlyMissing })}
        />
        <Switch
          checked={filter.onlyUpdatable}
          label={t('config.pacotes.filtro.atualizaveis')}
          onChange={(onlyUpdatable) => setFilter({ ...filter, onlyUpdatable })}
        />
        <span className="spacer" />
        <span className="faint">
          {checkedAt ? (
            <>
              {t('config.pacotes.ultima_verificacao', { quando: dateTime(checkedAt) })} (
              <Ago iso={checkedAt} />)
            </>
          ) : (
            t('config.pacotes.sem_verificacao')
          )}
        </span>
      </div>
      {shown.length > 0 ? (
        <PackageTable packages={shown} selected={selected} onSelect={onSelect} />
      ) : (
        <Empty
          icon="📦"
          title={t('config.pacotes.vazio.filtro_titulo')}
          action={<Button onClick={() => setFilter(NO_FILTER)}>{t('config.pacotes.vazio.ver_todos')}</Button>}
        >
          {t('config.pacotes.vazio.filtro_texto')}
        </Empty>
      )}
    </>
  )
}
