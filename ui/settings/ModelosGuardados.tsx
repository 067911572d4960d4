/*
 * Lists the model weights that are ready or being downloaded, with their size, licence and an
 * action for each. The catalogue comes from one hook and the state of each entry from another;
 * filtering the first by the second gives the stored list that the table, the total and the footer
 * share. Cancelling goes straight from a row to the weights hook, whereas removing only records an
 * id here, which the removal dialog then takes up. Sizes are read where they are drawn, apart from
 * the list itself.
 */
import { useState } from 'react'
import type { AppInfo } from '../../shared/app'
import type { ModelCatalogEntry } from '../../shared/models'
import {
  type Models,
  pecaEmCurso,
  porcentagem,
  RemoveWeights,
  useModelos,
  useModelStatus,
  useModelStatuses,
  useWeights,
} from '../models'
import { Alert, Button, Empty, fileSize, Loading, number, Section, shortPath, Tag, useI18n } from '../shell'
import { joinSystemPath, openFolder } from './open'
import { CodeBox, OpenButton } from './parts'

/** The weights that are on this machine or on their way to it. */
export function ModelosGuardados({ appInfo }: { appInfo: AppInfo }) {
  const { t } = useI18n()
  const modelos = useModelos()
  // The id of the model whose removal was asked for, or null when none is. It is the link between
  // a row's button and the dialog, and closing the dialog sets it back to null.
  const [removing, setRemoving] = useState<string | null>(null)
  // Weights lie in their own folder below the user data, beside the cache and not in it. On linux,
  // /srv/app gives /srv/app/modelos.
  const folder = joinSystemPath(appInfo.userDataPath, 'modelos', appInfo.platform)
  // An entry counts from the moment its download starts, so that it can be followed and cancelled
  // here. Entries in any other state are left out of the table, the total and the count.
  const stored = useModelStatuses((estadoDe) =>
    modelos.catalogo.filter((entry) => ['pronto', 'baixando'].includes(estadoDe(entry).state)),
  )

  return (
    <Section
      icon="🧠"
      title={t('modelos.config.titulo')}
      aside={stored.length > 0 && <Taken stored={stored} />}
    >
      <p className="dim">{t('modelos.config.descricao')}</p>
      <Contents modelos={modelos} stored={stored} onRemove={setRemoving} />
      <div className="line">
        <CodeBox code={folder} />
        <Button
          variant="ghost"
          title={t('config.acao.abrir_caminho', { caminho: folder })}
          onClick={() => openFolder(folder)}
        >
          {t('modelos.config.abrir_pasta')}
        </Button>
      </div>
      <p className="small faint">
        {stored.length > 0 ? <Summary stored={stored} /> : t('modelos.config.rodape_vazio')}
      </p>
      <RemoveWeights modelos={modelos} id={removing} onClose={() => setRemoving(null)} />
    </Section>
  )
}

// Both grow with every download: they are drawn without the rest.

function Taken({ stored }: { stored: ModelCatalogEntry[] }) {
  // The size is read in this small component and not in the parent, so that progress needn't
  // redraw the table through it. Moving the hook call up would undo that.
  const { t } = useI18n()
  return <Tag title={t('modelos.config.ocupacao_dica')}>{useSizeOf(stored)}</Tag>
}

function Summary({ stored }: { stored: ModelCatalogEntry[] }) {
  // The count picks the plural form and the size fills the text. It is drawn only when something
  // is stored; an empty list gets another footer.
  const { tn } = useI18n()
  return tn('modelos.config.rodape', stored.length, { tamanho: useSizeOf(stored) })
}

/**
 * Adds up the bytes already here, not the full sizes, so a download counts for as much as has
 * arrived: a ready model of 300 bytes and one at 200 of 900 give 500. The sum is formatted inside
 * the selector, which makes its result a string that stays equal while the rounded text does. An
 * empty list sums to 0.
 */
function useSizeOf(stored: ModelCatalogEntry[]): string {
  return useModelStatuses((estadoDe) =>
    fileSize(stored.reduce((sum, entry) => sum + estadoDe(entry).bytesProntos, 0)),
  )
}

