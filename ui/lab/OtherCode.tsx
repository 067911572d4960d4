/*
 * Asks which code a repeated run should use, for as long as `runCode` in the lab store is not
 * null. Either button passes its answer to `chooseCode`.
 */
import { Alert, Button, useI18n } from '../shell'
import { chooseCode } from './cards'
import { useLab } from './state'

/** Before a run is repeated with other code than it had. */
export function OtherCode() {
  const { t } = useI18n()
  const isAsked = useLab(({ runCode }) => runCode !== null)
  // Changes the wording alone: the second button speaks of the edited code or of the card's, but
  // answers "editor" in both cases.
  const modified = useLab(({ codigo, codigoOriginal }) => codigo !== codigoOriginal)
  // Has to stay below the hooks, which React needs called in the same order at each render.
  if (!isAsked) return null
  return (
    <div className="notice">
      <Alert
        kind="warning"
        title={t('laboratorio.codigo.outro.titulo')}
        action={
          <>
            <Button size="sm" variant="primary" onClick={() => chooseCode('run')}>
              {t('laboratorio.codigo.outro.da_execucao')}
            </Button>
            <Button size="sm" onClick={() => chooseCode('editor')}>
              {t(modified ? 'laboratorio.codigo.outro.editado' : 'laboratorio.codigo.outro.do_cartao')}
            </Button>
          </>
        }
      >
        {t(modified ? 'laboratorio.codigo.outro.texto_editado' : 'laboratorio.codigo.outro.texto')}
      </Alert>
    </div>
  )
}
