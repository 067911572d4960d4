/*
 * Brings together the inventory of packages, the operations that install or update them, the
 * compatibility check and the imaging packages. One operation at a time is kept by `useOperation`,
 * and its three ways in (the selection, the missing packages, the imaging list) all call `start`
 * with a title, rows and a mode. While one is being started or is present, `busy` blocks those
 * buttons and the check. The dialog follows its runs, and closing it empties the selection.
 */
import { useState } from 'react'
import type { PackageStatus } from '../../../shared/runtimes'
import { Alert, Button, openSettings, Section, useI18n } from '../../shell'
import { CompatibilitySection } from './CompatibilitySection'
import { Figure } from './Figure'
import { ImagingPackagesSection } from './ImagingPackagesSection'
import { ecosystemLabel, type Inventory, isMissing, packageKey, useInventory } from './inventory'
import { OperationDialog } from './OperationDialog'
import { INSTALL, tellEnd, UPDATE, useOperation } from './operation'
import { PackageList } from './PackageList'
import type { RuntimeTabProps } from './RuntimeTab'

/** The packages of R and Python that analyses use, with what is missing or outdated. */
export function PackagesTab({ rInfo }: Pick<RuntimeTabProps, 'rInfo'>) {
  const { t } = useI18n()
  const { operation, starting, installations, start, close } = useOperation()
  // Depends on `installations` from the operation hook, so the two hooks have to stay in this
  // order.
  const inventory = useInventory(installations)
  // Holds keys and not rows, so a selection still fits after the inventory has been loaded anew.
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())

  const packages = inventory.packages ?? []
  // Gives null while the inventory is unknown, so the figures don't show a 0 that nobody has
  // counted. A loaded but empty list does give 0.
  const count = (some: PackageStatus[]) => inventory.packages && some.length
  // Optional packages are left out here, so they appear neither in the figure nor in the warning,
  // and the button for missing ones doesn't install them. They can still be ticked in the list.
  const missing = packages.filter((row) => isMissing(row) && !row.optional)
  // Drawn from the current rows, so a key whose package is gone drops out: of 3 selected keys with
  // one gone, 2 are counted and updated.
  const chosen = packages.filter((row) => selected.has(packageKey(row)))
  // `starting` covers the time before there is an operation to show.
  const busy = starting || operation !== null
  // Only the title changes; the mode is UPDATE either way. Two missing packages give the title for
  // installing, one missing and one installed that for updating. The length is checked because
  // `every` is true of an empty selection.
  const update =
    chosen.length > 0 && chosen.every(isMissing)
      ? 'config.pacotes.op.instalar_selecionados'
      : 'config.pacotes.op.atualizar_selecionados'

  // The imaging section returns bare names, so its handler looks them up among the R rows only;
  // otherwise asking for torch would take Python's torch along.
  return (
    <>
      {!rInfo?.available && (
        <Alert
          kind="warning"
          title={t('config.pacotes.sem_r.titulo')}
          action={
            <Button size="sm" variant="primary" onClick={() => openSettings('r')}>
              {t('config.pacotes.sem_r.acao')}
            </Button>
          }
        >
          {t('config.pacotes.sem_r.texto')}
        </Alert>
      )}
      <Section
        icon="📦"
        title={t('config.pacotes.titulo')}
        aside={
          <>
            <span className="spacer" />
            <Button
              size="sm"
              variant="subtle"
              loading={inventory.loading}
              title={t('config.pacotes.acao.recarregar_dica')}
              onClick={inventory.reload}
            >
              {t('config.pacotes.acao.recarregar')}
            </Button>
            <Button
              size="sm"
              loading={inventory.checking}
              title={t('config.pacotes.acao.verificar_dica')}
              onClick={inventory.checkUpdates}
            >
              {t('config.pacotes.acao.verificar')}
            </Button>
          </>
        }
      >
        <div className="summary">
          <Figure label={t('config.pacotes.resumo.catalogo')} value={count(packages)} />
          <Figure
            label={t('config.pacotes.resumo.instalados')}
            value={count(packages.filter(({ installed }) => installed))}
          />
          <Figure label={t('config.pacotes.resumo.ausentes')} value={count(missing)} kind="err" />
          <Figure
            label={t('config.pacotes.resumo.com_atualizacao')}
            value={count(packages.filter(({ updateAvailable }) => updateAvailable))}
            kind="warn"
          />
          <Figure label={t('config.pacotes.resumo.selecionados')} value={chosen.length} />
          <div className="actions">
            <Button
              loading={starting}
              disabled={chosen.length === 0 || busy}
              title={t('config.pacotes.acao.atualizar_dica')}
              onClick={() => start(update, chosen, UPDATE)}
            >
              {t(update)}
            </Button>
            <Button
              variant="primary"
              disabled={missing.length === 0 || busy}
              title={
                missing.length > 0
                  ? t('config.pacotes.acao.instalar_lista', { pacotes: namesOf(missing) })
                  : t('config.pacotes.acao.instalar_nada')
              }
              onClick={() => start('config.pacotes.op.instalar_ausentes', missing, INSTALL)}
            >
              {t('config.pacotes.op.instalar_ausentes')}
            </Button>
          </div>
        </div>
        <Unavailable inventory={inventory} withoutR={!rInfo?.available} />
        {missing.length > 0 && <MissingPackages missing={missing} />}
        <PackageList inventory={inventory} selected={selected} onSelect={setSelected} />
      </Section>
      <CompatibilitySection blocked={busy} />
      <ImagingPackagesSection
        list={inventory.packages}
        starting={busy}
        onInstall={(names) =>
          start(
            'config.pacotes.op.instalar_r',
            packages.filter(({ ecosystem, name }) => ecosystem === 'r' && names.includes(name)),
            INSTALL,
          )
        }
      />
      <p className="small faint">{t('config.pacotes.nota_origem')}</p>
      {operation && (
        <OperationDialog
          title={t(operation.title)}
          description={t('config.pacotes.console.descricao')}
          stopHint={t('config.pacotes.console.interromper_dica')}
          runs={operation.runs}
          onEnd={(jobs) => tellEnd(operation, jobs)}
          onClose={() => {
            // Empties the selection after any operation, including one that was started from
            // another button, and also when the dialog is closed before its runs have ended.
            setSelected(new Set())
            close()
          }}
        />
      )}
    </>
  )
}

