import { useState } from 'react'
import { APP_NAME } from '../../shared/constants'
import {
  Button,
  Dot,
  logoMivoUrl,
  logoSolvaneAiUrl,
  logoUrl,
  MenuBar,
  portalHost,
  useI18n,
  useStore,
} from '../shell'
import { AddressDialog } from './AddressDialog'
import { Illustration } from './Illustration'
import { portalDot, type Refusal, usePortalCheck, usePortalUrl } from './portal'
import { SignIn } from './SignIn'
import './login.css'

export function LoginView() {
  const { t } = useI18n()
  const portalUrl = usePortalUrl()
  const portalCheck = usePortalCheck(portalUrl)
  const { portal } = portalCheck
  const [editing, setEditing] = useState(false)
  const [refusal, setRefusal] = useState<Refusal | null>(null)

  return (
    <div className="login">
      <header className="titlebar">
        <MenuBar />
        <span className="spacer" />
        <Button
          variant="subtle"
          size="sm"
          icon={<Dot state={portalDot(portal.state)} />}
          title={t('login.portal.botao_titulo')}
          onClick={() => setEditing(true)}
        >
          {portalHost(portalUrl)}
        </Button>
      </header>
      <div className="stage">
        <main>
          <div className="product">
            <img src={logoUrl} width={34} height={34} alt="" />
            <div>
              <b>
                Trevalion <span>Lumacrest</span>
              </b>
              <span className="small dim">{t('login.marca.subtitulo')}</span>
            </div>
          </div>
          <div className="hero">
            <h1>
              {t('login.hero.titulo_linha1')}
              <br />
              <span>{t('login.hero.titulo_linha2')}</span>
            </h1>
            <p>{t('login.hero.descricao')}</p>
          </div>
          <SignIn
            portalUrl={portalUrl}
            {...portalCheck}
            refusal={refusal}
            setRefusal={setRefusal}
            onChangeAddress={() => setEditing(true)}
          />
        </main>
        <Illustration />
      </div>
      <Footer />
      {editing && (
        <AddressDialog
          portalUrl={portalUrl}
          onClose={() => setEditing(false)}
          onSaved={() => setRefusal(null)}
        />
      )}
    </div>
  )
}

function Footer() {
  const { t } = useI18n()
  const info = useStore((state) => state.appInfo)
  const facts = info && [
    info.version,
    `Chromium ${info.webEngineVersion.split('.')[0]}`,
    `${info.platform}-${info.arch}`,
  ]
  return (
    <footer>
      <img src={logoSolvaneAiUrl} height={10} alt="Solvane" />
      <img src={logoMivoUrl} height={10} alt="Mivo — Ortessia, Vostra" />
      <span>{t('login.rodape.creditos')}</span>
      <span className="spacer" />
      <span>{[APP_NAME, ...(facts ?? [])].join(' · ')}</span>
    </footer>
  )
}
