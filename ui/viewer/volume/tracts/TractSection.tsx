import { Alert, Button, baseName, number, Select, Spinner, Switch, useI18n } from '../../../shell'
import { IntoView, Slider } from '../../kit'
import { useView, useViewState } from '../../planes/view'
import { useEditor } from '../../segmentation/state'
import { missingText, RegionRoles } from '../../streamlines'
import {
  abrirTratos,
  atualizarTratos,
  definirPapel,
  removerTratos,
  type TractLayer,
  tractsOf,
  useTracts,
} from './state'

export function TractSection() {
  const view = useView()
  const { t } = useI18n()
  const layer = useTracts((state) => state.layer)
  const loading = useTracts((state) => state.loading)
  const error = useTracts((state) => state.error)
  return (
    <section>
      <div className="section-head">
        <h3>{t('nifti.tratos.titulo')}</h3>
        <span className="spacer" />
        {layer && (
          <Button
            size="sm"
            variant="subtle"
            title={t('nifti.tratos.remover_dica')}
            onClick={() => removerTratos(view)}
          >
            {t('acao.remover')}
          </Button>
        )}
      </div>
      {layer ? (
        <>
          <Layer layer={layer} />
          <Regions />
          <p className="small faint">
            {t('nifti.tratos.preparo', {
              ms: number(layer.preparo.msPreparo),
              pontos: number(layer.preparo.nPontos),
              mb: number(layer.preparo.bytes / 1e6, 1),
            })}
          </p>
        </>
      ) : (
        <>
          <p className="small dim">{t('nifti.tratos.vazia')}</p>
          <div>
            <Button size="sm" icon="⟿" loading={loading} onClick={() => abrirTratos(view)}>
              {t('nifti.tratos.abrir')}
            </Button>
          </div>
        </>
      )}
      {error !== null && (
        <IntoView>
          <Alert
            kind="warning"
            title={t('nifti.tratos.alinhamento_titulo')}
            action={
              <Button size="sm" onClick={() => tractsOf(view).setState({ error: null })}>
                {t('acao.fechar')}
              </Button>
            }
          >
            {error}
          </Alert>
        </IntoView>
      )}
    </section>
  )
}

function Layer({ layer }: { layer: TractLayer }) {
  const view = useView()
  const { t } = useI18n()
  const isSlice = useViewState((state) => state.projection === 'fatia')
  const { path, preparo, info, visivel, espessuraMm, lineWidth, opacidade, modoCor, cor } = layer
  const shown = preparo.nFeixes
  const missing = missingText(info)
  const passo = Math.max(1, Math.round(info.n / Math.max(1, shown)))
  return (
    <>
      <p className="small cut" title={path}>
        {baseName(path)}
      </p>
      <div className="section-head">
        <Switch
          label={t('nifti.tratos.visivel')}
          checked={visivel}
          onChange={(visivel) => atualizarTratos(view, { visivel })}
        />
        <span className="spacer" />
        <span className="small faint">
          {info.n > shown
            ? t('nifti.tratos.amostra', {
                mostrados: number(shown),
                total: number(info.n),
                passo: number(passo),
              })
            : (missing ?? t('nifti.tratos.arquivo_inteiro', { total: number(shown) }))}
        </span>
      </div>
      <Slider
        label={t('nifti.tratos.espessura_laje')}
        name={t('nifti.tratos.espessura_laje_aria')}
        title={t('nifti.tratos.espessura_laje_ajuda')}
        max={40}
        value={Math.round(2 * espessuraMm)}
        text={`${number(espessuraMm, 1)} mm`}
        onMove={(halves) => atualizarTratos(view, { espessuraMm: halves / 2 })}
      />
      <Slider
        label={t('nifti.tratos.espessura_linha')}
        name={t('nifti.tratos.espessura_linha_aria')}
        min={5}
        max={40}
        value={10 * lineWidth}
        text={number(lineWidth, 1)}
        onMove={(tenths) => atualizarTratos(view, { lineWidth: tenths / 10 })}
      />
      <Slider
        label={t('nifti.sobreposicao.opacidade')}
        name={t('nifti.tratos.opacidade_aria')}
        max={100}
        value={Math.round(100 * opacidade)}
        text={`${Math.round(100 * opacidade)}%`}
        onMove={(percent) => atualizarTratos(view, { opacidade: percent / 100 })}
      />
      <div className="section-head">
        <Select
          size="sm"
          label={t('nifti.tratos.cor_modo')}
          value={modoCor}
          options={(['direcao', 'uniforme'] as const).map((mode) => [mode, t(`nifti.tratos.cor_${mode}`)])}
          onChange={(modoCor) => atualizarTratos(view, { modoCor })}
        />
        {modoCor === 'uniforme' && (
          <input
            type="color"
            aria-label={t('nifti.tratos.cor_unica')}
            value={cor}
            onChange={({ target }) => atualizarTratos(view, { cor: target.value })}
          />
        )}
      </div>
      {visivel && !isSlice && <Alert>{t('nifti.tratos.projecao_desliga')}</Alert>}
    </>
  )
}

function Regions() {
  const view = useView()
  const { t } = useI18n()
  const segments = useEditor((state) => state.estado?.segmentos)
  const papeis = useTracts((state) => state.papeis)
  const indexing = useTracts((state) => state.indexing)
  const selection = useTracts((state) => state.selection)
  return (
    <>
      <h3>{t('nifti.tratos.regioes_titulo')}</h3>
      {segments?.length ? (
        <RegionRoles
          regions={segments.map(({ id, nome, cor }) => ({ id, nome, cor, papel: papeis[id] }))}
          onRole={(id, papel) => definirPapel(view, id, papel)}
        />
      ) : (
        <p className="small dim">{t('nifti.tratos.regioes_vazio')}</p>
      )}
      {indexing && (
        <p className="small dim" role="status">
          <Spinner /> {t('estado.carregando')}
        </p>
      )}
      {selection && !selection.semRegioes && (
        <>
          <p className="small">
            {t('nifti.tratos.selecao_resumo', {
              quantos: number(selection.quantos),
              total: number(selection.total),
              ms: number(selection.ms, 1),
            })}
          </p>
          {selection.vazias.some(Boolean) && (
            <p className="small warn">{t('nifti.tratos.regiao_sem_feixe')}</p>
          )}
          <p className="small dim">{t('nifti.tratos.selecao_ressalva')}</p>
        </>
      )}
      <p className="small dim">{t('nifti.tratos.explicacao')}</p>
      <p className="small dim">{t('nifti.tratos.ressalva')}</p>
    </>
  )
}
