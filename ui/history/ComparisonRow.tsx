import type { RerunComparison, RerunVerdict } from '../../shared/rigor'
import { Alert, Button, navigate, ROUTES, Spinner, Tag, type TagVariant, useI18n } from '../shell'
import { type EstadoDaReexecucao, fecharComparacao } from './reruns'

const COLUMNS = 7

const TAGS: Record<RerunVerdict, TagVariant | undefined> = {
  identico: 'ok',
  equivalente: 'warn',
  diferente: 'err',
  incomparavel: undefined,
}

/** What came of running an analysis again, under its row. */
export function ComparisonRow({ id, estado }: { id: string; estado: EstadoDaReexecucao }) {
  const { t } = useI18n()
  const close = (
    <Button size="sm" variant="subtle" onClick={() => fecharComparacao(id)}>
      {t('acao.fechar')}
    </Button>
  )
  return (
    <tr className="comparison">
      <td colSpan={COLUMNS}>
        {estado.fase === 'rodando' && (
          <div className="line">
            <Spinner />
            {t('historico.reexecucao.rodando')}
            <span className="faint">{t('historico.reexecucao.rodando_texto')}</span>
          </div>
        )}
        {estado.fase === 'erro' && (
          <Alert kind="error" title={t('historico.reexecucao.erro.titulo')} action={close}>
            {estado.mensagem}
          </Alert>
        )}
        {estado.fase === 'pronto' && <Comparison comparacao={estado.comparacao} close={close} />}
      </td>
    </tr>
  )
}

function Comparison({ comparacao, close }: { comparacao: RerunComparison; close: React.ReactNode }) {
  const { t } = useI18n()
  const { veredito, sameResults, diferencas, tolerancia, jobIdReexecucao } = comparacao
  return (
    <>
      <div className="line">
        <Tag variant={TAGS[veredito]} title={t(`historico.reexecucao.resultado.${veredito}_dica`)}>
          {t(`historico.reexecucao.resultado.${veredito}`)}
        </Tag>
        {veredito === 'diferente' && sameResults
          ? t('historico.reexecucao.resultado.same_results')
          : t(`historico.reexecucao.resultado.${veredito}_texto`)}
        <span className="spacer" />
        {close}
      </div>
      {(veredito === 'equivalente' || veredito === 'diferente') && diferencas.length === 0 && (
        <Alert kind="warning" title={t('historico.reexecucao.sem_nomear.titulo')}>
          {t('historico.reexecucao.sem_nomear.texto')}
        </Alert>
      )}
      {diferencas.length > 0 && (
        <>
          <div className="caption">{t('historico.reexecucao.mudou')}</div>
          <ul>
            {diferencas.map((sentence) => (
              <li key={sentence}>{sentence}</li>
            ))}
          </ul>
        </>
      )}
      <div className="line">
        <span className="faint">{tolerancia}</span>
        <span className="spacer" />
        {jobIdReexecucao ? (
          <Button
            size="sm"
            variant="subtle"
            title={t('historico.reexecucao.abrir_dica')}
            onClick={() => navigate(ROUTES.results, { job: jobIdReexecucao })}
          >
            {t('historico.reexecucao.abrir')}
          </Button>
        ) : (
          <span className="faint">{t('historico.reexecucao.nova_execucao')}</span>
        )}
      </div>
    </>
  )
}
