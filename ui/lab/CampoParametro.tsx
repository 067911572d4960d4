/*
 * Draws one script parameter as a labelled field and picks the control from `param.type`; for
 * column parameters it also depends on whether any column names are known. The value belongs to
 * the caller: the controls show `valor` and hand edits back through `onChange` as text, a boolean
 * or a list of strings. The field itself keeps just whether it has been left once, which helps to
 * decide when its error appears. Where there is nothing to pick from, column names are typed by
 * hand instead.
 */
import { useState } from 'react'
import type { ScriptParam } from '../../shared/scripts'
import { Field, Spinner, Switch, useI18n } from '../shell'
import { defaultText, estaVazio, type FormValue } from './params'
import { TickBoxes } from './TickBoxes'

export interface CampoParametroProps {
  /** In the screen's language. */
  param: ScriptParam
  valor: FormValue
  /** Shown as dots. */
  isSecret: boolean
  erro?: string
  /** The columns of the table among the inputs, in their order. */
  colunas: string[]
  /**
   * While this is true, a column parameter shows a spinner in place of its control, so no choice
   * can be made from a list that is still being read.
   */
  colunasCarregando: boolean
  /**
   * Shown in the hint when there is a table but its column list came out empty.
   */
  colunasErro: string | null
  temTabela: boolean
  /** The card takes a table, and nothing else has its place. */
  takesTable: boolean
  onChange: (value: FormValue) => void
}

export function CampoParametro(props: CampoParametroProps) {
  const { t, tn } = useI18n()
  const { param, valor, erro, colunas, colunasCarregando } = props
  const picksColumns = param.type === 'column' || param.type === 'columns'
  // While the columns load, both `named` and `typed` are false, so the hint is the plain help
  // text. Afterwards exactly one of them is true for a column parameter, and both stay false for
  // other types.
  const named = picksColumns && !colunasCarregando && colunas.length > 0
  const typed = picksColumns && !colunasCarregando && colunas.length === 0

  let hint = param.help
  // The notice explains why names must be typed. When there is no table and the card takes none,
  // typing is the normal way and the help stands alone.
  if (typed && (props.temTabela || props.takesTable)) hint = joined(columnsNotice(props), param.help)
  // With three columns ticked, the hint becomes the counted text for 3, a full stop, and then the
  // help if there is one.
  if (named && Array.isArray(valor) && valor.length > 0)
    hint = joined(`${tn('laboratorio.param.colunas_escolhidas', valor.length)}.`, param.help)

  // Nobody is told off for a field that they have not come to yet.
  const [touched, setTouched] = useState(false)
  // A filled field shows its error at once, even before the first blur. `touched` never goes back
  // to false while the field stays mounted, so clearing it later brings the error out too.
  const told = touched || !estaVazio(param, valor) ? erro : undefined

  return (
    <Field
      label={param.required ? `${param.label} *` : param.label}
      hint={hint}
      error={
        told && (
          <>
            {told}
            {hint && <span className="hint">{hint}</span>}
          </>
        )
      }
      onBlur={() => setTouched(true)}
      className={named && param.type === 'columns' ? 'whole' : undefined}
    >
      {picksColumns && colunasCarregando ? (
        <span className="loading">
          <Spinner /> {t('laboratorio.param.lendo_colunas')}
        </span>
      ) : (
        <Control {...props} />
      )}
    </Field>
  )

  // The order matters: a missing table is reported before a read error. The last text is for a
  // table that gave neither names nor an error.
  function columnsNotice({ temTabela, colunasErro }: CampoParametroProps): string {
    if (!temTabela) return t('laboratorio.param.sem_tabela')
    if (colunasErro) return t('laboratorio.param.erro_colunas', { erro: colunasErro })
    return t('laboratorio.param.colunas_ilegiveis')
  }
}

