/*
 * Builds the set-up screen around the one state that useSetup receives from the back end. That
 * state and the steps put off here go through overviewOf, and the header, the progress and the
 * consequences all draw on its result, so they agree. Requests go the other way: buttons call
 * executar, and the steps change when the back end reports a new state. Putting a step off is
 * known only to this component, so it is forgotten when the screen goes away.
 */
import { useState } from 'react'
import { APP_NAME, CRAN_SITE, ORG, PYTHON_SITE } from '../../shared/constants'
import type { SetupState, SetupStepId } from '../../shared/runtimes'
import {
  Alert,
  Button,
  Loading,
  logoMivoUrl,
  logoSolvaneAiUrl,
  logoUrl,
  openExternal,
  openPath,
  platformName,
  Scroll,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { Consequences } from './Consequences'
import { EtapaDoPreparo, type ManualDownload } from './EtapaDoPreparo'
import { overviewOf, pastaDoRegistro } from './overview'
import { PainelDeInformacoes } from './PainelDeInformacoes'
import { Progress } from './Progress'
import { useSetup } from './useSetup'

/** Pages from which people install by hand; null for what comes with another step. */
const DOWNLOAD_MANUAL: Record<SetupStepId, ManualDownload | null> = {
  r: { address: CRAN_SITE, label: 'preparo.acao.baixar.r' },
  'pacotes-r': null,
  python: { address: `${PYTHON_SITE}/downloads/`, label: 'preparo.acao.baixar.python' },
  'pacotes-python': null,
}

/** Makes a computer ready for analyses, step by step, and never stands in the way of the rest. */
export function Setup({ firstStart }: { firstStart: boolean }) {
  const { t } = useI18n()
  // Called once here and handed down to Progress: a second call would subscribe again and could
  // start a second run by itself.
  const setup = useSetup(firstStart)
  const { estado, ocupada, executar } = setup
  // overviewOf leaves these ids out of aFazer, so the button that installs everything doesn't ask
  // for them. Their state stays as the back end gave it.
  const [adiados, setAdiados] = useState<SetupStepId[]>([])
  const overview = overviewOf(estado, adiados)
  const { passos, concluido } = overview
  // Null means that the first state is still awaited; a state without steps is an answer with
  // nothing in it. overviewOf counts the latter as concluido, so the header has to rule it out, or
  // it would announce success above the error.
  const unanswered = estado !== null && passos.length === 0

  // The id has to leave the list, because EtapaDoPreparo lets adiado win over the state and would
  // go on showing the step as skipped. With ['python', 'pacotes-r'] put off, resuming 'python'
  // leaves ['pacotes-r'] and runs 'python' alone.
  function retomar(id: SetupStepId) {
    setAdiados(adiados.filter((other) => other !== id))
    executar([id])
  }

  // Each step asks for a run of its own id only, and executar makes that id the value of ocupada,
  // which marks the right button as loading. The button for putting off appears only on a step
  // that isn't put off yet, so onAdiar can append without looking for duplicates.
  return (
    <Scroll className="setup">
      <div>
        <Header estado={estado} pronto={concluido && !unanswered} />
        {unanswered && (
          <Alert kind="error" title={t('preparo.erro.sem_passos')}>
            {t('preparo.erro.sem_passos_texto')}
          </Alert>
        )}
        <div className="columns">
          <Progress setup={setup} overview={overview} firstStart={firstStart} />
          <Consequences estado={estado} overview={overview} firstStart={firstStart} />
          {!unanswered && (
            <section>
              <h2>{t('preparo.etapas.titulo')}</h2>
              {!estado && <Loading />}
              <ul>
                {passos.map((passo) => (
                  <EtapaDoPreparo
                    key={passo.id}
                    passo={passo}
                    adiado={adiados.includes(passo.id)}
                    ocupada={ocupada}
                    bloqueado={estado?.ativo ?? false}
                    download={DOWNLOAD_MANUAL[passo.id]}
                    onExecutar={() => executar([passo.id])}
                    onAdiar={() => setAdiados([...adiados, passo.id])}
                    onRetomar={() => retomar(passo.id)}
                    onAbrirDownload={(address) => openExternal(address, 'preparo.erro.acao')}
                  />
                ))}
              </ul>
            </section>
          )}
          <PainelDeInformacoes rodando={estado?.ativo ?? false} concluido={concluido} />
        </div>
        <Footer />
      </div>
    </Scroll>
  )
}

/**
 * Here pronto comes from concluido and not from estado.pronto: if an optional step has failed, the
 * state may be ready while the subtitle stays the ordinary one. The tags for version and platform
 * wait for their values.
 */
function Header({ estado, pronto }: { estado: SetupState | null; pronto: boolean }) {
  const { t } = useI18n()
  const versao = useStore(({ appInfo }) => appInfo?.version)
  return (
    <header>
      <img src={logoUrl} width={44} height={44} alt="" />
      <div>
        <h1>{t('preparo.cabecalho.titulo', { app: APP_NAME })}</h1>
        <p className="dim">
          {t(pronto ? 'preparo.cabecalho.subtitulo.pronto' : 'preparo.cabecalho.subtitulo')}
        </p>
        <div className="about">
          {versao && <Tag>{t('preparo.cabecalho.versao', { versao })}</Tag>}
          {estado && <Tag>{platformName(estado.plataforma) ?? t('preparo.plataforma.outro')}</Tag>}
          <span className="small faint">{t('preparo.cabecalho.autoria', { org: ORG })}</span>
        </div>
      </div>
    </header>
  )
}

/**
 * The button stays disabled until the application's info brings the data folder. pastaDoRegistro
 * adds 'logs' with a backslash if the path already holds one, otherwise with a slash.
 */
function Footer() {
  const { t } = useI18n()
  const userData = useStore(({ appInfo }) => appInfo?.userDataPath)
  return (
    <footer>
      <Button
        variant="subtle"
        size="sm"
        icon="📁"
        disabled={!userData}
        onClick={() => userData && openPath(pastaDoRegistro(userData), 'preparo.registro.erro')}
      >
        {t('preparo.registro.link')}
      </Button>
      <span>{t('preparo.registro.dica')}</span>
      <span className="spacer" />
      <img src={logoSolvaneAiUrl} height={10} alt="Solvane" />
      <img src={logoMivoUrl} height={10} alt="Mivo — Ortessia, Vostra" />
    </footer>
  )
}
