/*
 * Runs a blind review: reads a queue from a path, shows one case at a time and writes the
 * decisions to a file. useReview holds the decisions for the path and the reviewer's name, Case
 * changes them, and Saving turns them into CSV once nothing stands in the way. The place of the
 * current case lives in the main component, so a warning in Saving can jump to the case it is
 * about. A queue that can't be read or yields no items is answered with a refusal instead of a
 * case.
 */
import { type ReactNode, useState } from 'react'
import {
  Alert,
  api,
  Button,
  baseName,
  dateTime,
  Field,
  Loading,
  Modal,
  number,
  saveFile,
  unwrap,
  useI18n,
  useOneAtATime,
  useReading,
} from '../../shell'
import { Case } from './Case'
import { codesWithoutReason, type Decisions, registroParaCsv, whereToGoOn } from './decisions'
import { lerFila, type ReviewQueue, type ReviewQueueItem } from './queue'
import { type Review, useReview } from './useReview'
import './review.css'

/**
 * In characters, for the reviewer's name, which also becomes part of the suggested file name.
 */
const MAX_NAME = 120
/** Of the codes that still need something. */
const CODES_SHOWN = 8

export interface FilaDeRevisaoProps {
  /** The table of the queue. */
  caminhoInicial: string
  /** Called with the path of the decisions once they are written. */
  aoGravar: (path: string) => void
  /** Called with the path of another queue that the person chose. */
  onOpen: (path: string) => void
  /** Stands above the case. */
  mensagem?: ReactNode
  /** Stands above the reviewer's name. */
  escolha?: ReactNode
  /** Stands among what the reviewer should know. */
  nota?: ReactNode
}

/** A queue of scans, decided one by one by somebody who doesn't know whose they are. */
export function FilaDeRevisao({
  caminhoInicial: path,
  aoGravar,
  onOpen,
  mensagem,
  escolha,
  nota,
}: FilaDeRevisaoProps) {
  const { t } = useI18n()
  const [name, setName] = useState('')
  // Sees the name at every keystroke; that the person has finished typing is told separately,
  // through leaveName when the field loses focus.
  const review = useReview(path, name)
  const [reading] = useReading(path, readQueue)
  // Null while the table is being read and after a failure. itens is then empty, which keeps the
  // case and the notes for the reviewer off the screen.
  const queue = reading.state === 'read' ? reading.data : null
  const itens = queue?.itens ?? []
  // Stands for one stretch of work on one queue. A new path or a new review.start changes it, and
  // a place remembered under the old value no longer counts.
  const sitting = `${review.start} ${path}`
  // The empty sitting equals no real one, which always contains a blank, so the first render that
  // has items works out where to begin.
  const [place, setPlace] = useState({ sitting: '', at: 0 })
  // Set during the render on purpose: React renders this component again before its children, so
  // Case never gets a place that belonged to another queue. The new place carries the current
  // sitting, which makes the condition false and ends the repetition. In an effect, a long queue
  // replaced by a short one could first be drawn with an index beyond its end.
  if (itens.length > 0 && place.sitting !== sitting)
    setPlace({ sitting, at: whereToGoOn(itens, review.decisions) })
  // Must carry the current sitting along; with any other the check above would send the reviewer
  // back to the computed starting place.
  const goTo = (at: number) => setPlace({ sitting, at })
  return (
    <div className="work blind-review">
      <div className="case">
        {mensagem}
        {reading.state === 'reading' && <Loading />}
        {reading.state === 'failed' && (
          <Refusal title={t('qc_coorte.fila.erro.titulo')}>{reading.reason}</Refusal>
        )}
        {queue && itens.length === 0 && <NotAQueue {...queue} />}
        {queue && itens.length > 0 && queue.linhas < queue.total && (
          <Alert kind="warning">
            {t('qc_coorte.fila.parcial', { n: number(queue.linhas), total: number(queue.total) })}
          </Alert>
        )}
        {itens.length > 0 && <Case itens={itens} at={place.at} onMove={goTo} review={review} />}
      </div>
      <aside>
        <section>
          {escolha}
          <Field
            label={t('qc_coorte.fila.avaliador.rotulo')}
            hint={t(review.restored ? 'qc_coorte.fila.rascunho.recuperado' : 'qc_coorte.fila.avaliador.dica')}
          >
            <input
              className="input"
              maxLength={MAX_NAME}
              placeholder={t('qc_coorte.fila.avaliador.exemplo')}
              value={name}
              onChange={({ target }) => setName(target.value)}
              // Whoever looks at another window comes back to the same field.
              onBlur={({ target }) => target !== document.activeElement && review.leaveName()}
            />
          </Field>
          {!review.isStored && <Alert kind="error">{t('qc_coorte.fila.rascunho.nao_guardado')}</Alert>}
        </section>
        {itens.length > 0 && (
          <section>
            <Alert quiet title={t('qc_coorte.fila.cego.titulo')}>
              {t('qc_coorte.fila.cego.texto')}
            </Alert>
            {nota}
          </section>
        )}
        <div className="last">
          <Saving
            itens={itens}
            at={place.at}
            decisions={review.decisions}
            name={name.trim()}
            onGoTo={goTo}
            onSaved={aoGravar}
          />
          <Origin path={path} onOpen={onOpen} />
        </div>
      </aside>
      <NewcomerQuestion review={review} />
    </div>
  )
}

