/*
 * Draws an R editor for one script, with a toolbar that shows where the script comes from, whether
 * it was edited and its shortened path. The text and its original are read from the lab store, and
 * edits go back through `mudarCodigo`. Saving and running are handed to `salvarCopia` and
 * `executar`.
 */
import type { RScriptMeta } from '../../shared/scripts'
import { REditor } from '../editor'
import { Alert, Button, shortPath, Tag, useI18n, useStore } from '../shell'
import { mudarCodigo, salvarCopia } from './cards'
import { executar } from './run'
import { useLab } from './state'

/**
 * Kept outside the component so that each render without settings uses the same object.
 */
const EDITOR_PADRAO = { fontSize: 13, tabSize: 2, wordWrap: false, minimap: false }

/**
 * For a catalogue script that has been edited, a notice appears above the editor; a user's own
 * copy gets just the tag.
 */
export function Codigo({ meta }: { meta: RScriptMeta }) {
  const { t } = useI18n()
  const codigo = useLab((state) => state.codigo)
  // Restore and save are both disabled while this is false, since there would be nothing to undo
  // or keep.
  const modified = useLab((state) => state.codigo !== state.codigoOriginal)
  const salvando = useLab((state) => state.salvando)
  // The fallback applies when the settings are absent or have no editor part. The chosen object is
  // spread into the editor's props, so its field names must match them.
  const editor = useStore((state) => state.settings?.editor) ?? EDITOR_PADRAO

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
          onClick={() => useLab.setState({ confirmandoRestaurar: true })}
        >
          {t('laboratorio.codigo.restaurar')}
        </Button>
        <Button
          size="sm"
          icon="💾"
          disabled={!modified}
          loading={salvando}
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
          <Alert title={t('laboratorio.codigo.aviso.titulo')}>{t('laboratorio.codigo.aviso.texto')}</Alert>
        </div>
      )}
      <REditor value={codigo} onChange={mudarCodigo} onRun={executar} {...editor} />
    </>
  )
}
