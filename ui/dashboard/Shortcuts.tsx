/*
 * Offers four shortcuts: two run an action that takes time, two just lead to another screen. The
 * first two share one busy state, so that they can't run together, while the others stay usable
 * meanwhile.
 */
import { useState } from 'react'
import { Button, navigate, ROUTES, Section, useI18n } from '../shell'
import { importProject, openPictures } from './actions'

export function Shortcuts() {
  const { t } = useI18n()
  // Holds which action runs, not just that one does: its own button shows the progress, and both
  // are disabled.
  const [busy, setBusy] = useState<'imagem' | 'projeto' | null>(null)
  const run = async (name: 'imagem' | 'projeto', action: () => Promise<void>) => {
    setBusy(name)
    // Both actions report their failures themselves instead of rejecting, so the next line is
    // reached. An action added here must do the same, or both buttons would stay disabled.
    await action()
    setBusy(null)
  }
  return (
    <Section icon="⚡" title={t('painel.atalhos.titulo')}>
      <div className="quick">
        <Button
          variant="primary"
          icon="🧠"
          title={t('painel.atalhos.abrir_imagem_titulo')}
          loading={busy === 'imagem'}
          disabled={busy !== null}
          onClick={() => run('imagem', openPictures)}
        >
          {t('painel.atalhos.abrir_imagem')}
        </Button>
        <Button
          icon="📁"
          title={t('painel.atalhos.importar_titulo')}
          loading={busy === 'projeto'}
          disabled={busy !== null}
          onClick={() => run('projeto', importProject)}
        >
          {t('painel.atalhos.importar')}
        </Button>
        <Button
          variant="ghost"
          icon="🔎"
          title={t('painel.atalhos.explorar_titulo')}
          onClick={() => navigate(ROUTES.explore)}
        >
          {t('painel.atalhos.explorar')}
        </Button>
        <Button
          variant="ghost"
          icon="📚"
          title={t('painel.atalhos.biblioteca_titulo')}
          onClick={() => navigate(ROUTES.library)}
        >
          {t('painel.atalhos.biblioteca')}
        </Button>
        <span className="faint small">{t('painel.atalhos.formatos')}</span>
      </div>
    </Section>
  )
}
