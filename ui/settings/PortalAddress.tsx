/*
 * Lets the person type a portal address, try it, and save it. The typed text lives here apart from
 * the address in use, which comes in as a prop; testing changes no settings, and saving doesn't
 * require a test. Any edit discards the last test's result, so the answer shown belongs to the
 * text in the field. A save is confirmed against the store before success is announced.
 */
import { useEffect, useRef, useState } from 'react'
import {
  Alert,
  addressToSave,
  Button,
  checkPortal,
  Field,
  type PortalState,
  portalHost,
  Section,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'

/** Another portal can be tried before it is taken. */
export function PortalAddress({ portalUrl }: { portalUrl: string }) {
  const { t } = useI18n()
  // The last prop seen, kept only to notice when the address in use changes from outside the
  // field.
  const [inUse, setInUse] = useState(portalUrl)
  const [address, setAddress] = useState(portalUrl)
  const [error, setError] = useState<string | null>(null)
  const [saving, run] = useOneAtATime()
  const { test, start, forget } = usePortalTest()
  // Setting state during render makes React run this component again at once, before the old text
  // reaches the screen. The first call makes the condition false on the next pass; without it the
  // render would repeat endlessly. Typed text survives as long as the prop stays the same.
  if (inUse !== portalUrl) {
    setInUse(portalUrl)
    setAddress(portalUrl)
  }
  const typed = address.trim()

  // Tests the trimmed text as typed, without the conversion that saving applies. Blank input stops
  // here with an error on the field.
  function testAddress() {
    if (!typed) return setError(t('config.conta.endereco.vazio'))
    setError(null)
    start(typed)
  }

  async function saveAddress() {
    // Gives the form of the address to be stored, or nothing usable, in which case the settings
    // aren't touched.
    const wanted = addressToSave(address)
    if (!wanted) return setError(t('config.conta.endereco.invalido'))
    setError(null)
    // A false answer ends it without a message on this field.
    if (!(await useStore.getState().saveSettings({ portalUrl: wanted }))) return
    // Saving can succeed and still leave another address in the settings, so the outcome is
    // compared with what was asked. The store is read afresh, because the prop in this closure
    // dates from the render before the save.
    if (useStore.getState().settings?.portalUrl !== wanted)
      return setError(t('config.conta.endereco.recusado'))
    useStore.getState().toast({
      kind: 'success',
      title: t('config.conta.endereco.salvo_titulo'),
      message: t('config.conta.endereco.salvo_msg', { servidor: portalHost(wanted) }),
    })
  }

  return (
    <Section icon="🌐" title={t('config.conta.endereco.titulo')}>
      <p className="dim">{t('config.conta.endereco.descricao')}</p>
      <Field
        className="address"
        label={t('config.conta.endereco.rotulo')}
        hint={t('config.conta.endereco.dica')}
        error={error}
      >
        <div className="line">
          <input
            className="input mono"
            value={address}
            aria-label={t('config.conta.endereco.aria')}
            spellCheck={false}
            onChange={(event) => {
              // The test is forgotten along with the edit, or a success for the old address would
              // stand beside the new one.
              setAddress(event.target.value)
              forget()
            }}
            onKeyDown={(event) => event.key === 'Enter' && testAddress()}
          />
          <Button
            variant="ghost"
            title={t('config.conta.endereco.testar_dica')}
            loading={test.state === 'checking'}
            onClick={testAddress}
          >
            {t('config.conta.endereco.testar')}
          </Button>
          <Button
            title={t('config.conta.endereco.salvar_dica')}
            loading={saving}
            disabled={typed === portalUrl}
            onClick={() => run(saveAddress)}
          >
            {t('acao.salvar')}
          </Button>
        </div>
      </Field>
      <TestResult test={test} servidor={portalHost(typed)} />
      {typed !== portalUrl && (
        <Alert kind="warning" title={t('config.conta.endereco.troca_titulo')}>
          {t('config.conta.endereco.troca_texto', { servidor: portalHost(portalUrl) })}
        </Alert>
      )}
    </Section>
  )
}

/**
 * Draws nothing while idle or checking; the button shows the latter. The version is optional in a
 * good answer, hence two texts.
 */
function TestResult({ test, servidor }: { test: PortalState; servidor: string }) {
  const { t } = useI18n()
  if (test.state === 'ok')
    return (
      <Alert kind="success" title={t('config.conta.endereco.ok_titulo')}>
        {test.version
          ? t('config.conta.endereco.ok_com_versao', { servidor, versao: test.version })
          : t('config.conta.endereco.ok_sem_versao', { servidor })}
      </Alert>
    )
  if (test.state === 'fail')
    return (
      <Alert kind="error" title={t('config.conta.endereco.falha_titulo')}>
        {test.message}
        <p className="small">{t('config.conta.endereco.falha_nota')}</p>
      </Alert>
    )
  return null
}

/** Only the newest test counts, and none after the tab was left. */
function usePortalTest() {
  const [test, setTest] = useState<PortalState>({ state: 'idle' })
  // A ticket counter. It is a ref because changing it must not cause a render, and because pending
  // calls need the current value, not that of their own render.
  const latest = useRef(0)
  useEffect(
    () => () => {
      // Leaving moves the counter on, so an answer still under way no longer matches and sets no
      // state.
      latest.current++
    },
    [],
  )
  return {
    test,
    async start(address: string) {
      // Each test takes the next number and keeps it across the wait. If test 1 is pending when
      // test 2 starts, the counter is 2, and the answer to 1 is dropped even if it comes last.
      const mine = ++latest.current
      setTest({ state: 'checking' })
      const answer = await checkPortal(address)
      if (mine === latest.current) setTest(answer)
    },
    forget() {
      // Raising the number as well as resetting matters: otherwise a pending answer would bring
      // back a result after the edit.
      latest.current++
      setTest({ state: 'idle' })
    },
  }
}
