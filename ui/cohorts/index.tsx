/*
 * Draws the cohorts screen: a toolbar, an error if there is one, and below it a loading sign, an
 * invitation to build a cohort, or the list with the open cohort beside it. What is listed and
 * open lives in the useCohorts store, which is filled when the screen mounts and emptied when it
 * goes. Only the chosen tab and the state of the build dialog are kept here.
 */
import { useLayoutEffect, useState } from 'react'
import { reloadJobs } from '../runs'
import { Alert, Button, Empty, Loading, useI18n } from '../shell'
import { abrir, forget, recarregarLista, useCohorts } from './cohorts'
import { DialogoMontagem } from './DialogoMontagem'
import { ListaDeCoortes } from './ListaDeCoortes'
import { type CohortTab, OpenCohort } from './OpenCohort'
import './cohorts.css'

/** Study groups: who is in one, who is left out and why, and the table to analyse. */
export function CohortsView() {
  const { t } = useI18n()
  const { resumos, selecionada, coorte, erro } = useCohorts()
  const [montando, setMontando] = useState(false)
  const [aba, setAba] = useState<CohortTab>('participantes')
  useLayoutEffect(() => {
    recarregarLista()
    // Besides emptying the store, forget raises the read counter, so a cohort still on its way
    // can't be put back after the screen has closed.
    return forget
  }, [])

  const build = () => setMontando(true)
  const refresh = () => {
    recarregarLista()
    reloadJobs()
  }
  // An error of the list goes before that of the open cohort. A failed list also sets resumos to
  // an empty array, so the alert then stands above the empty state and not above an endless
  // loading sign.
  const failure = erro ?? (coorte?.state === 'failed' && coorte.reason)
  return (
    <>
      <div className="toolbar">
        <h2>{t('coortes.titulo')}</h2>
        <span className="cut small dim">{t('coorte.subtitulo')}</span>
        <span className="spacer" />
        <Button size="sm" variant="subtle" icon="⟳" onClick={refresh}>
          {t('acao.atualizar')}
        </Button>
        <Button size="sm" onClick={build}>
          {t('coorte.acao.montar')}
        </Button>
      </div>
      {failure && (
        <Alert kind="error" title={t('coorte.aviso.falhou')}>
          {failure}
        </Alert>
      )}
      {!resumos ? (
        <Loading />
      ) : resumos.length === 0 ? (
        <Empty
          icon="👥"
          title={t('coorte.vazio.titulo')}
          action={
            <Button variant="primary" onClick={build}>
              {t('coorte.acao.montar')}
            </Button>
          }
        >
          {t('coorte.vazio.texto')}
        </Empty>
      ) : (
        <div className="cohorts">
          <ListaDeCoortes resumos={resumos} selecionada={selecionada} onAbrir={abrir} />
          <div className="cohort">
            <OpenCohort aba={aba} onTab={setAba} />
          </div>
        </div>
      )}
      <DialogoMontagem open={montando} onClose={() => setMontando(false)} />
    </>
  )
}