interface QueueTable extends ReviewQueue {
  colunas: string[]
  /** Rows that were read, and all that the table has. */
  linhas: number
  total: number
}

async function readQueue(path: string): Promise<QueueTable> {
  const table = unwrap(await api.fs.readTable(path))
  // The table may come back with fewer rows than it has. Both counts are kept, so 200 rows read of
  // 350 bring up the warning that the queue is partial.
  return { ...lerFila(table), colunas: table.columns, linhas: table.rows.length, total: table.totalRows }
}

/**
 * Drawn only for a table that was read but gave no items, and tells which of three causes applies.
 */
function NotAQueue({ vazadas, colunas, total }: QueueTable) {
  const { t } = useI18n()
  // Goes first: if lerFila names columns here, they are the cause to report, whatever the number
  // of rows.
  if (vazadas.length > 0)
    return (
      <Refusal title={t('qc_coorte.fila.erro.vazada.titulo')}>
        {t('qc_coorte.fila.erro.vazada.texto', { colunas: vazadas.join(', ') })}
      </Refusal>
    )
  // Rows without items mean that needed columns weren't found, so the ones that are there get
  // listed. Without rows the table is simply empty.
  return (
    <Refusal title={t('qc_coorte.fila.erro.titulo')}>
      {total > 0
        ? t('qc_coorte.fila.erro.sem_colunas', { colunas: colunas.join(', ') })
        : t('qc_coorte.fila.erro.sem_itens')}
    </Refusal>
  )
}

function Refusal({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Alert kind="error" title={title}>
      {children}
    </Alert>
  )
}

interface SavingProps {
  itens: readonly ReviewQueueItem[]
  /** The place of the case on the screen. */
  at: number
  decisions: Decisions
  name: string
  /** Called with the place of a case that needs something. */
  onGoTo: (at: number) => void
  onSaved: (path: string) => void
}

