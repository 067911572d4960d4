import { Button, type ButtonVariant, Placeholder, Section, useI18n } from '../shell'

export interface PesosCongeladosProps {
  /** Empty when no project is chosen. */
  projectId: string
  projectName?: string
}

/** The model weights that a project has frozen. */
export function PesosCongelados(_: PesosCongeladosProps) {
  const { t } = useI18n()
  return (
    <Section icon="🧊" title={t('congelados.titulo')}>
      <Placeholder />
    </Section>
  )
}

export interface PacoteProvenienciaProps {
  escopo: 'job' | 'projeto'
  id: string
  /** How the dialog names it; the id when absent. */
  rotulo?: string
  size?: 'sm' | 'lg'
  variant?: ButtonVariant
  disabled?: boolean
}

/** Writes the provenance package of a run or a project. */
export function PacoteProveniencia({ size, variant = 'ghost' }: PacoteProvenienciaProps) {
  const { t } = useI18n()
  return (
    <Button size={size} variant={variant} disabled title={t('estado.indisponivel')}>
      {t('pacote.acao')}
    </Button>
  )
}
