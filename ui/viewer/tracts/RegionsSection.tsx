/*
 * Lets the user pick a mask and give its regions roles that decide which streamlines are shown.
 * The path leads from a mask to its place in space, then to an index of the streamlines, and only
 * with these three is `Selection` rendered with the roles, the summary and the export. Its parts
 * read the results back from the state, where the selection and the index are kept. Components
 * further down rely on these conditions and take the mask or the index as present.
 */
import type { TextKey } from '../../../shared/i18n'
import { Alert, Button, number, Select, Spinner, Switch, useI18n, useOneAtATime } from '../../shell'
import type { Segment } from '../kit'
import { RegionRoles, type SelectionRole } from '../streamlines'
import {
  abrirMascara,
  chooseMask,
  corDeRotulo,
  definirPapel,
  exportarSelecao,
  geometryOf,
  isFiltered,
  maskOf,
  masksOf,
  regionsOf,
} from './regions'
import { useTract, useTractState } from './state'
import { useChosen } from './words'

/** Which streamlines are shown, by the regions through which they run. */
export function RegionsSection() {
  const view = useTract()
  const { t } = useI18n()
  const [opening, open] = useOneAtATime()
  const mask = useTractState(maskOf)
  // Holds either a text key, recognised by its start "tratos.", or a finished message that is
  // shown as it is.
  const error = useTractState((state) => state.erroRegioes)
  const building = useTractState((state) => state.construindoIndice)
  const isReady = useTractState((state) => state.indice !== null)
  // A mask without geometry cannot be laid over the streamlines, so it brings a warning in place
  // of the roles. The uses below test `mask` first, so having no mask brings no warning.
  const hasPlace = geometryOf(mask) !== null
  // `Selection` and its child `Cost` read `indice` without a null check. Loosening the condition
  // on `isReady` would make them fail.
  return (
    <section>
      <div className="section-head">
        <h3>{t('tratos.regioes.titulo')}</h3>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          icon="📂"
          title={t('tratos.regioes.abrir_dica')}
          loading={opening}
          onClick={() => open(() => abrirMascara(view))}
        >
          {t(opening ? 'tratos.regioes.abrindo' : 'tratos.regioes.abrir')}
        </Button>
      </div>
      {mask ? <MaskChoice /> : <p>{t('tratos.regioes.vazio')}</p>}
      {error && (
        <Alert kind="error" title={t('tratos.regioes.erro_titulo')}>
          {error.startsWith('tratos.') ? t(error as TextKey) : error}
        </Alert>
      )}
      {mask && !hasPlace && (
        <Alert kind="warning" title={t('tratos.regioes.sem_geometria_titulo')}>
          {t('tratos.regioes.sem_geometria')}
        </Alert>
      )}
      {building && (
        <p role="status">
          <Spinner /> {t('tratos.regioes.construindo')}
        </p>
      )}
      {mask && hasPlace && isReady && <Selection segments={mask.segmentos} />}
    </section>
  )
}

function MaskChoice() {
  const view = useTract()
  const { t } = useI18n()
  // The parent renders this component only when there is a mask.
  const mask = useTractState(maskOf)!
  const file = useTractState((state) => state.mascaraDeArquivo)
  // Serialised so that the selector yields a string, which compares by content; the mapped pairs
  // would be new arrays on each call. JSON keeps keys and labels intact whatever characters they
  // contain.
  const names = useTractState((state) =>
    JSON.stringify(masksOf(state).map(({ chave, rotulo }) => [chave, rotulo])),
  )
  // Whether the mask came from a file is told by identity with `mascaraDeArquivo`, so the state
  // must hold the same object in both places and not a copy.
  return (
    <>
      <Select
        label={t('tratos.regioes.mascara')}
        value={mask.chave}
        options={JSON.parse(names) as [string, string][]}
        onChange={(chave) => chooseMask(view, chave)}
      />
      <p className="faint">{t(mask === file ? 'tratos.regioes.de_arquivo' : 'tratos.regioes.ao_vivo')}</p>
    </>
  )
}