function Control({ param, valor, isSecret, colunas, onChange }: CampoParametroProps) {
  const { t } = useI18n()
  // `valor` is a union, so a value of another shape than the control needs is shown as empty text
  // or an empty list.
  const text = typeof valor === 'string' ? valor : ''
  const list = Array.isArray(valor) ? valor : []
  const padrao = defaultText(param)

  switch (param.type) {
    case 'boolean':
      return (
        <Switch
          checked={valor === true}
          onChange={onChange}
          label={t(valor === true ? 'laboratorio.param.sim' : 'laboratorio.param.nao')}
        />
      )
    // The number stays text on its way to `onChange`; nothing is converted here. `inputMode`
    // suggests an on-screen keyboard and does not keep letters out.
    case 'number':
    case 'integer':
      return (
        <TextInput
          valor={text}
          onChange={onChange}
          placeholder={padrao || t('laboratorio.param.padrao')}
          inputMode="decimal"
        />
      )
    // The empty option is there just while nothing is chosen. Once a value is picked it
    // disappears, so this list offers no way back to empty.
    case 'select':
      return (
        <select className="input" value={text} onChange={(event) => onChange(event.target.value)}>
          {text === '' && (
            <option value="">
              {t(param.required ? 'laboratorio.param.selecione' : 'laboratorio.param.padrao')}
            </option>
          )}
          {param.options?.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
      )
    case 'multiselect':
      if (!param.options?.length)
        return <span className="dim small">{t('laboratorio.param.sem_opcoes')}</span>
      return <TickBoxes options={param.options} chosen={list} onChange={onChange} />
    case 'column':
      if (colunas.length === 0)
        return (
          <TextInput
            valor={text}
            onChange={onChange}
            placeholder={t('laboratorio.param.placeholder_coluna')}
          />
        )
      // A chosen name that the present table lacks gets an option of its own. With `text` "idade"
      // and columns ["peso"], the select would otherwise have no option for its value and could
      // not show what is stored.
      return (
        <select className="input" value={text} onChange={(event) => onChange(event.target.value)}>
          <option value="">{t('laboratorio.param.selecione_coluna')}</option>
          {text !== '' && !colunas.includes(text) && (
            <option value={text}>{t('laboratorio.param.coluna_ausente', { coluna: text })}</option>
          )}
          {[...new Set(colunas)].map((coluna) => (
            <option key={coluna} value={coluna}>
              {coluna}
            </option>
          ))}
        </select>
      )
    // Repeated names are merged before they become options: ["a", "b", "a"] gives two boxes, since
    // the name is the only thing that tells one option from another.
    case 'columns':
      if (colunas.length === 0) return <ColumnNames nomes={list} onChange={onChange} />
      return (
        <TickBoxes
          options={[...new Set(colunas)].map((coluna) => ({ value: coluna, label: coluna }))}
          chosen={list}
          onChange={onChange}
        />
      )
    // The one case that passes `isSecret` on, so a secret is dotted when its type falls through to
    // here.
    default:
      return <TextInput valor={text} onChange={onChange} placeholder={padrao} isSecret={isSecret} />
  }
}

interface TextInputProps {
  valor: string
  onChange: (text: string) => void
  placeholder: string
  inputMode?: 'decimal'
  isSecret?: boolean
}

/**
 * `new-password` asks the browser not to fill in a password it has saved.
 */
function TextInput({ valor, onChange, placeholder, inputMode, isSecret }: TextInputProps) {
  return (
    <input
      className="input"
      type={isSecret ? 'password' : 'text'}
      autoComplete={isSecret ? 'new-password' : undefined}
      value={valor}
      placeholder={placeholder}
      inputMode={inputMode}
      spellCheck={false}
      onChange={(event) => onChange(event.target.value)}
    />
  )
}

interface ColumnNamesProps {
  nomes: string[]
  onChange: (nomes: string[]) => void
}

/** Keeps the text as it is typed, commas at the end included, until the names change from outside. */
function ColumnNames({ nomes, onChange }: ColumnNamesProps) {
  const { t } = useI18n()
  // The raw text is kept together with the names read from it, so that a later render can tell
  // whether the names passed in are still those.
  const [typed, setTyped] = useState({ text: '', nomes: [] as string[] })
  // Compared by content, because the arrays need not be the same object. After typing "a, " the
  // names are ["a"]; they come back as ["a"], so the text keeps its comma. Redrawn from the names
  // it would be "a", and a second name could not be started.
  const own = typed.nomes.join('\n') === nomes.join('\n')
  return (
    <TextInput
      valor={own ? typed.text : nomes.join(', ')}
      placeholder={t('laboratorio.param.placeholder_colunas')}
      onChange={(text) => {
        // Blank pieces are dropped: " a, ,b," gives ["a", "b"].
        const nomes = text
          .split(',')
          .map((nome) => nome.trim())
          .filter(Boolean)
        // Both are set in the same event, so the names kept here match the ones that come back
        // from the caller.
        setTyped({ text, nomes })
        onChange(nomes)
      }}
    />
  )
}

function joined(first: string, second: string | undefined): string {
  return second ? `${first} ${second}` : first
}
