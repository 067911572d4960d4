/*
 * Shows one queue for blind review at a time in FilaDeRevisao, or an empty state when there is
 * none. The paths on offer are those of the `filas` prop followed by those that FilaDeRevisao
 * passes to `onOpen`, and the path is what identifies a queue in the choice, the options and the
 * note about a saved file. FilaDeRevisao gets the choice and the notices as ready elements, so the
 * state behind them stays here. Reloading the jobs is what can bring new queues into the prop.
 */
import { useState } from 'react'
import { ARQUIVO_DA_CHAVE } from '../../../shared/cohorts'
import { reloadJobs, useJobs } from '../../runs'
import {
  Alert,
  Button,
  baseName,
  dateTime,
  dirName,
  Field,
  Icon,
  openLab,
  Select,
  tituloDoScript,
  useI18n,
  useStore,
} from '../../shell'
import { FilaDeRevisao } from './FilaDeRevisao'
import { CARTAO_DA_FILA, type ReviewQueueRef } from './queue'

interface PainelRevisaoCegaProps {
  /** As `useQueues` gives them. */
  filas: readonly ReviewQueueRef[]
}

/** The queues that runs of the quality card left, and the one under review. */
export function PainelRevisaoCega({ filas }: PainelRevisaoCegaProps) {
  const { t, tn } = useI18n()
  const cartao = useCardTitle()
  const [chosen, setChosen] = useState<string | null>(null)
  // Kept only in this component's state: unmounting it forgets these paths, while those in `filas`
  // come back with the jobs.
  const [opened, setOpened] = useState<string[]>([])
  const [saved, setSaved] = useState<{ queue: string; path: string } | null>(null)

  const paths = [...filas.map(({ caminho }) => caminho), ...opened]
  // A choice counts only while its path is on offer; otherwise the first path takes over. With
  // `filas` [a], a becomes the choice; when a newer run makes it [b, a], a stays. Setting state
  // during rendering ends after one repeat, because `path` then equals `chosen`.
  const path = chosen && paths.includes(chosen) ? chosen : paths[0]
  // A run that ends meanwhile doesn't put its queue in the place of the one under review.
  if (path && path !== chosen) setChosen(path)
  // Every hook has to stay above this return, or their number would change when the first queue
  // arrives.
  if (!path) return <NoQueue />

  // Pairs of value and label. A path from `opened` has no run behind it, so its file name has to
  // do.
  const options = [
    ...filas.map(({ caminho, tabela, quando, itens }) => {
      const text = t('coorte.revisao.opcao', {
        tabela: tableName(tabela),
        quando: dateTime(quando),
        itens: tn('coorte.revisao.itens', itens),
      })
      return [caminho, text] as const
    }),
    ...opened.map((caminho) => [caminho, baseName(caminho)] as const),
  ]
  const arquivo = ARQUIVO_DA_CHAVE
  // Undefined for a path that is not in `filas`, and empty for a run without input files; in both
  // cases the line about the table is left out.
  const tabela = filas.find(({ caminho }) => caminho === path)?.tabela
  return (
    <FilaDeRevisao
      caminhoInicial={path}
      onOpen={(other) => {
        // Both updates land in the same render. Without adding the path first, the check above
        // would reject the choice and fall back to another queue.
        if (!paths.includes(other)) setOpened([...opened, other])
        setChosen(other)
      }}
      aoGravar={(file) => {
        // The queue is stored with the file, so that the note disappears when another queue is
        // chosen and returns with this one.
        setSaved({ queue: path, path: file })
        useStore.getState().toast({ kind: 'success', title: t('coorte.revisao.gravado.titulo') })
      }}
      mensagem={
        saved?.queue === path && (
          <Alert kind="success" title={t('coorte.revisao.gravado.titulo')}>
            {t('coorte.revisao.gravado.texto', {
              caminho: saved.path,
              arquivo,
              cartao,
              aba: t('coorte.aba.exclusoes'),
            })}
          </Alert>
        )
      }
      escolha={
        <>
          <div className="section-head">
            <h3>{t('coorte.revisao.titulo')}</h3>
            <span className="spacer" />
            <Button variant="subtle" size="sm" onClick={reloadJobs}>
              {t('coorte.revisao.atualizar')}
            </Button>
          </div>
          <p className="small dim">{t('coorte.revisao.explicacao')}</p>
          {tabela && (
            <p className="small" title={tabela}>
              {t('coorte.revisao.tabela', { tabela: tableName(tabela) })}
            </p>
          )}
          <ListProblem />
          {options.length > 1 && (
            <Field label={t('coorte.revisao.escolher')} hint={t('coorte.revisao.escolher_dica')}>
              <Select value={path} options={options} onChange={setChosen} />
            </Field>
          )}
        </>
      }
      nota={
        <Alert quiet title={t('coorte.revisao.chave.titulo')}>
          {t('coorte.revisao.chave.texto', { arquivo })}
        </Alert>
      }
    />
  )
}

/** Two studies may call their tables alike: with the folder. */
function tableName(path: string): string {
  // For "/estudo/medidas.csv" this gives "estudo/medidas.csv". An empty part is dropped, which
  // avoids a stray slash.
  return [baseName(dirName(path)), baseName(path)].filter(Boolean).join('/')
}

/** Runs that could not be listed may have left queues. */
function ListProblem() {
  const { t } = useI18n()
  const problem = useJobs((state) => state.problem)
  return (
    problem && (
      <Alert kind="error" title={t('coorte.revisao.erro.titulo')}>
        {problem}
      </Alert>
    )
  )
}

function NoQueue() {
  const { t } = useI18n()
  // Having no queues means something only if the jobs could be listed. After a failure the problem
  // and a retry are shown instead of the steps for making a first queue.
  const isListed = useJobs((state) => state.problem === null)
  if (!isListed) {
    return (
      <div className="empty">
        <ListProblem />
        <Button variant="primary" onClick={reloadJobs}>
          {t('coorte.revisao.atualizar')}
        </Button>
      </div>
    )
  }
  return (
    <div className="empty">
      <Icon>🙈</Icon>
      <h3>{t('coorte.revisao.vazio.titulo')}</h3>
      <p>{t('coorte.revisao.vazio.texto')}</p>
      <ol className="steps dim">
        <li>{t('coorte.revisao.vazio.passo1')}</li>
        <li>{t('coorte.revisao.vazio.passo2')}</li>
        <li>{t('coorte.revisao.vazio.passo3')}</li>
      </ol>
      <div className="actions">
        <Button variant="primary" onClick={() => openLab({ card: CARTAO_DA_FILA })}>
          {t('coorte.revisao.vazio.acao')}
        </Button>
        <Button variant="subtle" onClick={reloadJobs}>
          {t('coorte.revisao.atualizar')}
        </Button>
      </div>
    </div>
  )
}

function useCardTitle() {
  const { t } = useI18n()
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === CARTAO_DA_FILA))
  // Until the scripts include the card, its bare id stands in for the quoted title.
  return card ? `“${tituloDoScript(t, card)}”` : CARTAO_DA_FILA
}
