import { memo, useEffect, useState } from 'react'
import type { BidsDataset, BidsSession, BidsSubject, FileEntry, Project } from '../../shared/workspace'
import {
  Alert,
  Button,
  DataTable,
  Empty,
  Icon,
  IconButton,
  Loading,
  navigate,
  number,
  ROUTES,
  Section,
  Tag,
  Tree,
  TreeGroup,
  TreeItem,
  useI18n,
} from '../shell'
import { analyzeInR, openInViewer } from './actions'
import {
  cancelBidsScan,
  filesOf,
  type Group,
  groupByModality,
  modalityLabel,
  modalityTag,
  rescanBids,
  scanWhileShown,
  sessionsOf,
  showMoreSubjects,
  toggleSubject,
  useBids,
} from './bids'
import { bidsLabels } from './entries'
import { FileLine, tooltipOf } from './FileLine'

/** Files of a group shown at first, and added by each request for more. */
const FILES_PER_MODALITY = 40
const TABLE_HEIGHT = 320

/** What the dataset in a project's folder holds. */
export function BidsTab({ project }: { project: Project | null }) {
  const { t } = useI18n()
  if (!project)
    return (
      <Empty title={t('trabalho.arquivos.escolha_projeto')}>{t('trabalho.bids.escolha_projeto_texto')}</Empty>
    )
  return <Dataset key={project.id} project={project} />
}

function Dataset({ project: { name, rootPath } }: { project: Project }) {
  const { t } = useI18n()
  const dataset = useBids(({ bidsCache }) => bidsCache.get(rootPath))
  const { bidsLoading, bidsError, bidsCanceled } = useBids()
  useEffect(() => scanWhileShown(rootPath), [rootPath])
  const rescan = () => rescanBids(rootPath)

  if (bidsLoading)
    return (
      <div className="dataset scroll">
        <Section title={t('trabalho.bids.lendo_titulo')}>
          <p className="dim small">
            {t('trabalho.bids.percorrendo')} <span className="mono">{rootPath}</span>.{' '}
            {t('trabalho.bids.varredura_demora')}
          </p>
          <div className="scanning">
            <Loading text={t('trabalho.bids.varredura_andamento')} />
            <Button size="sm" onClick={cancelBidsScan}>
              {t('trabalho.bids.cancelar_varredura')}
            </Button>
          </div>
        </Section>
      </div>
    )
  if (dataset) return <DatasetView dataset={dataset} projectName={name} onRescan={rescan} />
  if (bidsCanceled)
    return (
      <div className="dataset scroll">
        <Alert
          title={t('trabalho.bids.cancelada_titulo')}
          action={
            <Button variant="primary" size="sm" onClick={rescan}>
              {t('trabalho.bids.examinar_de_novo')}
            </Button>
          }
        >
          {t('trabalho.bids.cancelada_texto')}
        </Alert>
      </div>
    )
  if (bidsError)
    return (
      <div className="dataset scroll">
        <Alert kind="error" title={t('trabalho.bids.erro_titulo')} onRetry={rescan}>
          {bidsError}
        </Alert>
      </div>
    )
  return (
    <Empty
      title={t('trabalho.bids.nao_lida_titulo')}
      action={
        <Button variant="primary" onClick={rescan}>
          {t('trabalho.bids.examinar')}
        </Button>
      }
    >
      {t('trabalho.bids.nao_lida_antes')} <span className="mono">dataset_description.json</span>{' '}
      {t('trabalho.bids.nao_lida_depois')}
    </Empty>
  )
}

interface DatasetViewProps {
  dataset: BidsDataset
  projectName: string
  onRescan: () => void
}

