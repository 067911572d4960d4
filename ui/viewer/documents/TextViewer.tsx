import { useEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import {
  Alert,
  api,
  Button,
  baseName,
  copyText,
  Empty,
  fileSize,
  Icon,
  IconButton,
  MarkdownText,
  Switch,
  Tabs,
  t,
  tellFailure,
  unwrap,
  useI18n,
  useReading,
  useStore,
} from '../../shell'
import { showInFolder } from '../actions'
import { NotOpened, Opening, ShowInFolder } from '../kit'
import type { ViewerProps } from '../panel'
import { CodeView, LINE_PAGE } from './CodeView'
import { JsonTree } from './JsonTree'
import { SearchBar } from './SearchBar'
import { findMatches, jsonErrorPt, modeOf, parseJson } from './text'
import './documents.css'
import './text.css'

const MAX_BYTES = 400_000
/** What the back end writes below a text that it cut. */
const TRUNCATION_MARK = '… (arquivo truncado)'

interface TextFile {
  text: string
  /** Null when it is unknown. */
  bytes: number | null
}

async function readFile(path: string): Promise<TextFile> {
  const [text, entry] = await Promise.all([api.fs.readText(path, MAX_BYTES), api.fs.stat(path)])
  return { text: unwrap(text), bytes: entry.ok ? entry.data.size : null }
}

/** A text: as it is, or what it stands for when it is JSON or Markdown. */
export function TextViewer({ path, inUse }: Pick<ViewerProps, 'path' | 'inUse'>) {
  const { t } = useI18n()
  const [reading, again] = useReading(path, readFile)
  if (reading.state === 'reading') return <Opening text={t('texto.carregando')} />
  if (reading.state === 'failed')
    return (
      <NotOpened
        title={t('texto.erro.titulo')}
        reason={reading.reason}
        path={path}
        onRetry={again}
        actions={<ShowInFolder path={path} />}
      />
    )
  if (reading.data.text === '')
    return (
      <Empty icon="📄" title={t('texto.vazio.titulo')} action={<ShowInFolder path={path} />}>
        {t('texto.vazio.mensagem', { arquivo: baseName(path) })}
      </Empty>
    )
  return <LoadedText path={path} inUse={inUse} file={reading.data} />
}

type View = 'formatado' | 'arvore' | 'original' | 'renderizado' | 'codigo'

interface LoadedTextProps {
  path: string
  inUse: boolean
  file: TextFile
}

function LoadedText({ path, inUse, file: { text, bytes } }: LoadedTextProps) {
  const { t, tn } = useI18n()
  const name = baseName(path)
  const mode = modeOf(name)
  const json = useMemo(() => (mode === 'json' ? parseJson(text) : null), [mode, text])
  const parsed = json && 'value' in json ? json : null
  const [view, setView] = useState<View>(parsed ? 'formatado' : mode === 'md' ? 'renderizado' : 'original')
  const [treeDepth, setTreeDepth] = useState(2)
  const [wrap, setWrap] = useState(true)
  const [visible, setVisible] = useState(LINE_PAGE)
  const [searchOpen, setSearchOpen] = useState(false)
  const [query, setQuery] = useState('')
  const [current, setCurrent] = useState(0)
  const field = useRef<HTMLInputElement>(null)

  const showCode = view !== 'arvore' && view !== 'renderizado'
  const code = parsed && view === 'formatado' ? parsed.formatted : text
  const lines = useMemo(() => code.split('\n'), [code])
  const rawLines = useMemo(() => text.split('\n').length, [text])
  const wanted = searchOpen && showCode ? query : ''
  const { matches, truncated } = useMemo(() => findMatches(lines, wanted), [lines, wanted])
  // A match is shown also when it stands below the lines that were.
  const reach = matches[current]?.line ?? 0
  if (reach >= visible) setVisible(Math.min(lines.length, reach + LINE_PAGE))

  const choose = (next: View) => {
    setView(next)
    setVisible(LINE_PAGE)
    setCurrent(0)
  }
  const search = (next: string) => {
    setQuery(next)
    setCurrent(0)
  }
  const closeSearch = () => {
    setSearchOpen(false)
    search('')
  }
  useEffect(() => {
    if (!inUse || !showCode) return
    const press = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'f') return
      event.preventDefault()
      // The field must be there before it can take the focus.
      flushSync(() => setSearchOpen(true))
      field.current?.select()
      field.current?.focus()
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [inUse, showCode])

  const cut = text.trimEnd().endsWith(TRUNCATION_MARK) || (bytes ?? 0) > MAX_BYTES
  return (
    <>
      <div className="tools">
        <div>
          <span className="fact" title={t('texto.info.tamanho_titulo')}>
            <Icon>📄</Icon>
            {fileSize(bytes ?? text.length)}
          </span>
          <span className="fact" title={t('texto.info.linhas_titulo')}>
            <Icon>⏸</Icon>
            {tn('texto.info.linhas', rawLines)}
          </span>
          <span className="fact" title={t('texto.info.caracteres_titulo')}>
            <Icon>🔤</Icon>
            {tn('texto.info.caracteres', text.length)}
          </span>
          {showCode && (
            <>
              <Switch checked={wrap} onChange={setWrap} label={t('texto.acao.quebrar_linhas')} />
              <Button
                size="sm"
                variant="subtle"
                icon="🔎"
                title={t('texto.busca.abrir_titulo')}
                aria-expanded={searchOpen}
                onClick={() => setSearchOpen(!searchOpen)}
              >
                {t('acao.buscar')}
              </Button>
            </>
          )}
          <span className="spacer" />
          <Button
            size="sm"
            variant="subtle"
            icon="📋"
            title={t('texto.acao.copiar_tudo_titulo')}
            onClick={() => copy(text, tn('texto.copiar.ok_mensagem', rawLines))}
          >
            {t('texto.acao.copiar_tudo')}
          </Button>
          <IconButton
            size="sm"
            title={t('visualizador.acao.mostrar_pasta_dica')}
            onClick={() => showInFolder(path)}
          >
            📁
          </IconButton>
        </div>
      </div>
      {parsed && (
        <div className="text-views">
          <Tabs
            label={t('texto.visoes')}
            tabs={(['formatado', 'arvore', 'original'] as const).map((id) => ({
              id,
              label: t(`texto.json.aba_${id}`),
            }))}
            active={view}
            onChange={choose}
          />
          {view === 'arvore' && (
            <>
              <Button
                size="sm"
                variant="subtle"
                icon="➕"
                title={t('texto.json.expandir_titulo')}
                onClick={() => setTreeDepth(99)}
              >
                {t('texto.json.expandir')}
              </Button>
              <Button
                size="sm"
                variant="subtle"
                icon="➖"
                title={t('texto.json.recolher_titulo')}
                onClick={() => setTreeDepth(1)}
              >
                {t('texto.json.recolher')}
              </Button>
            </>
          )}
        </div>
      )}
      {mode === 'md' && (
        <div className="text-views">
          <Tabs
            label={t('texto.visoes')}
            tabs={(['renderizado', 'codigo'] as const).map((id) => ({ id, label: t(`texto.md.aba_${id}`) }))}
            active={view}
            onChange={choose}
          />
        </div>
      )}
      {(cut || (json && !parsed)) && (
        <div className="document-notes">
          {cut && (
            <Alert kind="warning" title={t('texto.truncado.titulo')}>
              {t('texto.truncado.mensagem', { tamanho: fileSize(bytes), limite: fileSize(MAX_BYTES) })}
            </Alert>
          )}
          {json && 'problem' in json && (
            <Alert kind="warning" title={t('texto.json.invalido_titulo')}>
              {t('texto.json.invalido_mensagem', { motivo: jsonErrorPt(json.problem, t) })}
            </Alert>
          )}
        </div>
      )}
      {searchOpen && showCode && (
        <SearchBar
          field={field}
          query={query}
          onQuery={search}
          matches={matches.length}
          truncated={truncated}
          current={current}
          onMove={(step) => setCurrent((current + step + matches.length) % matches.length)}
          lines={lines.length}
          onClose={closeSearch}
        />
      )}
      {view === 'renderizado' ? (
        <MarkdownText source={text} />
      ) : view === 'arvore' && parsed ? (
        <JsonTree key={treeDepth} name={name} value={parsed.value} openDepth={treeDepth} />
      ) : (
        <CodeView
          lines={lines}
          visible={visible}
          onShow={setVisible}
          wrap={wrap}
          matches={matches}
          current={current}
        />
      )}
    </>
  )
}

async function copy(text: string, message: string) {
  const { toast } = useStore.getState()
  if ((await copyText(text)).ok) toast({ kind: 'success', title: t('texto.copiar.ok_titulo'), message })
  else tellFailure('texto.copiar.erro_titulo', t('texto.copiar.erro_mensagem'))
}
