/*
 * Renders the header of the open cohort: its name and root path, a row of tags with figures taken
 * from the cohort itself, and a button to remove it. Removal takes two steps: the button only sets
 * a flag that opens the confirmation dialog, and confirming there hands the id to remover in the
 * store.
 */
import { useState } from 'react'
import type { Cohort } from '../../shared/cohorts'
import { Button, ConfirmDialog, Tag, useI18n } from '../shell'
import { remover } from './cohorts'

/** What the open cohort is, in a few words. */
export function ResumoDaCoorte({ coorte }: { coorte: Cohort }) {
  const { t, tn } = useI18n()
  const [removendo, setRemovendo] = useState(false)
  const { id, nome, rootPath, participantes, papeis, exclusoes, consultaAtiva, colunaSitio } = coorte
  const sessions = participantes.reduce((sum, { sessoes }) => sum + sessoes.length, 0)
  // A revoked exclusion stays in the list with ativa false, so the plain length would be too high:
  // three entries with one revoked give 2.
  const excluded = exclusoes.filter(({ ativa }) => ativa).length
  return (
    <header className="about">
      <div>
        <h2 title={nome}>{nome}</h2>
        <span className="cut start small faint" title={rootPath}>
          <bdi>{rootPath}</bdi>
        </span>
        <span className="spacer" />
        <Button size="sm" variant="subtle" onClick={() => setRemovendo(true)}>
          {t('acao.remover')}
        </Button>
      </div>
      <div className="tags">
        <Tag>{tn('coorte.resumo.participantes', participantes.length)}</Tag>
        <Tag>{tn('coorte.resumo.sessoes', sessions)}</Tag>
        <Tag variant="mod exact">{tn('coorte.resumo.papeis', papeis.length)}</Tag>
        {excluded > 0 && <Tag variant="warn">{tn('coorte.resumo.excluidos', excluded)}</Tag>}
        <Tag variant="violet">{t('coorte.resumo.consulta', { versao: consultaAtiva.versao })}</Tag>
        {colunaSitio && <Tag>{t('coorte.resumo.sitio', { coluna: colunaSitio })}</Tag>}
      </div>
      <ConfirmDialog
        open={removendo}
        danger
        title={t('coorte.remover.titulo')}
        message={t('coorte.remover.texto')}
        confirmLabel={t('acao.remover')}
        onConfirm={() => {
          // The dialog closes before the back end answers. A refusal then appears as a toast from
          // remover, and the cohort stays open.
          setRemovendo(false)
          remover(id)
        }}
        onCancel={() => setRemovendo(false)}
      />
    </header>
  )
}
