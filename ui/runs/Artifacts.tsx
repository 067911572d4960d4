import { memo, type ReactNode, useEffect, useState } from 'react'
import { tipoDoCaminho } from '../../shared/files'
import type { Artifact } from '../../shared/jobs'
import {
  api,
  Button,
  baseName,
  Empty,
  Icon,
  IconButton,
  kindIcon,
  number,
  openLab,
  openViewer,
  Tag,
  useI18n,
} from '../shell'
import { ArtifactHead } from './ArtifactHead'
import { copyPath, openOutput, showOutput } from './actions'
import { anexoDoArtefato, descricaoVisivel, rotaDeAbertura } from './attachment'
import { groupArtifacts, MAX_TEXT_CHARS, metricValue } from './outputs'
import { type Picture, PlotArtifact } from './PlotArtifact'
import { ResultTable } from './ResultTable'
import { ResultText } from './ResultText'
import './runs.css'

export interface ArtifactsProps {
  artifacts: Artifact[]
  inputFiles: string[]
  inProgress: boolean
  /** Keeps its identity, or everything is drawn again. */
  onZoom: (picture: Picture) => void
}

// A run reports its progress many times a second, and its outputs seldom: they are drawn only when they change.
// The lists only grow, and titles repeat, so a place in the list is what tells one output from another.

/** What a run produced. */
export const Artifacts = memo(function Artifacts({
  artifacts,
  inputFiles,
  inProgress,
  onZoom,
}: ArtifactsProps) {
  const { t } = useI18n()
  const { metrics, plots, tables, texts, files } = groupArtifacts(artifacts)
  return (
    <div className="outputs">
      <section>
        <div className="section-head">
          <h2>{t('resultados.artefatos.titulo')}</h2>
        </div>
        {artifacts.length === 0 && (
          <Empty icon="📭" title={t('resultados.artefatos.vazio.titulo')}>
            {t(inProgress ? 'resultados.artefatos.vazio.executando' : 'resultados.artefatos.vazio.terminado')}
          </Empty>
        )}
        {metrics.length > 0 && <div className="metrics">{eachOf(metrics, Metric)}</div>}
      </section>
      {plots.length > 0 && (
        <div className="plots">
          {plots.map((artifact, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above
            <PlotArtifact key={index} artifact={artifact} onZoom={onZoom} />
          ))}
        </div>
      )}
      {eachOf(tables, TableArtifact)}
      {eachOf(texts, TextArtifact)}
      {files.length > 0 && <FileList files={files} inputFiles={inputFiles} />}
    </div>
  )
})

function eachOf(artifacts: Artifact[], View: (props: { artifact: Artifact }) => ReactNode) {
  // biome-ignore lint/suspicious/noArrayIndexKey: see above
  return artifacts.map((artifact, index) => <View key={index} artifact={artifact} />)
}

function Metric({ artifact }: { artifact: Artifact }) {
  const description = descricaoVisivel(artifact.description)
  const value = metricValue(artifact)
  return (
    <div className="figure">
      <b title={String(artifact.value ?? value)}>{value}</b>
      <span>{artifact.title}</span>
      {description && <span className="described">{description}</span>}
    </div>
  )
}

function Description({ artifact }: { artifact: Artifact }) {
  const description = descricaoVisivel(artifact.description)
  return description && <p className="described">{description}</p>
}

function TableArtifact({ artifact }: { artifact: Artifact }) {
  const { t, tn } = useI18n()
  const { path } = artifact
  const { columns, rows, totalRows } = artifact.table!
  return (
    <section>
      <ArtifactHead icon="📊" artifact={artifact}>
        <span className="faint small">
          {tn('resultados.tabela.linhas', totalRows)} · {tn('resultados.tabela.colunas', columns.length)}
        </span>
        <span className="spacer" />
        {path && (
          <IconButton
            size="sm"
            title={t('resultados.acao.juntar_no_laboratorio')}
            onClick={() => openLab({ added: [path] })}
          >
            ⚗
          </IconButton>
        )}
      </ArtifactHead>
      <Description artifact={artifact} />
      <ResultTable columns={columns} rows={rows} />
      {totalRows > rows.length && (
        <p className="run-note">
          {t('resultados.tabela.parcial', {
            exibidas: tn('resultados.tabela.linhas', rows.length),
            total: tn('resultados.tabela.linhas', totalRows),
          })}
        </p>
      )}
    </section>
  )
}

function TextArtifact({ artifact }: { artifact: Artifact }) {
  const { t } = useI18n()
  const { type, path } = artifact
  return (
    <section>
      <ArtifactHead icon={type === 'html' ? '🧾' : '📄'} artifact={artifact}>
        <span className="spacer" />
        {path && (
          <IconButton size="sm" title={t('resultados.acao.abrir_padrao')} onClick={() => openOutput(path)}>
            ↗
          </IconButton>
        )}
      </ArtifactHead>
      <Description artifact={artifact} />
      <Content artifact={artifact} />
    </section>
  )
}