interface ContentsProps {
  modelos: Models
  stored: ModelCatalogEntry[]
  onRemove: (id: string) => void
}

/**
 * Chooses between loading, error, empty and table, in that order. The order matters: an empty
 * catalogue also makes the stored list empty, so testing that first would claim that nothing is
 * stored while the catalogue is still being read or couldn't be.
 */
function Contents({ modelos, stored, onRemove }: ContentsProps) {
  const { t } = useI18n()
  const { cancelando, cancelar } = useWeights(modelos)
  const { catalogo, carregando, erro, recarregar } = modelos
  // Loading takes the place of the table only when there is no catalogue yet; reading it again
  // leaves the rows standing.
  if (carregando && catalogo.length === 0) return <Loading text={t('modelos.config.lendo')} />
  // Likewise an error takes over only when there is nothing to show, and it offers another try.
  if (erro && catalogo.length === 0)
    return (
      <Alert
        kind="warning"
        title={t('modelos.config.erro_titulo')}
        action={
          <Button size="sm" variant="ghost" onClick={recarregar}>
            {t('acao.tentar_novamente')}
          </Button>
        }
      >
        {erro}
      </Alert>
    )
  // Here the catalogue isn't being read for the first time and hasn't failed with nothing to show,
  // so an empty list means that no entry is ready or on its way.
  if (stored.length === 0)
    return (
      <Empty icon="🧠" title={t('modelos.config.vazio.titulo')}>
        {t('modelos.config.vazio.texto')}
      </Empty>
    )
  return (
    <div className="table with-actions">
      <table>
        <thead>
          <tr>
            <th>{t('modelos.config.coluna.modelo')}</th>
            <th className="number">{t('modelos.config.coluna.ocupa')}</th>
            <th>{t('modelos.config.coluna.licenca')}</th>
            <th>{t('config.coluna.acao')}</th>
          </tr>
        </thead>
        <tbody>
          {stored.map((entry) => (
            <Row
              key={entry.id}
              entry={entry}
              canceling={cancelando === entry.id}
              onCancel={() => cancelar(entry.id)}
              onRemove={() => onRemove(entry.id)}
            />
          ))}
        </tbody>
      </table>
    </div>
  )
}

interface RowProps {
  entry: ModelCatalogEntry
  canceling: boolean
  onCancel: () => void
  onRemove: () => void
}

function Row({ entry, canceling, onCancel, onRemove }: RowProps) {
  const { t } = useI18n()
  // Each row follows its own status, so progress reaches it without new props.
  const status = useModelStatus(entry)
  const downloading = status.state === 'baixando'
  // False when nothing is being downloaded, which also keeps the line for the current piece from
  // being drawn.
  const piece = downloading && pecaEmCurso(status, t)
  // Used twice: as the size shown in the row, and in the remove button's hint, which tells how
  // much space is at stake.
  const tamanho = fileSize(status.bytesProntos)
  return (
    <tr>
      <td className="rest" title={status.path ?? entry.repo}>
        {entry.titulo}
        <div className="small faint mono cut">{status.path ? shortPath(status.path, 56) : entry.repo}</div>
      </td>
      <td className="number">
        {tamanho}
        {downloading && (
          <div className="faint">
            {t('modelos.config.baixando', {
              pct: number(porcentagem(status)),
              total: fileSize(status.bytesTotal),
            })}
          </div>
        )}
        {piece && <div className="faint">{piece}</div>}
      </td>
      <td>
        {entry.licenca}
        <div className="faint">{t(entry.usoComercial ? 'modelos.uso.livre' : 'modelos.uso.academico')}</div>
      </td>
      <td>
        {status.path && <OpenButton path={status.path} />}
        {downloading ? (
          <Button
            size="sm"
            variant="danger"
            title={t('modelos.acao.cancelar_dica')}
            loading={canceling}
            onClick={onCancel}
          >
            {t(canceling ? 'modelos.acao.cancelando' : 'acao.cancelar')}
          </Button>
        ) : (
          <Button
            size="sm"
            variant="danger"
            title={t('modelos.config.remover_dica', { tamanho })}
            onClick={onRemove}
          >
            {t('acao.remover')}
          </Button>
        )}
      </td>
    </tr>
  )
}
