/*
 * Lets a person assign a sequence to files that have none, by choosing among the roles the model
 * knows. It keeps no state: the choices come in as named, and a change goes out through onName as
 * a new object.
 */
import { casarPapeis, nomeDoArquivo, rotuloSequencia } from '../../shared/compat'
import type { ModelCatalogEntry, ModelCompatibilityInput } from '../../shared/models'
import { Select, useI18n } from '../shell'
import type { NamedSequences } from './handover'

interface WhoIsWhoProps {
  modelo: ModelCatalogEntry
  entradas: ModelCompatibilityInput[]
  named: NamedSequences
  onName: (named: NamedSequences) => void
}

/** Where a file's name doesn't tell its sequence, the person does. */
export function WhoIsWho({ modelo, entradas, named, onName }: WhoIsWhoProps) {
  const { t } = useI18n()
  const { sequencias = [], combinacoes = [] } = modelo.requisitos ?? {}
  // A role may stand in several combinations but is offered once, in order of first appearance:
  // [T1c, T1, FLAIR], [T1c, FLAIR] and [T1] give T1c, T1, FLAIR.
  const roles = [...new Set([...sequencias, ...combinacoes.flat()])]
  const nameless = entradas.filter(({ kind, sequencia }) => kind !== 'unknown' && !sequencia)
  // Where the other files fill every role, nobody needs to know.
  if (nameless.length === 0 || casarPapeis(roles, entradas).missing.length === 0) return null

  function choose(path: string, role: string) {
    // Copies everything but this path, so the object owned by the parent is not mutated.
    const { [path]: _, ...others } = named
    // The empty option removes the entry instead of storing '', and the select falls back to that
    // option when the path has no entry.
    onName(role ? { ...others, [path]: role } : others)
  }

  return (
    <section>
      <h3>{t('aplicar_ia.pre.manual_titulo')}</h3>
      <p className="dim small">{t('aplicar_ia.pre.manual_texto')}</p>
      <div className="names">
        {nameless.map(({ path, nome = nomeDoArquivo(path) }) => (
          <div key={path} className="contents">
            <span className="cut" title={path}>
              {nome}
            </span>
            <Select
              label={t('aplicar_ia.pre.manual_rotulo', { arquivo: nome })}
              value={named[path] ?? ''}
              options={[
                ['', t('aplicar_ia.pre.manual_vazio')],
                ...roles.map((role) => [role, rotuloSequencia(role, t)] as const),
              ]}
              onChange={(role) => choose(path, role)}
            />
          </div>
        ))}
      </div>
    </section>
  )
}
