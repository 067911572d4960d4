import type { ReactNode } from 'react'
import type { Artifact } from '../../shared/jobs'
import { Icon, IconButton, useI18n } from '../shell'
import { showOutput } from './actions'

export interface ArtifactHeadProps {
  icon: string
  artifact: Artifact
  children?: ReactNode
}

/** The line over one output: its title, what the caller adds, and where its file is. */
export function ArtifactHead({ icon, artifact: { title, path }, children }: ArtifactHeadProps) {
  const { t } = useI18n()
  return (
    <div className="section-head">
      <Icon>{icon}</Icon>
      <h3>{title}</h3>
      {children}
      {path && (
        <IconButton size="sm" title={t('resultados.acao.mostrar_arquivo')} onClick={() => showOutput(path)}>
          📁
        </IconButton>
      )}
    </div>
  )
}
