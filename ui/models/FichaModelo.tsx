import type { ReactNode } from 'react'
import type { ModelCatalogEntry, ModelEvidence, ModelStatus } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import { Alert, duration, Icon, number, ProgressBar, Tag, type Translate, useI18n } from '../shell'
import { linhasDeExigencia, modalidades } from './demands'
import { EstadoDoModelo, SeloDaAmostra, SeloDeEvidencia, SeloDeLicenca } from './marks'
import { metricName } from './metrics'
import './models.css'
import { pecaEmCurso, porcentagem } from './progress'
import { isAccepted, mostrarLicenca, needsAcceptance } from './terms'

const RUNTIME_ROTULO = { torchscript: 'TorchScript', onnx: 'ONNX', safetensors: 'safetensors' } as const

export interface FichaModeloProps {
  entry: ModelCatalogEntry
  /** Without it nothing is said of the weights on this machine. */
  status?: ModelStatus
  /** What people have measured of the model themselves. */
  validacoes?: LocalValidationRecord[]
  nivel?: 'resumo' | 'completa'
  /** Shows the model's name. */
  cabecalho?: boolean
  /** Buttons at the sheet's foot. */
  acoes?: ReactNode
}

/** What a model gives, what it needs, what is known of it, and on which terms it may be used. */
export function FichaModelo({
  entry,
  status,
  validacoes = [],
  nivel = 'resumo',
  cabecalho = false,
  acoes,
}: FichaModeloProps) {
  const { t, tn } = useI18n()
  const complete = nivel === 'completa'
  const { evidencia = [], limites = [], populacao, ressalva, licenca } = entry
  const toBeRead = evidencia.find(({ valor }) => valor && isToBeRead(valor))?.valor
  const demands = linhasDeExigencia(entry, t, tn)
  const piece = status && pecaEmCurso(status, t)
  return (
    <article className={complete ? 'model-sheet' : 'model-sheet brief'}>
      <div>
        <div className="what">
          {cabecalho && <Head entry={entry} />}
          <Item title={t('galeria.ficha.saida')}>
            <p>{entry.proposito}</p>
          </Item>
          {status?.state === 'baixando' && (
            <ProgressBar thin value={porcentagem(status)} label={entry.titulo} />
          )}
          {piece && <p className="faint small">{piece}</p>}
          <div className="marks">
            {status && <EstadoDoModelo entry={entry} status={status} />}
            <SeloDeEvidencia entry={entry} />
            <SeloDaAmostra validacoes={validacoes} />
            <SeloDeLicenca entry={entry} />
            {complete && (
              <>
                <Tag variant="mod exact" title={t('modelos.painel.modalidades_dica')}>
                  {modalidades(entry, t)}
                </Tag>
                <Tag title={t(`modelos.runtime.${entry.runtime}`)}>{RUNTIME_ROTULO[entry.runtime]}</Tag>
              </>
            )}
          </div>
        </div>
        <div className="known">
          {demands.length > 0 && (
            <Item title={t('galeria.ficha.precisa')}>
              <Lines lines={demands} />
            </Item>
          )}
          <Item title={t('galeria.ficha.evidencia')}>
            {evidencia.length === 0 && <p>{t('galeria.evidencia.nenhuma')}</p>}
            {evidencia.map((item, position) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the catalogue's items don't move
              <LinhaEvidencia key={position} item={item} source={complete} />
            ))}
            {toBeRead && <p className="faint small">{toBeRead}</p>}
            {validacoes.map((record) => (
              <LinhaValidacaoLocal key={record.quando} record={record} />
            ))}
          </Item>
          {complete && populacao && (
            <Item title={t('galeria.ficha.populacao')}>
              <p>{populacao}</p>
            </Item>
          )}
          {limites.length > 0 && (
            <Item title={t('galeria.ficha.limites')}>
              <Lines lines={limites} />
            </Item>
          )}
          {ressalva && <p className="notable">⚠ {ressalva}</p>}
          <Item title={t('galeria.ficha.tempo')}>
            <p>{tempoDoModelo(entry, t)}</p>
          </Item>
          <Terms entry={entry} status={status} />
        </div>
        <div className="get">
          {status && mostrarLicenca(entry, status) && (
            <Alert title={t('modelos.painel.licenca_titulo', { licenca })}>
              {t('modelos.painel.licenca_texto')}
            </Alert>
          )}
          {acoes && <div className="actions">{acoes}</div>}
        </div>
      </div>
    </article>
  )
}