function Selection({ segments }: { segments: readonly Segment[] }) {
  const view = useTract()
  const { t } = useI18n()
  const [exporting, run] = useOneAtATime()
  const filtered = useTractState(isFiltered)
  // Counts as 0 until a selection has been worked out, which keeps the export disabled.
  const kept = useTractState((state) => state.selecao?.quantos ?? 0)
  const outside = useTractState((state) => state.indice!.foraDoVolume)
  const mostrarContexto = useTractState((state) => state.mostrarContexto)
  // Exporting needs a filter in force and at least one streamline left. Clearing needs just the
  // filter, so a choice that leaves nothing can still be undone; it replaces all roles by an empty
  // object.
  return (
    <>
      <p>{t('tratos.regioes.explicacao')}</p>
      {segments.length === 0 && <p>{t('tratos.regioes.sem_segmentos')}</p>}
      <Regions segments={segments} />
      <Summary />
      {outside > 0 && <p>{t('tratos.regioes.fora_do_volume', { n: number(outside) })}</p>}
      <Switch
        label={t('tratos.regioes.contexto')}
        title={t('tratos.regioes.contexto_dica')}
        checked={mostrarContexto}
        onChange={(checked) => view.setState({ mostrarContexto: checked })}
      />
      <div className="buttons">
        <Button
          size="sm"
          title={t('tratos.regioes.exportar_dica')}
          loading={exporting}
          disabled={!filtered || kept === 0}
          onClick={() => run(() => exportarSelecao(view))}
        >
          {t(exporting ? 'tratos.regioes.exportando' : 'tratos.regioes.exportar')}
        </Button>
        <Button size="sm" variant="subtle" disabled={!filtered} onClick={() => view.setState({ papeis: {} })}>
          {t('tratos.regioes.limpar')}
        </Button>
      </div>
      <Cost />
    </>
  )
}

function Regions({ segments }: { segments: readonly Segment[] }) {
  const view = useTract()
  const { t } = useI18n()
  const papeis = useTractState((state) => state.papeis)
  const selecao = useTractState((state) => state.selecao)
  // The position of an id in this list is also its position in `vazias` and `porRegiao` of the
  // selection. The ids are joined to a string so that the selector's result compares by content;
  // being numbers, they contain no space.
  const places = useTractState((state) =>
    regionsOf(state)
      .map(({ id }) => id)
      .join(' '),
  ).split(' ')
  // With regions 3 and 7 the list is "3 7", so region 7 reads entry 1. A region not found gives
  // −1, where nothing is stored, and the count falls back to 0, as it does before there is a
  // selection.
  const noteOf = (id: number, papel: SelectionRole) => {
    const place = places.indexOf(String(id))
    const alone = selecao?.vazias[place]
      ? t('tratos.regioes.vazia')
      : t('tratos.regioes.sozinha', { n: number(selecao?.porRegiao[place] ?? 0) })
    return `${alone} · ${t(`tratos.regioes.papel_dica.${papel}`)}`
  }
  // A segment without a name is called by its id, and one without a colour gets that of its label.
  // The note is made only for regions with a role, since it describes what the role does.
  const regions = segments.map(({ id, nome, cor }) => {
    const papel = papeis[id]
    const name = nome || t('tratos.regioes.rotulo', { id })
    return { id, nome: name, cor: cor || corDeRotulo(id), papel, note: papel && noteOf(id, papel) }
  })
  return <RegionRoles regions={regions} onRole={(id, papel) => definirPapel(view, id, papel)} />
}

/**
 * States the outcome of the roles together with its scope, as counts from a decimated tract speak
 * of the sample drawn and not of the whole file.
 */
function Summary() {
  const { t } = useI18n()
  const chosen = useChosen()
  const kept = useTractState((state) => state.selecao?.quantos ?? 0)
  const sampling = useTractState((state) => state.buffers?.selecao)
  if (!sampling) return null
  const { decimado, feixesMostrados, totalFeixes, passo } = sampling
  const total = number(totalFeixes)
  const scope = decimado
    ? t('tratos.regioes.escopo_amostra', { desenhados: number(feixesMostrados), total, passo: number(passo) })
    : t('tratos.regioes.escopo_completo', { total })
  // `chosen` is null while no region has a role, which is merely information. Once there are
  // roles, the alert is a success if streamlines remain and a warning if none do.
  return (
    <Alert
      kind={chosen === null ? 'info' : kept > 0 ? 'success' : 'warning'}
      title={chosen ?? t('tratos.regioes.sem_papel')}
    >
      {scope}
    </Alert>
  )
}

function Cost() {
  const { t } = useI18n()
  // Present because `RegionsSection` renders this branch only when there is an index.
  const indice = useTractState((state) => state.indice)!
  const gestureMs = useTractState((state) => state.selecao?.ms ?? 0)
  // Bytes are divided by 2^20, so 3,145,728 bytes read as 3.0. The time of the last selection is 0
  // until there has been one.
  return (
    <p className="cost">
      {t('tratos.regioes.custo', {
        voxels: number(indice.voxels),
        mb: number(indice.bytes / 2 ** 20, 1),
        indice: number(indice.ms),
        gesto: number(gestureMs, 2),
      })}
    </p>
  )
}
