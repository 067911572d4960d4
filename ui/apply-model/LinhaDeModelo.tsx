/*
 * Draws one model as a row of the choice, with its evidence, its expected time, what is lacking
 * and the ways on. The item comes already classified, so the row only adds the state of the
 * weights and a card that prepares the files. That card is opened from here, while the run button
 * merely reports the choice through onChoose. The button is not disabled even when checks fail:
 * the dialog that follows does the blocking.
 */
import { tempoDoModelo, useModelStatus } from '../models'
import { Button, fileSize, Tag, useI18n } from '../shell'
import { abrirCartao, deliveryOrder, preparationFor } from './handover'
import { PrepareButton } from './PrepareButton'
import { linhaDeEvidencia, type ModelRankItem } from './ranking'
import { weightsOf } from './weights'

/** A model that reads the open file, what is missing for it, and the ways on. */
export function LinhaDeModelo({ item, onChoose }: { item: ModelRankItem; onChoose: () => void }) {
  const { t } = useI18n()
  const { modelo, relatorio, chosen, faltas } = item
  const [evidence] = modelo.evidencia ?? []
  const files = deliveryOrder(relatorio, chosen)
  // This changes only the button's label and icon; a press still chooses the model.
  const lacksWeights = weightsOf(modelo, useModelStatus(modelo)) === 'sem_origem'
  // The first failed check that has a card wins: if the first failure gives null and the second a
  // request, the second is offered. When none has one, find gives undefined and no button appears.
  const preparation = relatorio.verificacoes
    .filter(({ estado }) => estado === 'falha')
    .map((check) => preparationFor(check, modelo, files))
    .find((request) => request !== null)
  return (
    <div>
      <div>
        <b>{modelo.titulo}</b>
        <div className="dim">{modelo.proposito}</div>
        <div className="faint small">
          {evidence ? linhaDeEvidencia(evidence, t) : t('galeria.evidencia.tipo.ausente')}
          {` · ${t('galeria.ficha.tempo')}: ${tempoDoModelo(modelo, t)}`}
        </div>
        {faltas.length > 0 && (
          <div className="small lacking">{t('aplicar_ia.falta', { itens: faltas.join(' · ') })}</div>
        )}
      </div>
      <div className="right">
        <WeightsTag item={item} />
        {preparation && <PrepareButton request={preparation} onPrepare={abrirCartao} />}
        <Button
          size="sm"
          variant={relatorio.podeRodar ? 'default' : 'ghost'}
          icon={lacksWeights ? undefined : '▶'}
          title={t('aplicar_ia.acao.rodar_dica')}
          onClick={onChoose}
        >
          {lacksWeights
            ? t('aplicar_ia.acao.sem_pesos')
            : chosen.length > 1
              ? t('aplicar_ia.acao.rodar_conjunto', { n: chosen.length })
              : t('aplicar_ia.acao.rodar')}
        </Button>
      </div>
    </div>
  )
}

/**
 * The last return takes whatever the three tests leave, so a download under way shows the size
 * just like one not yet begun.
 */
function WeightsTag({ item: { modelo } }: { item: ModelRankItem }) {
  const { t } = useI18n()
  const weights = weightsOf(modelo, useModelStatus(modelo))
  if (weights === 'pronto') return <Tag variant="ok">{t('aplicar_ia.peso.pronto')}</Tag>
  if (weights === 'sem_origem')
    return <Tag title={t('modelos.acao.sem_origem')}>{t('aplicar_ia.peso.sem_origem')}</Tag>
  if (weights === 'pasta') return <Tag>{t('modelos.estado.local')}</Tag>
  return <Tag>{t('aplicar_ia.peso.baixar', { tamanho: fileSize(modelo.bytes) })}</Tag>
}