function namesOf(packages: PackageStatus[]) {
  return packages.map(({ name }) => name).join(', ')
}

/**
 * Expects at least one package; the tab leaves it out when nothing required is missing.
 */
function MissingPackages({ missing }: { missing: PackageStatus[] }) {
  const { t, tn } = useI18n()
  return (
    <Alert kind="warning" title={tn('config.pacotes.bloqueio.contagem', missing.length)}>
      <span className="mono">{namesOf(missing)}</span>. {t('config.pacotes.bloqueio.texto')}
    </Alert>
  )
}

/** What could not be asked: an index for the published versions, or R and Python for the installed ones. */
function Unavailable({ inventory, withoutR }: { inventory: Inventory; withoutR: boolean }) {
  const { t } = useI18n()
  // Yields at most one entry per ecosystem, R before Python, so the ecosystem can serve as the key
  // of the list.
  const sources = (['r', 'python'] as const).flatMap((ecosystem) => {
    if (ecosystem === 'r' && withoutR) return [] // told already
    // The first row with an error speaks for its whole ecosystem, which keeps the same failure
    // from being listed once per package.
    const unread = inventory.packages?.find((row) => row.ecosystem === ecosystem && row.error)
    // A failure to read the installed versions goes before an index that couldn't be reached. If
    // Python has both, only the former is told.
    const reason = unread?.error ?? inventory.unavailable.find((row) => row.ecosystem === ecosystem)?.reason
    return reason ? [{ ecosystem, reason }] : []
  })
  if (sources.length === 0) return null
  return (
    <Alert kind="warning" title={t('config.pacotes.incompleta.titulo')}>
      <ul>
        {sources.map(({ ecosystem, reason }) => (
          <li key={ecosystem}>
            <strong>{ecosystemLabel(ecosystem)}</strong> — {reason}
          </li>
        ))}
      </ul>
      {t('config.pacotes.incompleta.nota')}
    </Alert>
  )
}
