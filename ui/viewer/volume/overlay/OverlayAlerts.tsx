import { Alert, Button, useI18n } from '../../../shell'
import type { Misplacement } from '../../planes/grids'
import { overlayOf, resample, SCRIPT_REAMOSTRAGEM, useOverlay } from '../../planes/overlay'
import { useView } from '../../planes/view'
import { useEditor } from '../../segmentation/state'
import { useGlyphs } from '../glyphs/state'

/** Above the planes: why a file isn't drawn over them, or must not be trusted there. */
export function OverlayAlerts() {
  return (
    <>
      <Failed />
      <OtherGrid />
      <MisplacedOverlay />
      <MisplacedMask />
      <MisplacedGlyphs />
    </>
  )
}

function Failed() {
  const store = overlayOf(useView())
  const { t } = useI18n()
  const error = useOverlay((state) => state.error)
  if (error === null) return null
  return (
    <Alert
      kind="error"
      title={t('nifti.sobreposicao.erro_titulo')}
      action={<Button onClick={() => store.setState({ error: null })}>{t('acao.fechar')}</Button>}
    >
      {error}
    </Alert>
  )
}

function OtherGrid() {
  const view = useView()
  const { t } = useI18n()
  const mismatch = useOverlay((state) => state.mismatch)
  if (!mismatch) return null
  const { path, baseDims, overlayDims } = mismatch
  return (
    <Alert
      kind="warning"
      title={t('nifti.incompativel.titulo')}
      action={
        <>
          <Resample path={path} />
          <Button onClick={() => overlayOf(view).setState({ mismatch: null })}>
            {t('nifti.incompativel.dispensar')}
          </Button>
        </>
      }
    >
      <p>
        {t('nifti.incompativel.texto', {
          base: baseDims.join(' × '),
          sobreposicao: overlayDims.join(' × '),
        })}{' '}
        {t('nifti.incompativel.script_antes')} <code>{SCRIPT_REAMOSTRAGEM}</code>{' '}
        {t('nifti.incompativel.script_depois')}
      </p>
      <p className="small faint">{path}</p>
    </Alert>
  )
}

/** Stays as long as the overlay is seen: whoever takes left for right operates on the wrong side. */
function MisplacedOverlay() {
  const misplaced = useOverlay(({ layer }) => (layer?.visivel ? layer.misplaced : null))
  const path = useOverlay(({ layer }) => layer?.path)
  return misplaced && path && <Misplaced {...{ misplaced, path }} />
}

function MisplacedGlyphs() {
  const misplaced = useGlyphs(({ layer }) => (layer?.visivel ? layer.misplaced : null))
  const path = useGlyphs(({ layer }) => layer?.path)
  return misplaced && path && <Misplaced {...{ misplaced, path }} />
}

function MisplacedMask() {
  const found = useEditor((state) => state.foraDoLugar)
  return found && <Misplaced {...found} />
}

function Misplaced({ misplaced, path }: { misplaced: Misplacement; path: string }) {
  const { t } = useI18n()
  return (
    <Alert
      kind="error"
      title={t(`nifti.fora_do_lugar.${misplaced}` as const)}
      action={<Resample path={path} />}
    >
      <p>{t('nifti.fora_do_lugar.texto')}</p>
      <p className="small faint">{path}</p>
    </Alert>
  )
}

function Resample({ path }: { path: string }) {
  const view = useView()
  const { t } = useI18n()
  return (
    <Button
      variant="primary"
      title={t('nifti.incompativel.reamostrar_dica')}
      onClick={() => resample(view, path)}
    >
      {t('nifti.incompativel.reamostrar')}
    </Button>
  )
}