function DatasetView({ dataset, projectName, onRescan }: DatasetViewProps) {
  const { t } = useI18n()
  const { name, rootPath, bidsVersion, authors, modalities, subjects, fileCount } = dataset
  const figures = [
    [subjects.length, t('trabalho.bids.stat_sujeitos')],
    [subjects.reduce((sum, subject) => sum + sessionsOf(subject), 0), t('trabalho.bids.stat_sessoes')],
    [modalities.length, t('trabalho.bids.stat_modalidades')],
    [fileCount, t('trabalho.bids.stat_arquivos')],
  ] as const
  return (
    <div className="dataset scroll">
      <header>
        <h2>{name ?? projectName}</h2>
        <Button size="sm" variant="ghost" onClick={onRescan}>
          {t('trabalho.bids.reexaminar')}
        </Button>
        <span className="mono dim cut start" title={rootPath}>
          <bdi>{rootPath}</bdi>
        </span>
        <div className="tags">
          {bidsVersion ? (
            <Tag>BIDS {bidsVersion}</Tag>
          ) : (
            <Tag variant="warn">{t('trabalho.bids.versao_ausente')}</Tag>
          )}
          {modalities.map((key) => (
            <Tag key={key} variant="mod" title={modalityLabel(key)}>
              {key}
            </Tag>
          ))}
        </div>
        <p className="small dim">
          <b>{t('trabalho.bids.autores')}</b> {authors?.join('; ') || t('trabalho.bids.autores_ausentes')}
        </p>
      </header>
      {dataset.truncated && (
        <Alert kind="warning" title={t('trabalho.bids.em_parte_titulo')}>
          {t('trabalho.bids.em_parte_texto')}
        </Alert>
      )}
      <div className="band">
        {figures.map(([value, label]) => (
          <div key={label} className="figure">
            <b>{number(value)}</b>
            <span>{label}</span>
          </div>
        ))}
      </div>
      <Participants table={dataset.participantsTsv} />
      <Subjects subjects={subjects} />
    </div>
  )
}

function Participants({ table }: { table: BidsDataset['participantsTsv'] }) {
  const { t, tn } = useI18n()
  const size = table && [
    tn('trabalho.bids.linhas', table.totalRows),
    tn('trabalho.bids.colunas', table.columns.length),
  ]
  return (
    <Section
      title={t('trabalho.bids.participantes')}
      aside={size && <span className="faint small">{size.join(' · ')}</span>}
    >
      {table && table.rows.length > 0 ? (
        <>
          <DataTable columns={table.columns} rows={table.rows} maxHeight={TABLE_HEIGHT} />
          {table.totalRows > table.rows.length && (
            <p className="faint small">
              {t('trabalho.bids.primeiras_linhas', {
                mostradas: number(table.rows.length),
                total: number(table.totalRows),
              })}
            </p>
          )}
          {table.truncated && <Alert kind="warning">{t('trabalho.bids.tabela_em_parte')}</Alert>}
          <p className="dim small">
            {t('trabalho.bids.coorte')}{' '}
            <Button size="sm" variant="ghost" onClick={() => navigate(ROUTES.cohorts)}>
              {t('trabalho.bids.ir_coortes')}
            </Button>
          </p>
        </>
      ) : (
        <p className="dim small">
          {t('trabalho.bids.sem_participants_antes')} <span className="mono">participants.tsv</span>{' '}
          {t('trabalho.bids.sem_participants_depois')}
        </p>
      )}
    </Section>
  )
}

function Subjects({ subjects }: { subjects: BidsSubject[] }) {
  const { t, tn } = useI18n()
  const openSubjects = useBids((state) => state.openSubjects)
  const subjectLimit = useBids((state) => state.subjectLimit)
  const left = subjects.length - subjectLimit
  return (
    <Section
      title={t('trabalho.bids.sujeitos_sessoes')}
      aside={<span className="faint small">{tn('trabalho.bids.sujeitos', subjects.length)}</span>}
    >
      {subjects.length > 0 ? (
        <Tree
          label={t('trabalho.bids.sujeitos_sessoes')}
          note={
            left > 0 && (
              <Button size="sm" variant="subtle" onClick={showMoreSubjects}>
                {t('trabalho.bids.mais_sujeitos', { restantes: number(left) })}
              </Button>
            )
          }
        >
          {subjects.slice(0, subjectLimit).map((subject) => (
            <Subject key={subject.id} subject={subject} open={openSubjects.has(subject.id)} />
          ))}
        </Tree>
      ) : (
        <p className="dim small">
          {t('trabalho.bids.sem_sub_antes')} <span className="mono">sub-*</span>{' '}
          {t('trabalho.bids.sem_sub_depois')}
        </p>
      )}
    </Section>
  )
}

