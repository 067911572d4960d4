/*
 * Offers two ways to bring a file into the R session: a button that opens a choice of files, and
 * one button for each open document. It loads nothing itself; both ways leave through callbacks.
 */
import { Button, Icon, kindIcon, type OpenDocument, useI18n } from '../shell'

export interface PainelCargaProps {
  docs: OpenDocument[]
  /**
   * When false, the buttons are disabled but the documents stay listed, and the tooltip of the
   * choice button gives the reason.
   */
  sessaoViva: boolean
  onEscolher: () => void
  onCarregarDoc: (path: string) => void
}

/**
 * The path is both the row's key and the argument of `onCarregarDoc`, so two documents may share a
 * name but not a path.
 */
export function PainelCarga({ docs, sessaoViva, onEscolher, onCarregarDoc }: PainelCargaProps) {
  const { t } = useI18n()
  return (
    <section className="block load-panel">
      <h3>{t('playground.carga.secao')}</h3>
      <Button
        size="sm"
        icon="📂"
        disabled={!sessaoViva}
        title={t(sessaoViva ? 'playground.carga.escolher.dica' : 'playground.carga.escolher.sem_sessao')}
        onClick={onEscolher}
      >
        {t('playground.carga.escolher')}
      </Button>
      <div>
        <p className="small faint">
          {t(docs.length > 0 ? 'playground.carga.abertos' : 'playground.carga.sem_documentos')}
        </p>
        {docs.map(({ path, name, kind }) => (
          <div key={path} className="open-file">
            <Icon>{kindIcon(kind)}</Icon>
            <span className="cut" title={path}>
              {name}
            </span>
            <Button
              size="sm"
              variant="subtle"
              disabled={!sessaoViva}
              title={t('playground.carga.doc.dica', { nome: name })}
              onClick={() => onCarregarDoc(path)}
            >
              {t('playground.carga.doc')}
            </Button>
          </div>
        ))}
      </div>
    </section>
  )
}
