import { useState } from 'react'
import { Button, ConfirmDialog, classes, Field, Select, useI18n } from '../../../shell'
import { TIPOS } from '../../kit'
import { useView } from '../../planes/view'
import { List } from './List'
import { abrirMarcacoes, annotationsOf, exportarMarcacoes, gravarMarcacoes, useAnnotations } from './state'

export function AnnotationsTab() {
  const view = useView()
  const { t, tn } = useI18n()
  const store = annotationsOf(view)
  const kind = useAnnotations((state) => state.annotationKind)
  const placed = useAnnotations((state) => state.emCurso?.length ?? null)
  return (
    <section>
      <p className="small dim">{t('nifti.marcacoes.dica')}</p>
      <Field label={t('nifti.marcacoes.tipo')}>
        <Select
          value={kind}
          options={TIPOS.map((kind) => [kind, t(`nifti.marcacoes.tipo.${kind}`)])}
          onChange={(annotationKind) => store.setState({ annotationKind })}
        />
      </Field>
      <div className="buttons">
        <Button
          size="sm"
          variant={placed === null ? 'primary' : 'default'}
          className={classes(placed !== null && 'active')}
          onClick={() => store.setState({ emCurso: placed === null ? [] : null })}
        >
          {t(placed === null ? 'nifti.marcacoes.nova' : 'acao.cancelar')}
        </Button>
        <Open />
      </div>
      {placed !== null && (
        <p className="small" role="status">
          {tn('nifti.marcacoes.pontos_marcados', placed)}
        </p>
      )}
      <Listed />
    </section>
  )
}

/** Reads a file of annotations; it takes the place of those that there are. */
function Open() {
  const view = useView()
  const { t } = useI18n()
  const unsaved = useAnnotations((state) => state.areAnnotationsUnsaved)
  const [asking, setAsking] = useState(false)
  return (
    <>
      <Button size="sm" onClick={() => (unsaved ? setAsking(true) : abrirMarcacoes(view))}>
        {t('nifti.marcacoes.carregar')}
      </Button>
      <ConfirmDialog
        open={asking}
        danger
        title={t('nifti.marcacoes.substituir_titulo')}
        message={t('nifti.marcacoes.substituir_texto')}
        confirmLabel={t('nifti.marcacoes.carregar')}
        onCancel={() => setAsking(false)}
        onConfirm={() => {
          setAsking(false)
          abrirMarcacoes(view)
        }}
      />
    </>
  )
}

function Listed() {
  const view = useView()
  const { t } = useI18n()
  const list = useAnnotations((state) => state.marcacoes?.marcacoes)
  const unsaved = useAnnotations((state) => state.areAnnotationsUnsaved)
  if (!list?.length) return <p className="small dim">{t('nifti.marcacoes.vazio')}</p>
  return (
    <>
      <List annotations={list} />
      <div className="buttons">
        <Button size="sm" variant="primary" onClick={() => gravarMarcacoes(view)}>
          {t('nifti.marcacoes.salvar')}
          {unsaved && ' •'}
        </Button>
        <Button size="sm" onClick={() => exportarMarcacoes(view)}>
          {t('nifti.marcacoes.exportar')}
        </Button>
      </div>
    </>
  )
}
