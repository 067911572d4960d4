import type { editor } from 'monaco-editor/editor'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Loading, t } from '../shell'
import './editor.css'
import { LANGUAGE_ID } from './language'
import { carregarEditor, FONT_FAMILY, type Monaco } from './load'
import { PlainText } from './PlainText'
import type { Appearance, REditorProps } from './props'
import { THEME_ID } from './theme'

/** An editor of R code; a plain text area where the widget can't be loaded. */
export function REditor(props: REditorProps) {
  const [widget, setWidget] = useState<Monaco | 'failed' | null>(null)
  useEffect(() => {
    let shown = true
    carregarEditor().then(
      (monaco) => shown && setWidget(monaco),
      (error) => {
        console.error('[editor]', error)
        if (shown) setWidget('failed')
      },
    )
    return () => {
      shown = false
    }
  }, [])

  const settings = { readOnly: false, fontSize: 13, tabSize: 2, ...props }
  return (
    <div className="r-editor">
      {widget === null ? (
        <Loading text={t('laboratorio.codigo.abrindo')} />
      ) : widget === 'failed' ? (
        <PlainText {...settings} />
      ) : (
        <Widget monaco={widget} {...settings} />
      )}
    </div>
  )
}

function Widget({ monaco, ...props }: Appearance & { monaco: Monaco }) {
  const { value, tabSize } = props
  const container = useRef<HTMLDivElement>(null)
  const living = useRef<editor.IStandaloneCodeEditor>(null)
  const latest = useRef(props)
  const replacing = useRef(false)
  useLayoutEffect(() => {
    latest.current = props
  })

  useLayoutEffect(() => {
    const model = monaco.editor.createModel(latest.current.value, LANGUAGE_ID)
    const widget = monaco.editor.create(container.current!, {
      ...SETTINGS,
      ariaLabel: `${t('laboratorio.codigo.editor')}. ${t('laboratorio.codigo.sair')}`,
      model,
    })
    widget.addAction({
      id: 'trevalion.executar',
      label: 'Executar script R',
      keybindings: [monaco.KeyMod.CtrlCmd | monaco.KeyCode.Enter],
      contextMenuGroupId: 'navigation',
      contextMenuOrder: 0,
      run: () => latest.current.onRun?.(),
    })
    letKeyboardLeave(widget, monaco)
    model.onDidChangeContent(() => {
      if (!replacing.current) latest.current.onChange(model.getValue())
    })
    living.current = widget
    return () => {
      living.current = null
      widget.dispose()
      model.dispose()
    }
  }, [monaco])

  const { readOnly, fontSize, wordWrap, minimap } = props
  useLayoutEffect(() => {
    living.current?.updateOptions({
      readOnly,
      fontSize,
      wordWrap: wordWrap ? 'on' : 'off',
      minimap: { enabled: minimap === true },
    })
  }, [readOnly, fontSize, wordWrap, minimap])
  useLayoutEffect(() => {
    living.current?.getModel()?.updateOptions({ tabSize, indentSize: tabSize, insertSpaces: true })
  }, [tabSize])

  useLayoutEffect(() => {
    const widget = living.current
    if (!widget || widget.getValue() === value) return
    const position = widget.getPosition()
    replacing.current = true
    widget.setValue(value) // also ends what "undo" can reach: the text before belonged to something else
    replacing.current = false
    if (position) widget.setPosition(position)
  }, [value])

  return <div className="widget" ref={container} />
}

/** Tab indents. After Escape it goes on to what follows the editor, or the keyboard would be caught in it. */
function letKeyboardLeave(widget: editor.IStandaloneCodeEditor, { KeyCode }: Monaco) {
  const leaving = (tabFocusMode: boolean) => widget.updateOptions({ tabFocusMode })
  widget.onKeyDown(({ keyCode }) => {
    if (keyCode === KeyCode.Escape) leaving(true)
    else if (keyCode !== KeyCode.Tab && keyCode !== KeyCode.Shift) leaving(false)
  })
  widget.onDidBlurEditorWidget(() => leaving(false))
}

const SETTINGS: editor.IStandaloneEditorConstructionOptions = {
  theme: THEME_ID,
  fontFamily: FONT_FAMILY,
  automaticLayout: true,
  scrollBeyondLastLine: false,
  renderLineHighlight: 'none', // the line's number tells
  overviewRulerLanes: 0,
  renderWhitespace: 'selection',
  smoothScrolling: true,
  cursorBlinking: 'smooth',
  padding: { top: 10, bottom: 24 },
  fixedOverflowWidgets: true,
  scrollbar: { verticalScrollbarSize: 10, horizontalScrollbarSize: 10 },
  bracketPairColorization: { enabled: true },
}