const Subject = memo(function Subject({ subject, open }: { subject: BidsSubject; open: boolean }) {
  const { tn } = useI18n()
  const sessions = sessionsOf(subject)
  const counts = [
    sessions > 0 && tn('trabalho.bids.sessoes', sessions),
    tn('trabalho.bids.arquivos', filesOf(subject)),
  ]
  return (
    <TreeItem
      open={open}
      onClick={() => toggleSubject(subject.id)}
      row={
        <>
          <span className="caret" />
          <Icon>👤</Icon>
          <b className="name">{subject.id}</b>
          <span className="faint">{counts.filter(Boolean).join(' · ')}</span>
        </>
      }
    >
      {open && (
        <TreeGroup level={1}>
          {subject.sessions.map((session) => (
            <SessionBlock key={session.id} session={session} />
          ))}
        </TreeGroup>
      )}
    </TreeItem>
  )
})

function SessionBlock({ session: { id, files } }: { session: BidsSession }) {
  const { t, tn } = useI18n()
  const name = id ?? t('trabalho.bids.sem_sessao')
  return (
    <TreeItem
      row={
        <>
          <Icon>📅</Icon>
          <b>{name}</b>
          <span className="faint count-of">{tn('trabalho.bids.arquivos', files.length)}</span>
          <IconButton
            size="sm"
            tabIndex={-1}
            title={t('trabalho.bids.analisar_arquivos_r')}
            disabled={files.length === 0}
            onClick={() => analyzeInR(files)}
          >
            ⚗️
          </IconButton>
        </>
      }
    >
      {files.length > 0 ? (
        <TreeGroup level={2}>
          {groupByModality(files).map((group) => (
            <ModalityGroup key={group.key} group={group} />
          ))}
        </TreeGroup>
      ) : (
        <p className="note">{t('trabalho.bids.sessao_vazia')}</p>
      )}
    </TreeItem>
  )
}

function ModalityGroup({ group: { key, files } }: { group: Group }) {
  const { t, tn } = useI18n()
  const [limit, setLimit] = useState(FILES_PER_MODALITY)
  const left = files.length - limit
  const label = modalityLabel(key)
  return (
    <TreeItem
      row={
        <>
          <Tag variant="mod">{modalityTag(key)}</Tag>
          <span>{label}</span>
          <span className="faint count-of">{tn('trabalho.bids.arquivos', files.length)}</span>
          <IconButton
            size="sm"
            tabIndex={-1}
            title={t('trabalho.bids.analisar_modalidade_r')}
            onClick={() => analyzeInR(files)}
          >
            ⚗️
          </IconButton>
        </>
      }
    >
      <TreeGroup level={3}>
        {files.slice(0, limit).map((file) => (
          <GroupFile key={file.path} file={file} />
        ))}
      </TreeGroup>
      {left > 0 && (
        <p className="note">
          <Button size="sm" variant="subtle" onClick={() => setLimit(limit + FILES_PER_MODALITY)}>
            {t('trabalho.bids.mostrar_mais', {
              quantidade: number(Math.min(FILES_PER_MODALITY, left)),
              total: number(left),
            })}
          </Button>
        </p>
      )}
    </TreeItem>
  )
}

const GroupFile = memo(function GroupFile({ file }: { file: FileEntry }) {
  const labels = bidsLabels(file.bids).filter(({ isModality }) => !isModality)
  return (
    <TreeItem
      title={tooltipOf(file)}
      onDoubleClick={() => openInViewer([file])}
      row={<FileLine file={file} labels={labels.slice(0, 3)} />}
    />
  )
})
