import { useState } from 'react'
import type { PublicDatasetNode } from '../../shared/openneuro'
import { StopDownloads } from '../downloads'
import { backToSearch, datasetSize, datasetTitle, ModalityTags } from '../openneuro'
import { Button, dateShort, fileSize, Icon, number, openExternal, PageHead, Tag, useI18n } from '../shell'
import { Analyses } from './Analyses'
import { doiToUrl, versionPage } from './addresses'
import { Credits } from './Credits'
import { FileBrowser } from './FileBrowser'
import { Readme } from './Readme'
import { useOnTheWay, WholeVersion } from './WholeVersion'

const NO_MODALITIES: string[] = []

const open = (address: string) => openExternal(address, 'dataset.toast.link_falhou')

export interface DatasetPageProps {
  /** As it was asked for. */
  id: string
  dataset: PublicDatasetNode
}

/** What a researcher needs to decide on a dataset, and to bring it home. */
export function DatasetPage({ id, dataset }: DatasetPageProps) {
  const { t } = useI18n()
  const [isDownloading, setDownloading] = useState(false)
  const version = dataset.latestSnapshot
  const onTheWay = useOnTheWay(id, version.tag)
  const { tag, description, summary } = version
  const modalities = summary?.modalities ?? NO_MODALITIES
  const tasks = summary?.tasks ?? []
  const published = dataset.publishDate ?? version.created ?? dataset.created
  return (
    <div className="dataset">
      <PageHead
        title={datasetTitle(dataset)}
        subtitle={
          <>
            <span className="mono">{id}</span> · {t('dataset.cabecalho.versao', { tag })} ·{' '}
            {t('dataset.cabecalho.publicado', { data: dateShort(published) })}
          </>
        }
        actions={
          <>
            <Button
              variant="ghost"
              title={t('dataset.cabecalho.abrir_openneuro_titulo')}
              onClick={() => open(versionPage(id, tag))}
            >
              {t('dataset.cabecalho.abrir_openneuro')}
            </Button>
            <StopDownloads variant="danger" count={onTheWay} only={{ datasetId: id, tag }} />
            {onTheWay === 0 && (
              <Button
                variant="primary"
                icon="⬇️"
                title={t('dataset.cabecalho.baixar_titulo')}
                onClick={() => setDownloading(true)}
              >
                {t('dataset.cabecalho.baixar')}
              </Button>
            )}
            <Button variant="ghost" title={t('dataset.cabecalho.voltar_titulo')} onClick={backToSearch}>
              {t('dataset.acao.voltar_busca')}
            </Button>
          </>
        }
      />
      <About dataset={dataset} modalities={modalities} />
      <Band dataset={dataset} />
      <Analyses modalities={modalities} />
      <div className="columns">
        <div>
          <Readme source={version.readme ?? ''} />
          {tasks.length > 0 && (
            <section>
              <div className="section-head">
                <h2>{t('dataset.tarefas.titulo')}</h2>
              </div>
              <div className="marks">
                {tasks.map((task) => (
                  <Tag key={task}>{task}</Tag>
                ))}
              </div>
            </section>
          )}
          <Credits description={description} />
        </div>
        <div>
          <FileBrowser datasetId={id} version={version} />
          <Citation doi={description.DatasetDOI} />
        </div>
      </div>
      <WholeVersion id={id} dataset={dataset} open={isDownloading} onClose={() => setDownloading(false)} />
    </div>
  )
}

/** What the repository says of the dataset, in tags, and its authors. */
function About({ dataset, modalities }: { dataset: PublicDatasetNode; modalities: string[] }) {
  const { t } = useI18n()
  const { analytics, latestSnapshot } = dataset
  const { License, DatasetDOI, Authors } = latestSnapshot.description
  const doi = DatasetDOI?.trim() ?? ''
  const doiAddress = doiToUrl(doi)
  const downloads = analytics?.downloads ?? null
  const views = analytics?.views ?? null
  return (
    <div className="about">
      <div className="marks">
        <ModalityTags modalities={modalities} />
        <Tag variant="violet" title={t('dataset.meta.licenca_titulo')}>
          {/* The repository publishes under it unless a dataset says otherwise. */}
          {t('dataset.meta.licenca', { licenca: License?.trim() || 'CC0' })}
        </Tag>
        {doiAddress ? (
          <Tag title={t('dataset.meta.doi_titulo', { doi })} onClick={() => open(doiAddress)}>
            DOI {doi.replace(/^doi:\s*/i, '')} ↗
          </Tag>
        ) : (
          <Tag title={t('dataset.meta.sem_doi_titulo')}>{t('dataset.meta.sem_doi')}</Tag>
        )}
        {downloads !== null && (
          <Tag title={t('dataset.meta.downloads_titulo')}>
            <Icon>⬇</Icon>
            {t('dataset.meta.downloads', { total: number(downloads) })}
          </Tag>
        )}
        {views !== null && (
          <Tag title={t('dataset.meta.visualizacoes_titulo')}>
            <Icon>👁</Icon>
            {t('dataset.meta.visualizacoes', { total: number(views) })}
          </Tag>
        )}
        {dataset.public === false && <Tag variant="warn">{t('dataset.meta.restrito')}</Tag>}
      </div>
      {Authors && Authors.length > 0 && (
        <p className="small dim" title={Authors.join(', ')}>
          <b>{t('dataset.meta.autores')}</b> {Authors.join(', ')}
        </p>
      )}
    </div>
  )
}

function Band({ dataset }: { dataset: PublicDatasetNode }) {
  const { t } = useI18n()
  const { summary } = dataset.latestSnapshot
  const [size, unit] = fileSize(datasetSize(dataset)).split(' ')
  const figures = [
    [number(summary?.subjects.length), t('dataset.stats.sujeitos')],
    [number(summary?.sessions.length), t('dataset.stats.sessoes')],
    [number(summary?.tasks.length), t('dataset.stats.tarefas')],
    [number(summary?.totalFiles), t('dataset.stats.arquivos')],
  ]
  return (
    <div className="band">
      {figures.map(([value, label]) => (
        <div key={label} className="figure">
          <b>{value}</b>
          <span>{label}</span>
        </div>
      ))}
      <div className="figure">
        <b>
          {size} <small>{unit}</small>
        </b>
        <span>{t('dataset.stats.tamanho')}</span>
      </div>
    </div>
  )
}

function Citation({ doi }: { doi: string | null }) {
  const { t } = useI18n()
  const text = doi?.trim()
  const address = doiToUrl(doi)
  return (
    <section>
      <div className="section-head">
        <h2>{t('dataset.citar.titulo')}</h2>
      </div>
      <p className="dim">
        {t('dataset.citar.texto_antes')}{' '}
        {text ? (
          <>
            (<span className="mono">{text}</span>)
          </>
        ) : (
          t('dataset.citar.quando_houver')
        )}{' '}
        {t('dataset.citar.texto_depois')}
      </p>
      {address && (
        <Button
          size="sm"
          variant="ghost"
          className="below"
          title={t('dataset.citar.abrir_doi_titulo')}
          onClick={() => open(address)}
        >
          {t('dataset.citar.abrir_doi')}
        </Button>
      )}
    </section>
  )
}
