import type { Chave } from '../../../shared/i18n'
import { Alert, Button, classes, number, Select, Spinner, Switch, useI18n, useOneAtATime } from '../../shell'
import type { Segment } from '../kit'
import { PAPEIS, type Papel } from '../streamlines'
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
  const error = useTractState((state) => state.erroRegioes)
  const building = useTractState((state) => state.construindoIndice)
  const isReady = useTractState((state) => state.indice !== null)
  const hasPlace = geometryOf(mask) !== null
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
          {error.startsWith('tratos.') ? t(error as Chave) : error}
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
  const mask = useTractState(maskOf)!
  const file = useTractState((state) => state.mascaraDeArquivo)
  const names = useTractState((state) =>
    JSON.stringify(masksOf(state).map(({ chave, rotulo }) => [chave, rotulo])),
  )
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
  const kept = useTractState((state) => state.selecao?.quantos ?? 0)
  const outside = useTractState((state) => state.indice!.foraDoVolume)
  const mostrarContexto = useTractState((state) => state.mostrarContexto)
  return (
    <>
      <p>{t('tratos.regioes.explicacao')}</p>
      {segments.length === 0 && <p>{t('tratos.regioes.sem_segmentos')}</p>}
      <ul className="roles">
        {segments.map((segment) => (
          <Region key={segment.id} segment={segment} />
        ))}
      </ul>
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

function Region({ segment: { id, nome, cor } }: { segment: Segment }) {
  const view = useTract()
  const { t } = useI18n()
  const papel = useTractState((state) => state.papeis[id] ?? 'nenhum')
  const place = useTractState((state) => regionsOf(state).findIndex((region) => region.id === id))
  const alone = useTractState((state) => state.selecao?.porRegiao[place] ?? 0)
  const isEmpty = useTractState((state) => state.selecao?.vazias[place] ?? false)
  const regiao = nome || t('tratos.regioes.rotulo', { id })
  return (
    <li>
      <i style={{ background: cor || corDeRotulo(id) }} />
      <span className="cut" title={regiao}>
        {regiao}
      </span>
      <Select
        size="sm"
        className={classes(papel === 'nenhum' && 'unused')}
        label={t('tratos.regioes.papel_de', { regiao })}
        value={papel}
        options={(['nenhum', ...PAPEIS] as const).map((each) => [each, t(`tratos.regioes.papel.${each}`)])}
        onChange={(each: Papel | 'nenhum') => definirPapel(view, id, each)}
      />
      {papel !== 'nenhum' && (
        <small>
          {isEmpty ? t('tratos.regioes.vazia') : t('tratos.regioes.sozinha', { n: number(alone) })}
          {' · '}
          {t(`tratos.regioes.papel_dica.${papel}`)}
        </small>
      )}
    </li>
  )
}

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
  const indice = useTractState((state) => state.indice)!
  const gesto = useTractState((state) => state.selecao?.ms ?? 0)
  return (
    <p className="cost">
      {t('tratos.regioes.custo', {
        voxels: number(indice.voxels),
        mb: number(indice.bytes / 2 ** 20, 1),
        indice: number(indice.ms),
        gesto: number(gesto, 2),
      })}
    </p>
  )
}
