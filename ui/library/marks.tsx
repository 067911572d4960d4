/*
 * Draws the small marks by which a card says what it depends on. PackageMarks compares the names
 * it is given with the installed set and asks for nothing itself. MarcaDeModelo follows one model
 * through useModelStatus and feeds that status to the state badge, the progress bar and the line
 * on the current piece. Its compatibility badge is judged from the catalogue entry and the
 * document at hand.
 */
import type { ImageKind } from '../../shared/files'
import type { ModelCatalogEntry } from '../../shared/models'
import {
  compatibilidade,
  EstadoDoModelo,
  pecaEmCurso,
  porcentagem,
  SeloDeCompatibilidade,
  SeloDeLicenca,
  useModelStatus,
} from '../models'
import { ProgressBar, Tag, useI18n } from '../shell'
import type { InstalledPackages } from './catalog'

/** The document at hand, for judging what a model can do with it. */
export type DocumentAtHand = { name: string; kind: ImageKind } | null

export interface PackageMarksProps {
  packages: string[]
  /**
   * Null means that the packages haven't been checked; an empty set means that none is installed.
   */
  installed: InstalledPackages
}

/** Which R packages are needed, and which of them are here. */
export function PackageMarks({ packages, installed }: PackageMarksProps) {
  const { t } = useI18n()
  if (packages.length === 0) return <span className="faint small">{t('biblioteca.pacotes.sem_extras')}</span>
  return (
    <span className="marks">
      <span className="faint small">{t('biblioteca.pacotes.rotulo')}</span>
      {packages.map((pacote) => {
        // Without an answer neither ✓ nor ✗ would be true, so the tag stays plain and its title
        // says that nothing was verified.
        if (!installed)
          return (
            <Tag key={pacote} title={t('biblioteca.pacotes.nao_verificado')}>
              {pacote}
            </Tag>
          )
        return installed.has(pacote) ? (
          <Tag key={pacote} variant="ok" title={t('biblioteca.pacotes.instalado', { pacote })}>
            {pacote} ✓
          </Tag>
        ) : (
          <Tag key={pacote} variant="err" title={t('biblioteca.pacotes.nao_instalado', { pacote })}>
            {pacote} ✗
          </Tag>
        )
      })}
    </span>
  )
}

export interface MarcaDeModeloProps {
  entry: ModelCatalogEntry
  document: DocumentAtHand
}

/** An AI model that a card uses. */
export function MarcaDeModelo({ entry, document }: MarcaDeModeloProps) {
  const { t, tn } = useI18n()
  const status = useModelStatus(entry)
  // When this comes back empty, the line under the marks is left out.
  const piece = pecaEmCurso(status, t)
  return (
    <>
      <span className="marks">
        <span className="faint small">{t('modelos.cartao.rotulo')}</span>
        {entry.titulo}
        <EstadoDoModelo entry={entry} status={status} />
        <SeloDeLicenca entry={entry} />
        <SeloDeCompatibilidade compat={compatibilidade(entry, document, t, tn)} />
      </span>
      {status.state === 'baixando' && <ProgressBar thin value={porcentagem(status)} label={entry.titulo} />}
      {piece && <span className="faint small">{piece}</span>}
    </>
  )
}
