import { useEffect } from 'react'
import { backToSearch } from '../openneuro'
import { Alert, api, Button, Empty, Loading, PageHead, unwrap, useI18n, useReading, useRoute } from '../shell'
import { DatasetPage } from './DatasetPage'
import './dataset.css'
import { openWhileShown } from './openWhenDone'

const readDataset = async (id: string) => unwrap(await api.neuro.dataset(id))

/** The newest version of one public dataset. */
export function DatasetView() {
  const { t } = useI18n()
  const id = useRoute().params.id?.trim() ?? ''
  const [reading, again] = useReading(id || null, readDataset)
  useEffect(openWhileShown, [])

  if (!id)
    return (
      <div className="dataset">
        <PageHead
          title={t('dataset.vazio.titulo')}
          subtitle={t('dataset.vazio.subtitulo')}
          actions={<Button onClick={backToSearch}>{t('dataset.vazio.explorar')}</Button>}
        />
        <Empty
          icon="🧭"
          title={t('dataset.vazio.empty_titulo')}
          action={
            <Button variant="primary" onClick={backToSearch}>
              {t('dataset.vazio.ir_busca')}
            </Button>
          }
        >
          {t('dataset.vazio.texto')}
        </Empty>
      </div>
    )
  if (reading.state === 'reading')
    return (
      <div className="dataset">
        <PageHead title={t('dataset.carregando.titulo')} subtitle={id} />
        <Loading text={t('dataset.carregando.texto')} />
      </div>
    )
  if (reading.state === 'failed')
    return (
      <div className="dataset">
        <PageHead
          title={t('dataset.erro.titulo')}
          subtitle={id}
          actions={
            <>
              <Button variant="ghost" onClick={backToSearch}>
                {t('dataset.acao.voltar_busca')}
              </Button>
              <Button variant="primary" onClick={again}>
                {t('acao.tentar_novamente')}
              </Button>
            </>
          }
        />
        <Alert kind="error" title={t('dataset.erro.alerta_titulo', { id })}>
          {reading.reason}
        </Alert>
        <Empty icon="🔎" title={t('dataset.erro.verifique_titulo')}>
          {t('dataset.erro.verifique_texto')}
        </Empty>
      </div>
    )
  return <DatasetPage id={id} dataset={reading.data} />
}
