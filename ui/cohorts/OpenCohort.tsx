import { useMemo } from 'react'
import type { Cohort } from '../../shared/cohorts'
import { reloadJobs, useJobs } from '../runs'
import { Alert, Empty, IconButton, Loading, type TabItem, Tabs, useI18n } from '../shell'
import { type Gravar, gravar, useCohorts } from './cohorts'
import { ExclusionsPanel } from './ExclusionsPanel'
import { PainelDicionario } from './PainelDicionario'
import { PainelParticipantes } from './PainelParticipantes'
import { ResumoDaCoorte } from './ResumoDaCoorte'
import { filasParaRevisar, PainelRevisaoCega } from './review'
import { TablePanel } from './TablePanel'

export type Aba = 'participantes' | 'revisao' | 'exclusoes' | 'dicionario' | 'tabela'

interface OpenCohortProps {
  aba: Aba
  onAba: (aba: Aba) => void
}

/** The cohort that is open, and all that can be done with it. */
export function OpenCohort({ aba, onAba }: OpenCohortProps) {
  const { t } = useI18n()
  const reading = useCohorts((state) => state.coorte)
  const coorte = reading?.state === 'read' ? reading.data : null
  const queues = useJobs(({ jobs }) => (coorte ? filasParaRevisar(jobs, coorte.projectId).length : 0))
  if (reading?.state === 'reading') return <Loading />
  if (!coorte) return <Empty icon="👥" title={t('coorte.vazio.escolha')} />

  const tabs: TabItem<Aba>[] = [
    { id: 'participantes', label: t('coorte.aba.participantes') },
    { id: 'revisao', label: t('coorte.aba.revisao'), badge: queues },
    {
      id: 'exclusoes',
      label: t('coorte.aba.exclusoes'),
      badge: coorte.exclusoes.filter(({ ativa }) => ativa).length,
    },
    { id: 'dicionario', label: t('coorte.aba.dicionario'), badge: coorte.dicionario.length },
    { id: 'tabela', label: t('coorte.aba.tabela') },
  ]
  const onGravar: Gravar = (mudanca) => gravar(coorte, mudanca)
  return (
    <>
      <ResumoDaCoorte coorte={coorte} />
      <Reservations id={coorte.id} />
      <Tabs tabs={tabs} active={aba} label={coorte.nome} onChange={onAba}>
        {aba === 'participantes' && <PainelParticipantes coorte={coorte} />}
        {aba === 'revisao' && <BlindReview coorte={coorte} />}
        {aba === 'exclusoes' && <ExclusionsPanel coorte={coorte} onGravar={onGravar} />}
        {aba === 'dicionario' && <PainelDicionario coorte={coorte} onGravar={onGravar} />}
        {aba === 'tabela' && <TablePanel coorte={coorte} onGravar={onGravar} />}
      </Tabs>
    </>
  )
}

function BlindReview({ coorte: { projectId } }: { coorte: Cohort }) {
  const jobs = useJobs((state) => state.jobs)
  const filas = useMemo(() => filasParaRevisar(jobs, projectId), [jobs, projectId])
  return <PainelRevisaoCega filas={filas} carregando={false} erro={null} aoAtualizar={reloadJobs} />
}

/** What the build had to leave out, until somebody has read it. */
function Reservations({ id }: { id: string }) {
  const { t, tn } = useI18n()
  const ressalvas = useCohorts((state) => state.ressalvas)
  if (ressalvas?.id !== id) return null
  return (
    <Alert
      kind="warning"
      title={tn('coorte.montar.ressalvas', ressalvas.avisos.length)}
      action={
        <IconButton
          size="sm"
          title={t('acao.fechar')}
          onClick={() => useCohorts.setState({ ressalvas: null })}
        >
          ✕
        </IconButton>
      }
    >
      <ul>
        {ressalvas.avisos.map((aviso) => (
          <li key={aviso}>{aviso}</li>
        ))}
      </ul>
    </Alert>
  )
}
