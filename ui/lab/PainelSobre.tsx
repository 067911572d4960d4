/*
 * Shows the chosen card in full: heading tags, description, models, packages, accepted inputs and
 * references. Its data and callbacks come in as props, and nothing is stored here. The panel takes
 * meta out and spreads the rest to the model and package sections; the latter passes it on to a
 * list that settles on plain names, a loading text, an error or one row per package. Clicks on
 * refresh and install travel back up through the callbacks.
 */
import type { ModelCatalogEntry } from '../../shared/models'
import type { RPackageStatus } from '../../shared/runtimes'
import type { RScriptMeta } from '../../shared/scripts'
import { CardModel, type Weights } from '../models'
import {
  Alert,
  ajudaDaEntrada,
  Button,
  dateTime,
  Empty,
  Icon,
  IconButton,
  Loading,
  number,
  resumoDoScript,
  rotuloDaEntrada,
  Scroll,
  scriptTime,
  Tag,
  tituloDoScript,
  useI18n,
} from '../shell'
import { categoriaDe } from './catalog'
import { kindsText } from './inputs'
import { textoDaFaixa } from './params'

/**
 * Merges both sets of props so that the panel can hand them on as one rest object; a new prop in
 * either parent interface reaches the sections without a change in the panel.
 */
export interface PainelSobreProps extends PackagesProps, CardModelsProps {
  /** As read from the card, untranslated. */
  meta: RScriptMeta | null
}

export interface PackagesProps {
  /**
   * null as long as there is no list. It is searched by name, so its order doesn't matter and it
   * may lack some packages.
   */
  pacotes: RPackageStatus[] | null
  /**
   * When not empty, it is shown in place of the rows, even if pacotes still holds a list.
   */
  pacotesErro: string | null
  /**
   * Locks the refresh button, but replaces the list with a loading text only while pacotes is
   * null.
   */
  pacotesCarregando: boolean
  instalando: boolean
  /** Needed packages that are known to be missing. */
  ausentes: string[]
  /**
   * When false, packages are listed as plain names without a status, and the refresh button is
   * off.
   */
  rDisponivel: boolean
  onAtualizar: () => void
  onInstalar: () => void
}

export interface CardModelsProps {
  modelosDoCartao: ModelCatalogEntry[]
  /** The actions on the models' weights. */
  pesos: Weights
}

