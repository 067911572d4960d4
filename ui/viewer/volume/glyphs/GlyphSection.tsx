import { Alert, Button, baseName, number, Select, Switch, useI18n } from '../../../shell'
import { IntoView, Slider } from '../../kit'
import { useView, useViewState } from '../../planes/view'
import {
  abrirGlifos,
  atualizarGlifos,
  CONVENCAO_SUPORTADA,
  coefficientsOf,
  DIRECTION_COUNTS,
  type GlyphLayer,
  glyphsOf,
  removerGlifos,
  useGlyphs,
} from './state'

export function GlyphSection() {
  const view = useView()
  const { t } = useI18n()
  const layer = useGlyphs((state) => state.layer)
  const loading = useGlyphs((state) => state.loading)
  const error = useGlyphs((state) => state.error)
  const progress = useGlyphs((state) => state.progress)
  return (
    <section>
      <div className="section-head">
        <h3>{t('nifti.glifos.titulo')}</h3>
        <span className="spacer" />
        {layer && (
          <Button
            size="sm"
            variant="subtle"
            title={t('nifti.glifos.remover_dica')}
            onClick={() => removerGlifos(view)}
          >
            {t('acao.remover')}
          </Button>
        )}
      </div>
      {layer ? (
        <Layer layer={layer} />
      ) : (
        <>
          <p className="small dim">{t('nifti.glifos.vazia')}</p>
          {progress && (
            <p className="small dim" role="status">
              {t('nifti.glifos.lendo', { feitos: progress.done, total: progress.total })}
            </p>
          )}
          <div>
            <Button size="sm" icon="✳" loading={loading} onClick={() => abrirGlifos(view)}>
              {t('nifti.glifos.abrir')}
            </Button>
          </div>
        </>
      )}
      {error !== null && (
        <IntoView>
          <Alert
            kind="error"
            action={
              <Button size="sm" onClick={() => glyphsOf(view).setState({ error: null })}>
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

function Layer({ layer }: { layer: GlyphLayer }) {
  const view = useView()
  const { t } = useI18n()
  const isSlice = useViewState((state) => state.projection === 'fatia')
  const { path, campo, declared, visivel, escala, espessura, nDirecoes, soCruzamentos } = layer
  const convencao = CONVENCAO_SUPORTADA
  return (
    <>
      <p className="small cut" title={path}>
        {baseName(path)}
      </p>
      <div className="section-head">
        <Switch
          label={t('nifti.glifos.visivel')}
          checked={visivel}
          onChange={(visivel) => atualizarGlifos(view, { visivel })}
        />
        <span className="spacer" />
        <span className="small faint">
          {t('nifti.glifos.lmax', { lmax: campo.lmax, n: coefficientsOf(layer) })}
        </span>
      </div>
      {declared === 'MRtrix' ? (
        <p className="small faint">{t('nifti.glifos.convencao_mrtrix')}</p>
      ) : declared ? (
        <p className="small faint">{t('nifti.glifos.convencao_ok', { convencao })}</p>
      ) : (
        <Alert kind="warning">{t('nifti.glifos.convencao_ausente', { convencao })}</Alert>
      )}
      <Slider
        label={t('nifti.glifos.escala')}
        name={t('nifti.glifos.escala_aria')}
        min={20}
        max={400}
        step={5}
        value={100 * escala}
        text={`${Math.round(100 * escala)}%`}
        onMove={(percent) => atualizarGlifos(view, { escala: percent / 100 })}
      />
      <Slider
        label={t('nifti.glifos.espessura')}
        name={t('nifti.glifos.espessura_aria')}
        min={5}
        max={40}
        value={10 * espessura}
        text={number(espessura, 1)}
        onMove={(tenths) => atualizarGlifos(view, { espessura: tenths / 10 })}
      />
      <Select
        size="sm"
        label={t('nifti.glifos.direcoes')}
        value={nDirecoes}
        options={DIRECTION_COUNTS.map((n) => [n, t('nifti.glifos.direcoes_n', { n })])}
        onChange={(nDirecoes) => atualizarGlifos(view, { nDirecoes })}
      />
      <Switch
        label={t('nifti.glifos.so_cruzamentos')}
        title={t('nifti.glifos.so_cruzamentos_dica')}
        checked={soCruzamentos}
        onChange={(soCruzamentos) => atualizarGlifos(view, { soCruzamentos })}
      />
      {visivel && !isSlice && <Alert>{t('nifti.glifos.projecao_desliga')}</Alert>}
      <p className="small dim">{t('nifti.glifos.explicacao')}</p>
      <p className="small dim">{t('nifti.glifos.ressalva')}</p>
    </>
  )
}
