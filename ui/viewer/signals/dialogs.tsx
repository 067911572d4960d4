import { type ReactNode, useState } from 'react'
import {
  Button,
  baseName,
  CodeBlock,
  copyText,
  errorMessage,
  Field,
  Modal,
  t as now,
  number,
  openLab,
  Select,
  Switch,
  useI18n,
  useStore,
  writeWhereChosen,
} from '../../shell'
import { type CsvOptions, montarCsv, nomeDoCsv } from './csv'
import { descreverFiltros } from './filters'
import { rCode } from './rCode'
import { readEverySample } from './readings'
import { clock } from './scale'
import { rotuloMontagem } from './traces'
import { type SignalView, shownWindow, taxaAquisicao, useSignal } from './view'

interface DialogProps {
  onClose(): void
}

interface CsvDialogProps extends DialogProps {
  options: CsvOptions
  onOptions(options: CsvOptions): void
}

/** Saves the traces of the window as a table. */
export function CsvDialog({ options, onOptions, onClose }: CsvDialogProps) {
  const view = useSignal()
  const { t } = useI18n()
  const [saving, setSaving] = useState(false)
  const { montagem, filtros } = view.getState()
  const { viewStart, viewDuration } = shownWindow(view.getState())
  const { tracos } = view.tracos()
  const rows = Math.round(viewDuration * taxaAquisicao(view))
  const save = async () => {
    setSaving(true)
    const done = await exportarCsv(view, options)
    setSaving(false)
    if (done) onClose()
  }
  return (
    <Modal
      open
      width="narrow"
      title={t('sinal.csv.modal_titulo')}
      onClose={onClose}
      footer={
        <Actions onClose={onClose}>
          <Button variant="primary" icon="💾" disabled={tracos.length === 0} loading={saving} onClick={save}>
            {t('sinal.csv.salvar')}
          </Button>
        </Actions>
      }
    >
      <div className="signal-dialog">
        <p>
          {t('sinal.csv.resumo_antes', {
            n: tracos.length,
            inicio: clock(viewStart),
            fim: clock(viewStart + viewDuration),
          })}{' '}
          <b>{rotuloMontagem(t, montagem)}</b> {t('sinal.csv.resumo_meio')}{' '}
          <b>{descreverFiltros(t, filtros)}</b>
        </p>
        <Field label={t('sinal.csv.separador')}>
          <Select
            value={options.decimalVirgula ? 'virgula' : 'ponto'}
            options={[
              ['ponto', t('sinal.csv.ponto')],
              ['virgula', t('sinal.csv.virgula')],
            ]}
            onChange={(separator) => onOptions({ ...options, decimalVirgula: separator === 'virgula' })}
          />
        </Field>
        <Switch
          label={t('sinal.csv.incluir_tempo')}
          checked={options.incluirTempo}
          onChange={(incluirTempo) => onOptions({ ...options, incluirTempo })}
        />
        <p className="faint">
          {t('sinal.csv.valores', { n: number(rows * (tracos.length + (options.incluirTempo ? 1 : 0))) })}
        </p>
      </div>
    </Modal>
  )
}

/** Answers whether the traces are out of the application: in a file, or else in the clipboard. */
async function exportarCsv(view: SignalView, options: CsvOptions): Promise<boolean> {
  const { toast } = useStore.getState()
  const { montagem, filtros } = view.getState()
  const { viewStart, viewDuration } = shownWindow(view.getState())
  let text: string | undefined
  const write = async () => {
    const tracos = view.tracesOf(await readEverySample(view, view.exportRequest()))
    text = montarCsv(tracos, viewStart, viewDuration, view.path, montagem, filtros, options, now)
    return text
  }
  try {
    const path = await writeWhereChosen(nomeDoCsv(view.path, viewStart, viewDuration), write)
    if (!path) return false
    const nome = baseName(path)
    toast({
      kind: 'success',
      title: now('sinal.csv.salvo_titulo'),
      message: now('sinal.csv.salvo_mensagem', { nome }),
    })
    return true
  } catch (error) {
    const erro = errorMessage(error)
    const copied = text !== undefined && (await copyText(text)).ok
    const outcome = copied ? 'copiado' : 'erro'
    toast({
      kind: copied ? 'warning' : 'error',
      title: now(`sinal.csv.${outcome}_titulo`),
      message: now(`sinal.csv.${outcome}_mensagem`, { erro }),
    })
    return copied
  }
}

/** Shows how to begin in R, and takes the recording there. */
export function RDialog({ onClose }: DialogProps) {
  const view = useSignal()
  const { t } = useI18n()
  const { origem, conversao } = view
  const open = () => {
    onClose()
    openLab({ files: [origem] })
  }
  return (
    <Modal
      open
      title={t('sinal.r.titulo')}
      onClose={onClose}
      footer={
        <Actions onClose={onClose}>
          <Button variant="primary" icon="📈" onClick={open}>
            {t('sinal.r.abrir')}
          </Button>
        </Actions>
      }
    >
      <div className="signal-dialog">
        <p>
          {t('sinal.r.explicacao_antes')} <span className="mono">{baseName(origem)}</span>{' '}
          {t('sinal.r.explicacao_depois')}
        </p>
        <CodeBlock label={t('sinal.r.codigo_rotulo')} code={rCode(view, t)} />
        {conversao && (
          <p className="faint">
            {t('sinal.r.convertido', { origem: conversao.sourceFormat, leitor: conversao.reader })}
          </p>
        )}
      </div>
    </Modal>
  )
}

function Actions({ onClose, children }: DialogProps & { children: ReactNode }) {
  const { t } = useI18n()
  return (
    <>
      <Button variant="ghost" onClick={onClose}>
        {t('acao.cancelar')}
      </Button>
      {children}
    </>
  )
}
