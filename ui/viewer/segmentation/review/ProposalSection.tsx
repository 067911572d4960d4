import { Button, baseName, Icon, number, Tag, useI18n } from '../../../shell'
import { length } from '../../kit'
import { carregarSobreposicao } from '../../planes/overlay'
import { useView } from '../../planes/view'
import { useEditor } from '../state'
import { isLocked } from './actions'
import { linhasDaProposta, type ProposalRow } from './proposal'
import type { Review } from './review'

/** What the model proposed, and what is known of its file. */
export function ProposalSection({ review }: { review: Review }) {
  const view = useView()
  const { t, tn } = useI18n()
  const locked = useEditor(({ estado }) => isLocked(estado!))
  const { proposta, modelo, probabilityMap, suggestedReview, isForbidden } = review
  const { caminho, desconhecidos, descartados, voxelsDescartados, lesoesAgrupadas } = proposta
  const arquivo = baseName(caminho)
  return (
    <section className="proposal">
      <h3>{t('mascara.proposta.titulo', { modelo: modelo?.titulo ?? arquivo })}</h3>
      <p className="small dim cut" title={caminho}>
        {t('mascara.proposta.arquivo', { arquivo })}
      </p>
      {locked && <p className="small faint">{t('mascara.editar.bloqueada')}</p>}
      <Structures review={review} />
      {locked && modelo && (
        <p className="small faint">
          {t('mascara.tabela.origem')}: {t('mascara.origem.modelo')} · {t('mascara.tabela.decisao')}:{' '}
          {t('mascara.decisao.pendente')}
        </p>
      )}
      {proposta.semTotal && <p className="small dim">{t('mascara.tabela.sem_total')}</p>}
      {!proposta.tabela && <p className="small dim">{t('mascara.proposta.sem_tabela')}</p>}
      {proposta.tabela && desconhecidos.length > 0 && (
        <p className="small dim">
          {t('mascara.aviso.desconhecidos', {
            quantos: number(desconhecidos.length),
            valores: desconhecidos.join(', '),
          })}
        </p>
      )}
      {descartados.length > 0 && (
        <p className="small warn">
          {t('mascara.aviso.descartados', {
            quantos: number(descartados.length),
            voxels: tn('mascara.voxels', voxelsDescartados),
            valores: descartados.join(', '),
          })}
        </p>
      )}
      {lesoesAgrupadas > 0 && (
        <p className="small dim">{tn('mascara.aviso.lesoes_agrupadas', lesoesAgrupadas)}</p>
      )}
      {suggestedReview && !isForbidden && (
        <p className="small dim">
          {t('mascara.gravar.derivado')}
          <br />
          <span className="mono">{baseName(suggestedReview)}</span>
        </p>
      )}
      {probabilityMap ? (
        <div>
          <Button
            size="sm"
            title={t('mascara.probabilidade.ajuda')}
            onClick={() => carregarSobreposicao(view, probabilityMap, { probabilidade: true })}
          >
            {t('mascara.probabilidade.abrir')}
          </Button>
        </div>
      ) : (
        <p className="small faint">{t('mascara.probabilidade.ausente')}</p>
      )}
    </section>
  )
}

function Structures({ review }: { review: Review }) {
  const { t } = useI18n()
  const segments = useEditor(({ estado }) => estado!.segmentos)
  const statistics = useEditor((state) => state.estatisticas)
  const isCounted = useEditor((state) => !state.statsSujas || state.estatisticas.length > 0)
  return (
    <div className="table">
      <table aria-label={t('mascara.tabela.titulo')}>
        <thead>
          <tr>
            <th>{t('mascara.tabela.segmento')}</th>
            <th className="number">{t('mascara.tabela.volume')}</th>
            <th className="number">{t('mascara.tabela.voxels')}</th>
          </tr>
        </thead>
        <tbody>
          {linhasDaProposta(segments, review.proposta.segmentos, statistics).map((row) => (
            <tr key={row.id}>
              <td>
                <Name row={row} />
              </td>
              <td className="number">{isCounted && length(row.volumeMm3 / 1000, 2)}</td>
              <td className="number">{isCounted && number(row.voxels)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

function Name({ row: { nome, cor, bloqueado, proposed } }: { row: ProposalRow }) {
  const { t } = useI18n()
  return (
    <div>
      <i className="dot" style={{ background: cor }} />
      <Icon>{bloqueado ? '🔒' : '🔓'}</Icon>
      <span className="cut" title={nome}>
        {nome}
      </span>
      {proposed?.sobreposto && (
        <Tag title={t('mascara.segmento.sobreposto_dica')}>{t('mascara.segmento.sobreposto')}</Tag>
      )}
      {!proposed && <Tag>{t('mascara.origem.manual')}</Tag>}
    </div>
  )
}
