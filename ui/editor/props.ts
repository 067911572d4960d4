export interface REditorProps {
  value: string
  /** Called with the whole text after every edit by hand. */
  onChange: (text: string) => void
  readOnly?: boolean
  /** Pixels. */
  fontSize?: number
  /** Spaces of one step of indentation. */
  tabSize?: number
  wordWrap?: boolean
  minimap?: boolean
  /** Ctrl+Enter, or Cmd+Enter on a Mac. */
  onRun?: () => void
}

export type Appearance = Required<Pick<REditorProps, 'readOnly' | 'fontSize' | 'tabSize'>> & REditorProps