/** What the chosen card does, needs and rests on. */
export function PainelSobre({ meta, ...props }: PainelSobreProps) {
  const { t, tn, idioma } = useI18n()
  // The hook above has to run before this return, since React needs the same hooks on each render.
  // Packages relies on this check, as its meta can't be null.
  if (!meta)
    return (
      <Empty icon="ℹ" title={t('laboratorio.sobre.vazio.titulo')}>
        {t('laboratorio.sobre.vazio.texto')}
      </Empty>
    )

  const category = categoriaDe(t, meta.category)
  const { min, max } = meta.inputs
  // May be empty, in which case its paragraph is left out.
  const help = ajudaDaEntrada(t, meta.id, meta.inputs)
  // The key on Scroll changes with the card, so another card gets new elements instead of the ones
  // already scrolled.
  return (
    <Scroll className="scroll about" key={meta.id}>
      <header>
        <h2>{tituloDoScript(t, meta)}</h2>
        <div className="tags">
          <Tag variant="violet" title={category.description}>
            <Icon>{category.icon}</Icon> {category.label}
          </Tag>
          {meta.builtin ? (
            <Tag>{t('laboratorio.sobre.catalogo')}</Tag>
          ) : (
            <Tag variant="ok">{t('laboratorio.script.minha_copia')}</Tag>
          )}
          {meta.estimatedTime && (
            <Tag title={t('laboratorio.sobre.tempo_estimado')}>
              <Icon>⏱</Icon> {scriptTime(t, meta)}
            </Tag>
          )}
          {meta.updatedAt && (
            <Tag title={t('laboratorio.sobre.modificado_em')}>{dateTime(meta.updatedAt)}</Tag>
          )}
        </div>
      </header>
      {/* Descriptions are written in Portuguese only. */}
      {idioma !== 'pt' && <p>{resumoDoScript(t, meta)}</p>}
      {paragraphs(meta.description).map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      <CardModels {...props} />
      <Packages meta={meta} {...props} />
      <section>
        <h3>{t('laboratorio.sobre.entradas')}</h3>
        <p>{rotuloDaEntrada(t, meta.id, meta.inputs)}</p>
        <p className="dim">
          {textoDaFaixa(t, tn, min, max)} · {kindsText(t, meta.inputs)}
        </p>
        {help && <p className="dim">{help}</p>}
      </section>
      {meta.references && meta.references.length > 0 && (
        <section>
          <h3>{t('laboratorio.sobre.referencias')}</h3>
          <ul className="bullets">
            {meta.references.map((reference) => (
              <li key={reference}>{reference}</li>
            ))}
          </ul>
        </section>
      )}
      {meta.tags.length > 0 && (
        <div className="tags">
          {meta.tags.map((tag) => (
            <Tag key={tag}>#{tag}</Tag>
          ))}
        </div>
      )}
      <p className="small faint path" title={meta.filePath}>
        {t('laboratorio.sobre.arquivo', { caminho: meta.filePath })}
        {meta.derivedFrom && ` · ${t('laboratorio.sobre.derivado', { origem: meta.derivedFrom })}`}
      </p>
    </Scroll>
  )
}

function CardModels({ modelosDoCartao, pesos }: CardModelsProps) {
  const { t, tn } = useI18n()
  // Cards without models get no section at all, not even a heading.
  if (modelosDoCartao.length === 0) return null
  return (
    <section>
      <h3>{tn('laboratorio.ia.titulo', modelosDoCartao.length)}</h3>
      <p className="dim">{t('laboratorio.ia.baixar_antes')}</p>
      {modelosDoCartao.map((entry) => (
        <CardModel key={entry.id} entry={entry} pesos={pesos} />
      ))}
      <p className="small faint">{t('laboratorio.ia.uso_pesquisa')}</p>
    </section>
  )
}

/**
 * Keeps the heading and the refresh button in view whatever the list below shows, so a query that
 * failed can be repeated from here.
 */
function Packages({ meta, ...props }: PackagesProps & { meta: RScriptMeta }) {
  const { t } = useI18n()
  // Read from props, not taken out of it: PackageList extends the same interface and must still
  // receive them through the spread.
  const { rDisponivel, pacotesCarregando, onAtualizar } = props
  // A card may leave optionalPackages out; the empty array lets PackageList count and join it
  // without a check.
  const optional = meta.optionalPackages ?? []
  return (
    <section>
      <div className="section-head">
        <h3>{t('laboratorio.sobre.pacotes')}</h3>
        <span className="spacer" />
        <IconButton
          size="sm"
          title={t('laboratorio.sobre.pacotes.verificar')}
          disabled={!rDisponivel || pacotesCarregando}
          onClick={onAtualizar}
        >
          ↻
        </IconButton>
      </div>
      <PackageList required={meta.packages} optional={optional} {...props} />
    </section>
  )
}

interface PackageListProps extends PackagesProps {
  required: string[]
  optional: string[]
}

/**
 * Goes through its cases in a fixed order: nothing to list, no R, first loading, error, rows. An
 * earlier case hides the later ones, so a card without packages never shows an error of the query.
 */
function PackageList({ required, optional, ...props }: PackageListProps) {
  const { t } = useI18n()
  const { pacotes, pacotesErro, pacotesCarregando, rDisponivel, ausentes, instalando, onInstalar } = props
  if (required.length + optional.length === 0)
    return <p className="dim">{t('laboratorio.sobre.pacotes.nenhum')}</p>
  if (!rDisponivel) {
    // join gives '' for an empty array, and || then picks the text for an empty list. With ['a',
    // 'b'] the result is 'a, b'.
    const exigidos = required.join(', ') || t('laboratorio.sobre.pacotes.lista_vazia')
    // Stays '' without optional packages, which drops the suffix below but keeps the closing full
    // stop.
    const lista = optional.join(', ')
    return (
      <p className="dim">
        {t('laboratorio.sobre.pacotes.sem_r', { exigidos })}
        {lista && ` · ${t('laboratorio.sobre.pacotes.opcionais_inline', { lista })}`}.
      </p>
    )
  }
  // A refresh with a list already in hand passes this line, so the rows stay in view while R is
  // asked again.
  if (pacotesCarregando && !pacotes) return <Loading text={t('laboratorio.sobre.pacotes.consultando')} />
  if (pacotesErro)
    return (
      <Alert kind="error" title={t('laboratorio.sobre.pacotes.erro')}>
        {pacotesErro}
      </Alert>
    )
  // Serves both lists. Its parameter optional is a flag and shadows the array of that name. A
  // package that pacotes doesn't hold gets an undefined status, as do all of them while pacotes is
  // null.
  const rows = (names: string[], optional: boolean) => (
    <div className="rows">
      {names.map((name) => (
        <PackageRow
          key={name}
          name={name}
          optional={optional}
          status={pacotes?.find((status) => status.name === name)}
        />
      ))}
    </div>
  )
  // The install button depends on ausentes alone, not on the rows: with two names in it, the label
  // counts 2 and the tooltip lists both.
  return (
    <>
      <p className="small dim">
        {t(required.length ? 'laboratorio.sobre.pacotes.exigidos' : 'laboratorio.sobre.pacotes.sem_exigidos')}
      </p>
      {required.length > 0 && rows(required, false)}
      {optional.length > 0 && (
        <>
          <p className="small dim">{t('laboratorio.sobre.pacotes.opcionais')}</p>
          {rows(optional, true)}
          <p className="small faint">{t('laboratorio.sobre.pacotes.opcionais_nota')}</p>
        </>
      )}
      {ausentes.length > 0 && (
        <Button
          variant="primary"
          icon="⬇"
          loading={instalando}
          title={t('laboratorio.sobre.pacotes.instalar.dica', { lista: ausentes.join(', ') })}
          onClick={onInstalar}
        >
          {t('laboratorio.sobre.pacotes.instalar', { n: number(ausentes.length) })}
        </Button>
      )}
    </>
  )
}

interface PackageRowProps {
  name: string
  optional: boolean
  /** undefined: R was not asked, or did not speak of it. */
  status: RPackageStatus | undefined
}

/**
 * Tests for a missing status first, so that a package nobody reported on isn't shown as absent.
 * One that is known to be absent is a warning if optional and an error if required.
 */
function PackageRow({ name, optional, status }: PackageRowProps) {
  const { t } = useI18n()
  return (
    <div>
      <span className="mono cut" title={status?.purpose || name}>
        {name}
      </span>
      <span className="spacer" />
      {!status ? (
        <Tag variant="warn">{t('laboratorio.pacote.desconhecido')}</Tag>
      ) : status.installed ? (
        <Tag variant="ok">
          {status.version
            ? t('laboratorio.pacote.instalado_versao', { versao: status.version })
            : t('laboratorio.pacote.instalado')}
        </Tag>
      ) : optional ? (
        <Tag variant="warn">{t('laboratorio.pacote.ausente_opcional')}</Tag>
      ) : (
        <Tag variant="err">{t('laboratorio.pacote.ausente')}</Tag>
      )}
    </div>
  )
}

function paragraphs(text: string): string[] {
  // Two or more line breaks in a row end a paragraph, while a single one stays inside it:
  // 'A\nB\n\n\nC' gives 'A\nB' and 'C'. Pieces of mere white space are dropped, so an empty text
  // gives an empty array.
  return text.split(/\n{2,}/).filter((paragraph) => paragraph.trim())
}
