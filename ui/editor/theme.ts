/*
 * Builds the editor's dark theme from the CSS custom properties of the page. rTheme reads them
 * from the root element, hex brings short colours to full length, and the result goes to the
 * widget's defineTheme when the R language is registered. The values are read at the moment of the
 * call, so a theme already defined keeps the colours it was given.
 */
import type { editor } from 'monaco-editor/editor'

/**
 * Monaco accepts only letters, digits and hyphens in the name of a theme.
 */
export const THEME_ID = 'trevalion-dark'

/** The editor paints its own text, so it is given the interface's colours by value. */
export function rTheme(): editor.IStandaloneThemeData {
  // Properties are looked up on the html element, so one that is set only further down the page
  // isn't seen.
  const style = getComputedStyle(document.documentElement)
  // The alpha is two hex digits put after the six of the colour: 4d is 77 of 255, about 30%. This
  // needs properties that hold plain hex colours, not rgb() or names.
  const color = (token: string, alpha = '') => `${hex(style.getPropertyValue(token))}${alpha}`
  // Token rules take their colour without the leading #, unlike the entries under colors.
  const rule = (token: string, name: string, fontStyle?: string) => ({
    token,
    foreground: color(name).slice(1),
    fontStyle,
  })
  // The rule with the empty token is the default for text. A longer name wins over a shorter one,
  // so string.escape overrides string, and the .r that the grammar appends to its classes doesn't
  // stand in the way of a match.
  return {
    base: 'vs-dark',
    inherit: true,
    rules: [
      rule('', '--text'),
      rule('comment', '--code-comment', 'italic'),
      rule('string', '--code-text'),
      rule('string.quote', '--code-text'),
      rule('string.escape', '--code-number'),
      rule('number', '--code-number'),
      rule('number.hex', '--code-number'),
      rule('keyword', '--code-keyword'),
      rule('type.identifier', '--code-call'),
      rule('identifier', '--text'),
      rule('operator', '--dim'),
      rule('delimiter', '--dim'),
    ],
    colors: {
      'editor.background': color('--well'),
      'editor.foreground': color('--text'),
      'editorGutter.background': color('--well'),
      'editorCursor.foreground': color('--accent'),
      'editorLineNumber.foreground': color('--line-field'),
      'editorLineNumber.activeForeground': color('--accent'),
      'editor.selectionBackground': color('--accent', '4d'),
      'editor.inactiveSelectionBackground': color('--accent', '26'),
      'editorIndentGuide.background1': color('--line'),
      'editorIndentGuide.activeBackground1': color('--line-strong'),
      'editorWidget.background': color('--raised'),
      'editorWidget.border': color('--line-strong'),
      'editorSuggestWidget.background': color('--raised'),
      'editorSuggestWidget.border': color('--line-strong'),
      'editorSuggestWidget.selectedBackground': color('--hover'),
      'editorBracketMatch.background': color('--accent', '22'),
      'editorBracketMatch.border': color('--accent', '66'),
      'editorBracketHighlight.foreground1': color('--dim'),
      'editorBracketHighlight.foreground2': color('--code-call'),
      'editorBracketHighlight.foreground3': color('--code-keyword'),
      'editorBracketHighlight.unexpectedBracket.foreground': color('--err'),
      'scrollbarSlider.background': color('--dim', '33'),
      'scrollbarSlider.hoverBackground': color('--dim', '55'),
      'scrollbarSlider.activeBackground': color('--dim', '77'),
      'minimap.background': color('--well'),
      focusBorder: color('--accent'),
    },
  }
}

/** The build shortens colours ("#fff"), the editor wants them whole. */
function hex(value: string): string {
  // "#1af" has length 4 and becomes "#11aaff"; other lengths pass unchanged. The trim comes first
  // because a custom property may keep the blank after its colon, which would spoil the count.
  const color = value.trim()
  return color.length === 4 ? `#${[...color.slice(1)].map((digit) => digit + digit).join('')}` : color
}
