/*
 * Draws the dashboard section that matches the model catalogue against the open document and
 * counts the ready models of each family. BlocoIA takes the catalogue from useModelos once and
 * hands the same array to Suggestion and Families. Suggestion takes a document from the store and
 * leads to the models screen with a matching filter. Families groups the catalogue with
 * familyRows, counts the entries whose state is "pronto", and lets Family draw one row for each
 * group.
 */
import { useMemo } from 'react'
import { rotuloSequencia } from '../../shared/compat'
import {
  type Models,
  modelosQueLeem,
  modelosQuePedem,
  reconhecer,
  useModelos,
  useModelStatuses,
} from '../models'
import {
  Alert,
  Button,
  Icon,
  kindLabel,
  Loading,
  navigate,
  number,
  ROUTES,
  Section,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { Link } from './Link'
import { type FamilyRow, familyRows } from './summary'

/** Which AI models could serve the open document, and how many of each family are on this machine. */
export function BlocoIA() {
  const { t } = useI18n()
  const { catalogo, carregando, erro, recarregar } = useModelos()
  // A reload with entries already at hand keeps the rows on screen; Loading replaces them only
  // while the catalogue is still empty. An error doesn't remove the rows either, since the alert
  // stands above them.
  const loading = carregando && catalogo.length === 0
  return (
    <Section
      icon="🧠"
      title={t('painel.ia.titulo')}
      aside={
        <Link title={t('painel.ia.ver_galeria_dica')} onFollow={() => navigate(ROUTES.models)}>
          {t('painel.ia.ver_galeria')}
        </Link>
      }
    >
      {erro && (
        <Alert
          kind="warning"
          title={t('painel.ia.erro', { erro })}
          action={
            <Button size="sm" loading={carregando} onClick={recarregar}>
              {t('acao.tentar_novamente')}
            </Button>
          }
        >
          {t('painel.ia.subtitulo')}
        </Alert>
      )}
      {loading ? (
        <Loading />
      ) : (
        <div className="rows">
          <Suggestion catalogo={catalogo} />
          <Families catalogo={catalogo} />
        </div>
      )}
    </Section>
  )
}

function Suggestion({ catalogo }: Pick<Models, 'catalogo'>) {
  const { t, tn } = useI18n()
  // When no open document has the active path, the last one of openDocs stands in, so this is
  // undefined only if nothing is open.
  const document = useStore(
    ({ openDocs, activeDocPath }) => openDocs.find(({ path }) => path === activeDocPath) ?? openDocs.at(-1),
  )
  if (!document) return <div>{t('painel.ia.sugestao.sem_arquivo')}</div>

  const { name: arquivo, path, kind } = document
  // Only a nifti document goes through reconhecer. For other kinds the empty object leaves
  // sequencia null by its default and evidencia undefined.
  const { sequencia = null, evidencia } = kind === 'nifti' ? reconhecer(path) : {}
  // Whether sequencia is set decides the models here, the sentence below and the filter that the
  // button passes on. The three must agree, or the count would not belong to the list that opens.
  const suggested = sequencia ? modelosQuePedem(catalogo, sequencia) : modelosQueLeem(catalogo, kind)
  const count = suggested.length
  const line = sequencia
    ? tn('painel.ia.sugestao.sequencia', count, { sequencia: rotuloSequencia(sequencia, t), arquivo })
    : tn('painel.ia.sugestao.tipo', count, { tipo: kindLabel(kind), arquivo })
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form
    <div className="suggestion" role="group" aria-label={t('painel.ia.sugestao.rotulo')}>
      <div>
        <div className="cut" title={line}>
          {line}
        </div>
        <div className="faint small">
          {evidencia && t('painel.ia.sugestao.evidencia', { evidencia })} {t('painel.ia.sugestao.nota')}
        </div>
      </div>
      {count > 0 && (
        <Button
          size="sm"
          title={t('painel.ia.sugestao.ver_dica')}
          onClick={() => navigate(ROUTES.models, sequencia ? { sequencia } : { tipo: kind })}
        >
          {t('painel.ia.sugestao.ver')}
        </Button>
      )}
    </div>
  )
}

function Families({ catalogo }: Pick<Models, 'catalogo'>) {
  // familyRows gives rows with no entries too, so an empty catalogue is turned into no rows here
  // instead of a list of empty families.
  const rows = useMemo(() => (catalogo.length > 0 ? familyRows(catalogo) : []), [catalogo])
  // One count for each row, in the order of rows; ready[i] below relies on that.
  const ready = useModelStatuses((estadoDe) =>
    rows.map(({ entries }) => entries.filter((entry) => estadoDe(entry).state === 'pronto').length),
  )
  return rows.map((row, i) => <Family key={row.key} row={row} ready={ready[i]!} />)
}

function Family({ row: { key, icon, familia, entries }, ready }: { row: FamilyRow; ready: number }) {
  const { t } = useI18n()
  const name = t(`painel.ia.familia.${key}`)
  const total = entries.length
  const what = (
    <>
      <Icon>{icon}</Icon>
      <span>{name}</span>
      <span className="faint small cut">{t(`painel.ia.familia.${key}_resumo`)}</span>
    </>
  )
  // A family without models is a plain div, so it can't be followed. Returning here also means
  // that total is above zero in the code below.
  if (total === 0)
    return (
      <div className="family none">
        {what}
        <Tag>{t('painel.ia.familia.vazia')}</Tag>
      </div>
    )
  // With 4 entries, 4 ready ones give the tag "ok", 1 to 3 give "warn", and none leaves it without
  // a variant.
  return (
    <button
      type="button"
      className="family"
      title={t('painel.ia.abrir_familia', { familia: name })}
      onClick={() => navigate(ROUTES.models, { familia })}
    >
      {what}
      <Tag variant={ready === total ? 'ok' : ready > 0 ? 'warn' : undefined}>
        {t('painel.ia.contagem', { prontos: number(ready), total: number(total) })}
      </Tag>
    </button>
  )
}
