/*
 * Puts the open cohort on screen: its summary, what its build had to leave out, and the tabs. The
 * cohort comes from the `useCohorts` store and the active tab from the owner. A single `onGravar`,
 * bound to this cohort, goes to the three panels that write. Just the active panel is mounted, so
 * a change of tab throws away what was half filled in there.
 */
import { Alert, Empty, IconButton, Loading, type TabItem, Tabs, useI18n } from '../shell'
import { gravar, type Save, useCohorts } from './cohorts'
import { ExclusionsPanel } from './ExclusionsPanel'
import { PainelDicionario } from './PainelDicionario'
import { PainelParticipantes } from './PainelParticipantes'
import { ResumoDaCoorte } from './ResumoDaCoorte'
import { PainelRevisaoCega, useQueues } from './review'
import { TablePanel } from './TablePanel'

export type CohortTab = 'participantes' | 'revisao' | 'exclusoes' | 'dicionario' | 'tabela'

interface OpenCohortProps {
  aba: CohortTab
  onTab: (aba: CohortTab) => void
}

/** The cohort that is open, and all that can be done with it. */
export function OpenCohort({ aba, onTab }: OpenCohortProps) {
  const { t } = useI18n()
  const reading = useCohorts((state) => state.coorte)
  // Data exists in the state 'read' alone. Whatever else `reading` may be, null included, gives
  // null here and is told apart below.
  const coorte = reading?.state === 'read' ? reading.data : null
  // Has to stand before the early returns, because React needs the same hooks in the same order at
  // each render. Hence it is also called with undefined while no cohort is there.
  const filas = useQueues(coorte?.projectId)
  // Asked before `!coorte`, which holds during reading too and would tell people to choose a
  // cohort they have just chosen.
  if (reading?.state === 'reading') return <Loading />
  if (!coorte) return <Empty icon="👥" title={t('coorte.vazio.escolha')} />

  // Revoked exclusions stay in the cohort but don't count in the badge: of three with one revoked
  // it gets 2, while the panel still lists three rows.
  const tabs: TabItem<CohortTab>[] = [
    { id: 'participantes', label: t('coorte.aba.participantes') },
    { id: 'revisao', label: t('coorte.aba.revisao'), badge: filas.length },
    {
      id: 'exclusoes',
      label: t('coorte.aba.exclusoes'),
      badge: coorte.exclusoes.filter(({ ativa }) => ativa).length,
    },
    { id: 'dicionario', label: t('coorte.aba.dicionario'), badge: coorte.dicionario.length },
    { id: 'tabela', label: t('coorte.aba.tabela') },
  ]
  // Tied to the cohort of this render, so a save begun in a panel names the cohort that was shown
  // there, even if another is opened meanwhile.
  const onGravar: Save = (change) => gravar(coorte, change)
  return (
    <>
      <ResumoDaCoorte coorte={coorte} />
      <Reservations id={coorte.id} />
      <Tabs tabs={tabs} active={aba} label={coorte.nome} onChange={onTab}>
        {aba === 'participantes' && <PainelParticipantes coorte={coorte} />}
        {aba === 'revisao' && <PainelRevisaoCega filas={filas} />}
        {aba === 'exclusoes' && <ExclusionsPanel coorte={coorte} onGravar={onGravar} />}
        {aba === 'dicionario' && <PainelDicionario coorte={coorte} onGravar={onGravar} />}
        {aba === 'tabela' && <TablePanel coorte={coorte} onGravar={onGravar} />}
      </Tabs>
    </>
  )
}

/** What the build had to leave out, until somebody has read it. */
function Reservations({ id }: { id: string }) {
  const { t, tn } = useI18n()
  const caveats = useCohorts((state) => state.caveats)
  // The store holds the caveats of one cohort at a time. While another is open they stay hidden
  // but are not dropped; closing the alert is what sets them to null.
  if (caveats?.id !== id) return null
  return (
    <Alert
      kind="warning"
      title={tn('coorte.montar.ressalvas', caveats.avisos.length)}
      action={
        <IconButton size="sm" title={t('acao.fechar')} onClick={() => useCohorts.setState({ caveats: null })}>
          ✕
        </IconButton>
      }
    >
      <ul>
        {caveats.avisos.map((aviso) => (
          <li key={aviso}>{aviso}</li>
        ))}
      </ul>
    </Alert>
  )
}
