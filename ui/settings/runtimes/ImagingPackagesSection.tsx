/*
 * Shows a fixed catalogue of R packages in groups, each with its state on this machine, and offers
 * to install the missing ones. The groups decide which packages appear and in what order, while
 * the inventory passed in as `list` only supplies their states. The section installs nothing
 * itself: it hands names to `onInstall`, and the owner turns them into an operation. Below the
 * tables stand a warning about torch and commands for installing by hand.
 */
import type { PackageStatus } from '../../../shared/runtimes'
import { Alert, Button, CodeBlock, Icon, number, Section, Tag, useI18n } from '../../shell'
import { IMAGING_GROUPS, TORCH_PACKAGES } from './imagingGroups'
import { isMissing } from './inventory'

/**
 * Text for the code block, which nothing here runs. It bypasses the translations, so the remark
 * inside it appears as written in every language. It is also separate from IMAGING_GROUPS: a
 * package added there has to be added here by hand.
 */
const MANUAL_INSTALLATION = `install.packages(c("RNifti", "oro.nifti", "oro.dicom", "divest", "R.matlab",
                   "freesurferformats", "gifti", "edfReader", "fields", "misc3d"))

install.packages(c("torch", "luz", "torchvision"))
torch::install_torch()   # baixa a biblioteca nativa (alguns GB)`

export interface ImagingPackagesSectionProps {
  /** null while nobody knows. */
  list: PackageStatus[] | null
  /** An installation is being started. */
  starting: boolean
  /**
   * Receives bare names of R packages. As Python can have a package of the same name, the receiver
   * must look them up among the R rows only.
   */
  onInstall: (names: string[]) => void
}

/** R packages that help people who write their own R for images, signals and neural networks. */
export function ImagingPackagesSection({ list, starting, onInstall }: ImagingPackagesSectionProps) {
  const { t } = useI18n()
  // Python has a torch too.
  const rows = new Map(list?.filter(({ ecosystem }) => ecosystem === 'r').map((row) => [row.name, row]))
  // Only names that the inventory has a row for can count as missing. If RNifti is missing, torch
  // is installed and gifti has no row, the result is just RNifti. While `list` is null the map is
  // empty, so nothing counts as missing.
  const missing = IMAGING_GROUPS.flatMap(({ packages }) =>
    packages.flatMap(({ name }) => (rows.has(name) && isMissing(rows.get(name)!) ? [name] : [])),
  )
  // The button waits for `list`, since an empty `missing` would otherwise claim that everything is
  // installed before anybody knows.
  return (
    <Section
      icon="🧠"
      title={t('config.imagens.titulo')}
      aside={
        list && (
          <>
            <span className="spacer" />
            <Button
              size="sm"
              disabled={missing.length === 0 || starting}
              title={
                missing.length > 0
                  ? t('config.pacotes.acao.instalar_lista', { pacotes: missing.join(', ') })
                  : t('config.imagens.acao.nada_dica')
              }
              onClick={() => onInstall(missing)}
            >
              {missing.length > 0
                ? t('config.imagens.acao.instalar', { total: number(missing.length) })
                : t('config.imagens.acao.nada')}
            </Button>
          </>
        )
      }
    >
      <p className="dim">{t('config.imagens.descricao')}</p>
      {IMAGING_GROUPS.map(({ title, icon, intro, packages }) => (
        <div key={title}>
          <div className="section-head">
            <Icon>{icon}</Icon>
            <h3>{t(title)}</h3>
            <span className="small dim">{t(intro)}</span>
          </div>
          <div className="table">
            <table>
              <thead>
                <tr>
                  <th>{t('config.coluna.pacote')}</th>
                  <th>{t('config.coluna.estado')}</th>
                  <th>{t('config.coluna.para_que_serve')}</th>
                </tr>
              </thead>
              <tbody>
                {packages.map(({ name, slug }) => {
                  // The keys are put together from the slug, so each package in the groups needs
                  // both texts, `finalidade` and `detalhe`, in the translations.
                  const purpose = t(`config.imagens.pkg.${slug}.finalidade`)
                  const detail = t(`config.imagens.pkg.${slug}.detalhe`)
                  // The leading blank belongs to the text, because it follows the detail directly
                  // both in the tooltip and in the cell.
                  const needs = TORCH_PACKAGES.has(name) ? ` ${t('config.imagens.exige_libtorch')}` : ''
                  return (
                    <tr key={name}>
                      <td className="mono" title={purpose}>
                        {name}
                      </td>
                      <td>{list && <State row={rows.get(name)} />}</td>
                      <td className="rest" title={`${purpose}. ${detail}${needs}`}>
                        <strong>{purpose}.</strong> <span className="dim">{detail}</span>
                        {needs && <span className="warn">{needs}</span>}
                      </td>
                    </tr>
                  )
                })}
              </tbody>
            </table>
          </div>
        </div>
      ))}
      <Alert kind="warning" title={t('config.imagens.torch.titulo')}>
        {t('config.imagens.torch.texto_1')} <span className="mono">torch</span>
        {t('config.imagens.torch.texto_2')} <span className="mono">torch::install_torch()</span>{' '}
        {t('config.imagens.torch.texto_3')} <strong>{t('config.imagens.torch.tamanho')}</strong>
        {t('config.imagens.torch.texto_4')} <span className="mono">luz</span> {t('config.imagens.torch.e')}{' '}
        <span className="mono">torchvision</span> {t('config.imagens.torch.texto_5')}
      </Alert>
      <CodeBlock label={t('config.imagens.instalacao_manual')} code={MANUAL_INSTALLATION} />
    </Section>
  )
}

/**
 * The order of the checks matters. Without a row the inventory doesn't know the package; with an
 * error its `installed` can't be relied on, so that is asked before `installed` is. Only then does
 * a missing package count as one, in the milder colour if it is optional.
 */
function State({ row }: { row: PackageStatus | undefined }) {
  const { t } = useI18n()
  if (!row) return <Tag title={t('config.imagens.estado.fora_dica')}>{t('config.imagens.estado.fora')}</Tag>
  if (row.error) return <Tag title={row.error}>{t('config.pacotes.situacao.desconhecida')}</Tag>
  if (!row.installed)
    return <Tag variant={row.optional ? 'warn' : 'err'}>{t('config.pacotes.situacao.ausente')}</Tag>
  return (
    <Tag variant="ok">
      {t('config.pacotes.situacao.instalado')} {row.installedVersion}
    </Tag>
  )
}
