import { useMemo } from 'react'
import { useStore as useZustand } from 'zustand'
import { Button, DataTable, dirName, number, Scroll, useI18n } from '../../shell'
import { descreverViewport, sample } from '../kit'
import { Convert } from './Convert'
import { copy } from './copy'
import { useDicom, useDicomState } from './live'
import { identification, imageRows, metadataText, type Row, screenDate } from './metadata'
import { instanceOf, seriesOf } from './state'
import './meta.css'

/** Patient, study, series and image of pane A. */
export function MetaPanel() {
  const { t } = useI18n()
  const { store } = useDicom()
  const series = useDicomState((state) => seriesOf(state, 'a'))!
  const copyMetadata = () => {
    const { path } = store.getState()
    const text = metadataText(series, instanceOf(store.getState(), 'a')?.filePath ?? path, dirName(path), t)
    copy(text, 'dicom.copiar.meta_ok', 'dicom.copiar.meta_ok_msg')
  }
  // Where the images can't be shown, they themselves offer it.
  const { filePath, supported } = series.instances[0]!
  const tags = useMemo(
    () => series.tags.map(({ tag, name, value }) => [tag, name, screenDate(value)]),
    [series],
  )
  return (
    <section className="meta" aria-label={t('dicom.meta.titulo')}>
      <div className="head">
        <h3>{t('dicom.meta.titulo')}</h3>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          icon="⧉"
          title={t('dicom.meta.copiar_titulo')}
          onClick={copyMetadata}
        >
          {t('acao.copiar')}
        </Button>
      </div>
      <Scroll>
        {supported && <Convert path={filePath} />}
        {identification(series, t, number(series.instances.length)).map(({ title, rows }) => (
          <MetaGroup key={title} title={title} rows={rows} />
        ))}
        <CurrentImage />
        <h4>{t('dicom.meta.tags_curadas')}</h4>
        {tags.length > 0 ? (
          <DataTable
            columns={[
              t('dicom.meta.coluna_tag'),
              t('dicom.meta.coluna_descricao'),
              t('dicom.meta.coluna_valor'),
            ]}
            rows={tags}
            maxHeight={420}
          />
        ) : (
          <p>{t('dicom.meta.sem_tags')}</p>
        )}
        <Help />
      </Scroll>
    </section>
  )
}

function MetaGroup({ title, rows }: { title: string; rows: Row[] }) {
  return (
    <>
      <h4>{title}</h4>
      <dl>
        {rows.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd title={value}>{value}</dd>
          </div>
        ))}
      </dl>
    </>
  )
}

function CurrentImage() {
  const { t } = useI18n()
  const { viewports } = useDicom()
  const series = useDicomState((state) => seriesOf(state, 'a'))
  const instance = useDicomState((state) => instanceOf(state, 'a'))
  const frame = useDicomState((state) => state.a.shown?.frame)
  const lying = useZustand(viewports.a, ({ viewport }) => descreverViewport(viewport))
  if (!series || !instance) return null
  const rows: Row[] = [...imageRows(series, instance, t), [t('dicom.meta.orientacao'), lying]]
  if (frame) {
    const values = { minimo: sample(frame.min), maximo: sample(frame.max) }
    rows.push([t('dicom.meta.intervalo'), t('dicom.meta.intervalo_valor', values)])
  }
  return <MetaGroup title={t('dicom.meta.imagem_atual')} rows={rows} />
}

const HELP = [
  ['R', 'r'],
  ['Shift+R', 'shift_r'],
  ['H', 'h'],
  ['V', 'v'],
  ['0', '0'],
  ['1', '1'],
  ['+', 'mais'],
  ['−', 'menos'],
  ['Esc', 'esc'],
] as const

function Help() {
  const { t } = useI18n()
  return (
    <>
      <p>
        {t('dicom.ajuda.mouse_1')} <b>{t('dicom.ajuda.botao_direito')}</b> {t('dicom.ajuda.mouse_2')}{' '}
        <b>{t('dicom.ajuda.roda')}</b> {t('dicom.ajuda.mouse_3')} <kbd>Ctrl</kbd> {t('dicom.ajuda.mouse_4')}
      </p>
      <p className="keys">
        {HELP.map(([key, name]) => (
          <span key={key}>
            <kbd>{key}</kbd> {t(`dicom.ajuda.tecla_${name}`)}
          </span>
        ))}
      </p>
    </>
  )
}