function Content({ artifact: { type, path, content = '' } }: { artifact: Artifact }) {
  const { t } = useI18n()
  if (!content.trim())
    return (
      <p className="dim">
        {path ? (
          <>
            {t('resultados.texto.so_arquivo_antes')}
            <span className="mono">{baseName(path)}</span>
            {t('resultados.texto.so_arquivo_depois')}
          </>
        ) : (
          t('resultados.texto.vazio')
        )}
      </p>
    )
  const isCut = content.length > MAX_TEXT_CHARS
  return (
    <>
      <ResultText>{isCut ? `${content.slice(0, MAX_TEXT_CHARS)}\n…` : content}</ResultText>
      {isCut && (
        <p className="run-note">{t('resultados.texto.truncado', { caracteres: number(MAX_TEXT_CHARS) })}</p>
      )}
      {type === 'html' && <p className="run-note">{t('resultados.texto.html')}</p>}
    </>
  )
}

function FileList({ files, inputFiles }: { files: Artifact[]; inputFiles: string[] }) {
  const { t, tn } = useI18n()
  return (
    <section>
      <div className="section-head">
        <Icon>🗃</Icon>
        <h3>{t('resultados.arquivos.titulo')}</h3>
        <span className="faint small">{tn('resultados.arquivos.contagem', files.length)}</span>
      </div>
      <div className="rows files">
        {files.map((artifact, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: see above
          <FileRow key={index} artifact={artifact} inputFiles={inputFiles} />
        ))}
      </div>
    </section>
  )
}

function FileRow({ artifact, inputFiles }: { artifact: Artifact; inputFiles: string[] }) {
  const { t } = useI18n()
  const { title, path, description } = artifact
  const attachment = anexoDoArtefato(artifact, inputFiles)
  const isOverlay = attachment?.param === 'overlay'
  const isMask = useIsMask(isOverlay ? path : undefined)
  const name = (
    <span className="name" title={descricaoVisivel(description) ?? undefined}>
      <Icon>{path ? kindIcon(tipoDoCaminho(path)) : '📄'}</Icon>
      <span>{title}</span>
      <span className="faint small cut" title={path}>
        {path ? baseName(path) : '—'}
      </span>
    </span>
  )
  if (!path) return <div>{name}</div>

  const base = baseName(attachment?.base)
  const names = { mascara: baseName(path), base }
  const { path: opened, ...over } = rotaDeAbertura(path, attachment)
  const open = isOverlay
    ? 'resultados.acao.abrir_sobreposto'
    : attachment
      ? 'resultados.acao.abrir_com_marcacoes'
      : 'resultados.acao.abrir_visualizador'
  return (
    <div>
      {name}
      <span className="buttons">
        {isMask && (
          <>
            <Button
              size="sm"
              title={t('resultados.ia.revisar_dica', names)}
              onClick={() => openViewer(opened, { ...over, review: true })}
            >
              {t('resultados.ia.revisar')}
            </Button>
            <Button
              size="sm"
              variant="subtle"
              title={t('resultados.ia.comparar_dica', names)}
              onClick={() => openViewer(opened, { ...over, compare: true })}
            >
              {t('resultados.ia.comparar')}
            </Button>
          </>
        )}
        {attachment && (
          <Tag
            variant="violet"
            title={t(
              isOverlay ? 'resultados.anexo.sobre_volume_dica' : 'resultados.anexo.sobre_registro_dica',
              {
                base: attachment.base,
              },
            )}
            onClick={() => openViewer(opened, over)}
          >
            {t(isOverlay ? 'resultados.anexo.sobre_volume' : 'resultados.anexo.sobre_registro', { base })}
          </Tag>
        )}
        <IconButton size="sm" title={t('resultados.acao.copiar_caminho')} onClick={() => copyPath(path)}>
          📋
        </IconButton>
        <IconButton size="sm" title={t('resultados.acao.mostrar_pasta')} onClick={() => showOutput(path)}>
          📁
        </IconButton>
        <IconButton size="sm" title={t(open, { base })} onClick={() => openViewer(opened, over)}>
          👁
        </IconButton>
      </span>
    </div>
  )
}

/** Only labels can be reviewed, or compared with others. */
function useIsMask(path: string | undefined): boolean {
  const [mask, setMask] = useState<string>()
  useEffect(() => {
    if (!path) return
    let isWanted = true
    api.img.isMask(path).then((answer) => {
      if (isWanted && answer.ok && answer.data) setMask(path)
    })
    return () => {
      isWanted = false
    }
  }, [path])
  return path !== undefined && mask === path
}
