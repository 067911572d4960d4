import { useState } from 'react'
import {
  Alert,
  Button,
  DataTable,
  Empty,
  Icon,
  IconButton,
  Modal,
  number,
  Scroll,
  useI18n,
} from '../../shell'
import { copy } from './copy'
import { useDicom, useDicomState } from './live'
import {
  CHAVE_NOME_MEDIDA,
  detalheMedida,
  frameText,
  ICONE_MEDIDA,
  inHounsfield,
  linearUnit,
  rotuloMedida,
  spacingOf,
} from './measures'
import { irParaMedida, isThere } from './moves'
import { instanceOf, type MedidaDicom, seriesOf } from './state'
import { CHAVES_COLUNAS_TABELA, linhasTabela, tableText } from './table'
import './measures.css'

export function MeasuresPanel() {
  const { t } = useI18n()
  const { store } = useDicom()
  const medidas = useDicomState((state) => state.medidas)
  const [inTable, setInTable] = useState(false)
  const empty = medidas.length === 0
  return (
    <section className="measures" aria-label={t('dicom.medidas.titulo')}>
      <div className="head">
        <h3>{t('dicom.medidas.titulo')}</h3>
        <span className="faint small">{number(medidas.length)}</span>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t('dicom.medidas.exportar_titulo')}
          disabled={empty}
          onClick={() => setInTable(true)}
        >
          {t('dicom.medidas.exportar')}
        </Button>
        <Button
          size="sm"
          variant="subtle"
          title={t('dicom.medidas.limpar_titulo')}
          disabled={empty}
          onClick={() => store.setState({ medidas: [] })}
        >
          {t('dicom.medidas.limpar')}
        </Button>
      </div>
      <Scroll>
        {empty && <p className="dim">{t('dicom.medidas.vazio')}</p>}
        {medidas.map((medida) => (
          <Measure key={medida.id} medida={medida} />
        ))}
      </Scroll>
      {inTable && <MeasuresTable onClose={() => setInTable(false)} />}
    </section>
  )
}

function Measure({ medida }: { medida: MedidaDicom }) {
  const { t } = useI18n()
  const { store, change } = useDicom()
  const comparing = useDicomState((state) => state.comparando)
  const there = useDicomState((state) => isThere(state, medida))
  const { id, tipo, espacamento, unidade, instanciaIndice, instanciaTotal } = medida
  const nome = t(CHAVE_NOME_MEDIDA[tipo])
  const label = rotuloMedida(medida)
  const detail = detalheMedida(medida, t)
  const frame = frameText(medida, t)
  return (
    <div className="measure">
      <Icon>{ICONE_MEDIDA[tipo]}</Icon>
      <b className="cut" title={label}>
        {label}
      </b>
      <span className="unit">
        {!there && (
          <button
            type="button"
            className="tag warn"
            title={t('dicom.medida.ir_titulo')}
            onClick={() => change(irParaMedida, medida)}
          >
            {t('dicom.medida.fora')}
          </button>
        )}
        <span>{linearUnit(espacamento)}</span>
        {'stats' in medida && <span>{unidade}</span>}
      </span>
      <IconButton
        size="sm"
        title={t('dicom.medida.remover')}
        aria-label={t('dicom.medida.remover_aria', { nome })}
        onClick={() => store.setState((state) => ({ medidas: state.medidas.filter((one) => one.id !== id) }))}
      >
        ✕
      </IconButton>
      <span className="dim">
        {t('dicom.medida.resumo', { nome, indice: instanciaIndice + 1, total: instanciaTotal })}
        {frame && ` · ${frame}`}
        {comparing && t('dicom.medida.resumo_painel', { painel: medida.pane.toUpperCase() })}
      </span>
      {detail && <span className="faint">{detail}</span>}
    </div>
  )
}

function MeasuresTable({ onClose }: { onClose(): void }) {
  const { t } = useI18n()
  const medidas = useDicomState((state) => state.medidas)
  const comparing = useDicomState((state) => state.comparando)
  const series = useDicomState((state) => seriesOf(state, 'a'))
  const instance = useDicomState((state) => instanceOf(state, 'a'))
  const isHounsfield = series && instance && inHounsfield({ series, instance })
  const columns = CHAVES_COLUNAS_TABELA.map((chave) => t(chave))
  const rows = linhasTabela(medidas, comparing, t)
  const copyAll = () =>
    copy(tableText([columns, ...rows]), 'dicom.copiar.medidas_ok', 'dicom.copiar.medidas_ok_msg')
  return (
    <Modal
      open
      width="wide"
      title={t('dicom.tabela.titulo', { n: number(medidas.length) })}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t('acao.fechar')}
          </Button>
          <Button variant="primary" disabled={medidas.length === 0} onClick={copyAll}>
            {t('dicom.tabela.copiar')}
          </Button>
        </>
      }
    >
      {medidas.length === 0 ? (
        <Empty icon="📐" title={t('dicom.tabela.vazia')}>
          {t('dicom.tabela.vazia_texto')}
        </Empty>
      ) : (
        <div className="measures-table">
          <Alert>
            {t('dicom.tabela.unidades', {
              valores: t(isHounsfield ? 'dicom.tabela.hounsfield' : 'dicom.tabela.unidades_pixel'),
              distancias: t(
                spacingOf(series, instance).conhecido ? 'dicom.tabela.milimetros' : 'dicom.tabela.pixels',
              ),
            })}
          </Alert>
          <DataTable columns={columns} rows={rows} maxHeight={420} />
        </div>
      )}
    </Modal>
  )
}

/** Asks what is to stand beside the point that was chosen. */
export function AnnotationDialog() {
  const { t } = useI18n()
  const dicom = useDicom()
  const pendingText = useDicomState((state) => state.pendingText)
  const [texto, setTexto] = useState('')
  if (!pendingText) return null
  const close = () => {
    dicom.store.setState({ pendingText: null })
    setTexto('')
  }
  const confirm = () => {
    const { pane, point, shown } = pendingText
    if (texto.trim()) dicom.criarMedida(pane, { tipo: 'texto', a: point, texto: texto.trim() }, shown)
    close()
  }
  return (
    <Modal
      open
      width="narrow"
      title={t('dicom.anotacao.titulo')}
      onClose={close}
      footer={
        <>
          <Button variant="ghost" onClick={close}>
            {t('acao.cancelar')}
          </Button>
          <Button variant="primary" disabled={!texto.trim()} onClick={confirm}>
            {t('dicom.anotacao.confirmar')}
          </Button>
        </>
      }
    >
      <p className="dim">{t('dicom.anotacao.explicacao')}</p>
      <input
        className="input"
        // biome-ignore lint/a11y/noAutofocus: the dialog is opened to write into this field
        autoFocus
        maxLength={120}
        aria-label={t('dicom.anotacao.aria')}
        placeholder={t('dicom.anotacao.exemplo')}
        value={texto}
        onChange={(event) => setTexto(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && confirm()}
      />
    </Modal>
  )
}
