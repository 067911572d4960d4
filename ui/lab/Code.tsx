/*
 * Puts the code of the chosen script in an R editor, under a toolbar for restoring and saving it.
 * The text lives in the lab store beside the original it started from, and the difference between
 * the two turns the buttons on. Typing goes to `changeCode` and running to `executar`. Restoring
 * merely raises a flag in the store, for a dialog to ask about first.
 */
import type { RScriptMeta } from '../../shared/scripts'
import { REditor } from '../editor'
import { Alert, Button, shortPath, Tag, useI18n, useStore } from '../shell'
import { changeCode, salvarCopia } from './cards'
import { executar } from './run'
import { useLab } from './state'

/**
 * Stands in as a whole while there are no editor settings; it is not merged with settings that
 * exist, so a field missing there is not filled from here.
 */
const DEFAULT_EDITOR = { fontSize: 13, tabSize: 2, wordWrap: false, minimap: false }

/**
 * `builtin` changes the tag, the tooltip of the save button and the notice about edits; saving
 * calls `salvarCopia` in both cases.
 */
export function Code({ meta }: { meta: RScriptMeta }) {
  const { t } = useI18n()
  const codigo = useLab((state) => state.codigo)
  // The texts are compared and no flag is kept, so typing the original back by hand turns both
  // buttons off again.
  const modified = useLab((state) => state.codigo !== state.codigoOriginal)
  // Each `reason` becomes the end of a translation key, so a new reason needs its own text under
  // `laboratorio.codigo.fora`.
  const faults = useLab((state) => state.faults)
  const isSaving = useLab((state) => state.isSaving)
  const editor = useStore((state) => state.settings?.editor) ?? DEFAULT_EDITOR

  return (
    <>
      <div className="toolbar">
        {meta.builtin ? (
          <Tag variant="violet">{t('laboratorio.codigo.do_catalogo')}</Tag>
        ) : (
          <Tag variant="ok">{t('laboratorio.script.minha_copia')}</Tag>
        )}
        {modified && <Tag variant="warn">{t('laboratorio.codigo.modificado')}</Tag>}
        <span className="cut faint small" title={meta.filePath}>
          {shortPath(meta.filePath, 52)}
        </span>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          disabled={!modified}
          title={t('laboratorio.codigo.restaurar.dica')}
          onClick={() => useLab.setState({ confirmingRestore: true })}
        >
          {t('laboratorio.codigo.restaurar')}
        </Button>
        <Button
          size="sm"
          icon="💾"
          disabled={!modified}
          loading={isSaving}
          title={t(
            meta.builtin ? 'laboratorio.codigo.salvar.dica_catalogo' : 'laboratorio.codigo.salvar.dica_copia',
          )}
          onClick={salvarCopia}
        >
          {t('laboratorio.codigo.salvar')}
        </Button>
      </div>
      {meta.builtin && modified && (
        <div className="notice">
          <Alert quiet title={t('laboratorio.codigo.aviso.titulo')}>
            {t('laboratorio.codigo.aviso.texto')}
          </Alert>
        </div>
      )}
      {faults.length > 0 && (
        <div className="notice">
          <Alert kind="warning" title={t('laboratorio.codigo.fora.titulo')}>
            <ul className="faults">
              {faults.map(({ text, reason }) => (
                <li key={text + reason}>
                  <code>{text}</code>
                  {t(`laboratorio.codigo.fora.${reason}`)}
                </li>
              ))}
            </ul>
          </Alert>
        </div>
      )}
      <REditor value={codigo} onChange={changeCode} onRun={executar} {...editor} />
    </>
  )
}