function Saving({ itens, at, decisions, name, onGoTo, onSaved }: SavingProps) {
  const { t, tn } = useI18n()
  const [saving, run] = useOneAtATime()
  // Keeps the very decisions that were written. The notice of the save shows only while they are
  // identical to the current ones, so it relies on every change making a new object; a map altered
  // in place would go on looking saved.
  const [written, setWritten] = useState<{ decisions: Decisions; path: string; at: string }>()
  // Undecided items don't prevent saving unless all are: with 3 of 10 open the button works, with
  // 10 of 10 it is disabled.
  const open = itens.filter(({ codigo }) => !decisions.has(codigo)).length
  // A single code in here disables the save button.
  const unexplained = codesWithoutReason(itens, decisions)
  // The first unexplained case other than the one on the screen. At -1 the warning gets no button,
  // as the reviewer is already looking at the only one.
  const elsewhere = itens.findIndex(({ codigo }, index) => index !== at && unexplained.includes(codigo))

  const save = () =>
    run(async () => {
      // For the file name only: each run of characters other than ASCII letters, digits, _ and -
      // becomes one hyphen, so 'R. Dois' gives 'R-Dois'. The record itself gets the name as typed,
      // without outer blanks.
      const avaliador = name.replace(/[^\w-]+/g, '-')
      const content = () => registroParaCsv(itens, decisions, name)
      await saveFile(t('qc_coorte.fila.arquivo_padrao', { avaliador }), content, {
        kind: t('qc_coorte.fila.filtro.tabela'),
        failed: 'qc_coorte.fila.erro.gravar',
        saved(path) {
          // decisions is the value from the click, the same that content wrote. If one was changed
          // before the file was done, the comparison below fails and the notice doesn't claim that
          // the newer state is saved.
          setWritten({ decisions, path, at: new Date().toISOString() })
          onSaved(path)
        },
      })
    })

  // The warning lists at most CODES_SHOWN codes: of 10 unexplained ones it names 8 and adds an
  // ellipsis. The hint about a missing name waits until at least one item is decided.
  return (
    <>
      {unexplained.length > 0 && (
        <Alert
          kind="warning"
          action={
            elsewhere >= 0 && (
              <Button size="sm" onClick={() => onGoTo(elsewhere)}>
                {t('qc_coorte.fila.aviso.ver')}
              </Button>
            )
          }
        >
          {t('qc_coorte.fila.aviso.sem_motivo', {
            codigos: `${unexplained.slice(0, CODES_SHOWN).join(', ')}${unexplained.length > CODES_SHOWN ? '…' : ''}`,
          })}
        </Alert>
      )}
      <Button
        variant="primary"
        title={t('qc_coorte.fila.gravar_dica')}
        loading={saving}
        disabled={!name || unexplained.length > 0 || open === itens.length}
        onClick={save}
      >
        {t('qc_coorte.fila.gravar')}
      </Button>
      {written?.decisions === decisions ? (
        <p className="small dim" title={written.path}>
          {t('qc_coorte.fila.gravado.texto', {
            quando: dateTime(written.at),
            caminho: baseName(written.path),
          })}
        </p>
      ) : (
        open > 0 && <p className="small dim">{tn('qc_coorte.fila.pendentes', open)}</p>
      )}
      {!name && open < itens.length && <p className="small dim">{t('qc_coorte.fila.avaliador.faltando')}</p>}
      <p className="small faint">{t('qc_coorte.fila.rodape')}</p>
    </>
  )
}

/** Where the queue comes from, and the way to one kept elsewhere. */
function Origin({ path, onOpen }: { path: string; onOpen: (path: string) => void }) {
  const { t } = useI18n()
  const open = async () => {
    const [chosen] = await api.fs.pickFiles([
      { name: t('qc_coorte.fila.filtro.tabela'), extensions: ['csv', 'tsv', 'txt'] },
    ])
    // Undefined when no file was picked; the present queue then stays open. Of several files only
    // the first counts.
    if (chosen) onOpen(chosen)
  }
  return (
    <div className="from">
      <span className="cut start small faint" title={path}>
        <bdi>{path}</bdi>
      </span>
      <Button variant="subtle" size="sm" title={t('qc_coorte.fila.abrir_dica')} onClick={open}>
        {t('qc_coorte.fila.abrir')}
      </Button>
    </div>
  )
}

/** Closing it means that somebody else came: nothing of the other's is taken over. */
function NewcomerQuestion({ review }: { review: Review }) {
  const { t, tn } = useI18n()
  const { newcomer, reviewer, own, answerNewcomer } = review
  // Shared by the 'no' button and by closing the dialog, so decisions pass to the new name only on
  // an explicit yes.
  const isOther = () => answerNewcomer(false)
  // newcomer is null while there is nothing to ask, which keeps the dialog closed. The empty
  // string in the text only fills in for the name during that time.
  return (
    <Modal
      open={newcomer !== null}
      title={t('qc_coorte.fila.de_quem.titulo')}
      width="narrow"
      onClose={isOther}
      footer={
        <>
          <Button variant="ghost" onClick={isOther}>
            {t('qc_coorte.fila.de_quem.nao')}
          </Button>
          <Button variant="primary" onClick={() => answerNewcomer(true)}>
            {t('qc_coorte.fila.de_quem.sim')}
          </Button>
        </>
      }
    >
      <p className="small dim">
        {tn('qc_coorte.fila.de_quem.texto', own.size, { antes: reviewer, agora: newcomer ?? '' })}
      </p>
    </Modal>
  )
}