function Head({ entry: { titulo, repo } }: { entry: ModelCatalogEntry }) {
  return (
    <header>
      <Icon>🧠</Icon>
      <div>
        <h3>{titulo}</h3>
        {repo && (
          <div className="mono faint cut" title={repo}>
            {repo}
          </div>
        )}
      </div>
    </header>
  )
}

function Item({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div>
      <h4>{title}</h4>
      {children}
    </div>
  )
}

function Lines({ lines }: { lines: string[] }) {
  return (
    <ul>
      {lines.map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  )
}

/** A value in brackets says where to find it: nobody has checked it yet. */
function isToBeRead(valor: string): boolean {
  return valor.startsWith('(')
}

function LinhaEvidencia({ item, source }: { item: ModelEvidence; source: boolean }) {
  const { t, tn } = useI18n()
  const { tipo, metrica, valor, n, coorte, fonte } = item
  const measure = metrica && (valor && !isToBeRead(valor) ? `${metrica} ${valor}` : metrica)
  const measured = [measure, n !== undefined && tn('galeria.evidencia.n', n)].filter(Boolean).join(' · ')
  return (
    <p>
      {t(`galeria.evidencia.tipo.${tipo}`)}
      {measured && (
        <>
          {' · '}
          {measured}
        </>
      )}
      {coorte && ` · ${coorte}`}
      {source && fonte && <span className="mono faint source">{fonte}</span>}
    </p>
  )
}

function LinhaValidacaoLocal({ record }: { record: LocalValidationRecord }) {
  const { t, tn } = useI18n()
  const { tipo, metricas, n, pelaOrdem, exploratorio, referencia } = record
  const metrics = Object.entries(metricas).map(([name, { mediana, media }]) => {
    const value = mediana ?? media
    const metric = metricName(name, t)
    return value === undefined ? metric : `${metric} ${number(value, 2)}`
  })
  return (
    <p>
      {t(`galeria.validacao.tipo.${tipo}`)}
      {metrics.length > 0 && (
        <>
          {' · '}
          <b>{metrics.join(' · ')}</b>
        </>
      )}
      {` · ${tn('galeria.evidencia.n', n)}`}
      {pelaOrdem && ` · ${tn('galeria.evidencia.pela_ordem', pelaOrdem)}`}
      {exploratorio && ` · ${t('galeria.validacao.exploratorio')}`}
      {` · ${t(`galeria.validacao.referencia.${referencia}`)}`}
    </p>
  )
}

function Terms({ entry, status }: Pick<FichaModeloProps, 'entry' | 'status'>) {
  const { t } = useI18n()
  const { licenca, licencaUrl, usoComercial } = entry
  return (
    <Item title={t('galeria.ficha.licenca')}>
      <p className={usoComercial ? undefined : 'notable'}>
        ⚖ {licenca} · {t(usoComercial ? 'modelos.uso.livre' : 'modelos.uso.academico')}
      </p>
      {licencaUrl && (
        <p className="mono faint cut" title={licencaUrl}>
          {licencaUrl}
        </p>
      )}
      {status && needsAcceptance(entry, status) && (
        <p>
          {t(isAccepted(status) ? 'galeria.licenca.aceite_registrado' : 'galeria.licenca.aceite_pendente')}
        </p>
      )}
    </Item>
  )
}

/** How long the model takes, where it was measured. */
export function tempoDoModelo({ tempoCpu }: ModelCatalogEntry, t: Translate): string {
  if (tempoCpu?.origem !== 'medido-aqui' || !tempoCpu.maquina) return t('galeria.tempo.nao_medido')
  return t('galeria.tempo.medido', {
    valor: duration(tempoCpu.segundos * 1000),
    unidade: tempoCpu.unidade || t('galeria.tempo.unidade_padrao'),
    maquina: tempoCpu.maquina,
  })
}
