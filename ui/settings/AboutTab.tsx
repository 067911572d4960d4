/*
 * Draws the settings page that presents the application: its name with a few tags, a list of facts
 * about the environment, the makers, and the sources of the data with links. Those facts come from
 * appInfo, which may be null; the parts that need it then show a dash, a loading line or nothing,
 * and the rest is drawn all the same. The facts are first built as plain entries of label, value
 * and description, and each entry then becomes a card. Nothing is fetched or kept here, and links
 * open through the callback that the parent hands in.
 */
import type { AppInfo } from '../../shared/app'
import { APP_NAME, CRAN_SITE, OPENNEURO_SITE, ORG } from '../../shared/constants'
import {
  Loading,
  logoMivoUrl,
  logoSolvaneAiUrl,
  logoUrl,
  platformName,
  Section,
  Tag,
  type Translate,
  useI18n,
} from '../shell'
import { ExternalButton } from './parts'

const BIDS_URL = 'https://bids.neuroimaging.io/'

export interface AboutTabProps {
  /**
   * While this is null, the environment section shows a loading line instead of its list.
   */
  appInfo: AppInfo | null
  /**
   * Used for the portal's button alone; the other three links have fixed addresses.
   */
  portalUrl: string
  onOpenExternal: (address: string) => Promise<void>
}

/** What this application is, who makes it, and where its data come from. */
export function AboutTab({ appInfo, portalUrl, onOpenExternal }: AboutTabProps) {
  const { t } = useI18n()
  return (
    <>
      <Product appInfo={appInfo} />
      <Section icon="🧩" title={t('config.sobre.ambiente.titulo')}>
        {appInfo ? (
          <dl className="metrics">
            {environment(appInfo, t).map((metric) => (
              <MetricCard key={metric.label} {...metric} />
            ))}
          </dl>
        ) : (
          <Loading text={t('config.sobre.ambiente.carregando')} />
        )}
      </Section>
      <section className="makers">
        <div>
          <img src={logoSolvaneAiUrl} height={22} alt={t('config.sobre.logo_solvane')} />
          <img src={logoMivoUrl} height={22} alt={t('config.sobre.logo_mivo')} />
        </div>
        <p className="small dim">{t('config.sobre.creditos')}</p>
      </section>
      <Section icon="📄" title={t('config.sobre.dados.titulo')}>
        <p className="dim">
          {t('config.sobre.dados.texto_1')} <strong>OpenNeuro</strong>
          {t('config.sobre.dados.texto_2')} <strong>CC0</strong> {t('config.sobre.dados.texto_3')}{' '}
          <strong>BIDS</strong> {t('config.sobre.dados.texto_4')}
        </p>
        <p className="dim">
          {t('config.sobre.dados.aviso_antes')} <strong>{t('config.sobre.dados.aviso_destaque')}</strong>
          {t('config.sobre.dados.aviso_depois')}
        </p>
        <div className="actions">
          <ExternalButton
            variant="primary"
            label={t('config.sobre.link.portal')}
            address={portalUrl}
            onOpenExternal={onOpenExternal}
          />
          <ExternalButton
            variant="subtle"
            label={t('config.sobre.link.openneuro')}
            address={OPENNEURO_SITE}
            onOpenExternal={onOpenExternal}
          />
          <ExternalButton
            variant="subtle"
            label={t('config.sobre.link.bids')}
            address={BIDS_URL}
            onOpenExternal={onOpenExternal}
          />
          <ExternalButton
            variant="subtle"
            label={t('config.sobre.link.cran')}
            address={CRAN_SITE}
            onOpenExternal={onOpenExternal}
          />
        </div>
      </Section>
    </>
  )
}

/**
 * Can be drawn before appInfo is there: the version then reads "—" and the tag for platform and
 * architecture is left out. The development tag asks for isPackaged to be exactly false, because a
 * plain negation would also be true for a null appInfo and show the tag too early.
 */
function Product({ appInfo }: { appInfo: AppInfo | null }) {
  const { t } = useI18n()
  // Two words are expected: "Foo Bar" gives "Foo" as plain text and "Bar" in the span. A third
  // word would not be shown, and with a single word the span stays empty.
  const [first, second] = APP_NAME.split(' ')
  return (
    <section className="product">
      <img src={logoUrl} width={56} height={56} alt="" />
      <h2>
        {first} <span>{second}</span>
      </h2>
      <p className="dim">{t('config.sobre.resumo')}</p>
      <div className="tags">
        <Tag variant="violet">{t('config.sobre.versao', { versao: appInfo?.version ?? '—' })}</Tag>
        <Tag>{ORG}</Tag>
        {appInfo && (
          <Tag>
            {platformName(appInfo.platform) ?? appInfo.platform} · {appInfo.arch}
          </Tag>
        )}
        {appInfo?.isPackaged === false && <Tag variant="warn">{t('config.sobre.execucao_dev')}</Tag>}
      </div>
    </section>
  )
}

export interface MetricCardProps {
  label: string
  /**
   * Also set as the element's title, so the full text can be read by hovering.
   */
  value: string
  desc: string
}

/** A fact with a word about it; stands in a list of class "metrics". */
export function MetricCard({ label, value, desc }: MetricCardProps) {
  // The div keeps one term and its two descriptions together, which HTML allows directly inside a
  // dl; that is why the caller has to supply the dl.
  return (
    <div>
      <dt className="small dim">{label}</dt>
      <dd className="mono cut" title={value}>
        {value}
      </dd>
      <dd className="small faint">{desc}</dd>
    </div>
  )
}

/**
 * Takes t as an argument because it is a plain function and not a component, and it runs on each
 * render, so the labels follow the language. AboutTab uses the label as the React key, so no two
 * entries may have the same one.
 */
function environment(info: AppInfo, t: Translate): MetricCardProps[] {
  // The order here is the order on the screen. Where platformName has no name for a platform, the
  // raw value is shown. The last entry keeps its label in both cases; isPackaged changes only its
  // value and description.
  return [
    { label: t('config.sobre.ambiente.aplicativo'), value: info.version, desc: APP_NAME },
    { label: 'Lumacrest Host', value: info.hostVersion, desc: t('config.sobre.ambiente.janela_desc') },
    { label: 'Node.js', value: info.runtimeVersion, desc: t('config.sobre.ambiente.programas_desc') },
    { label: 'Chromium', value: info.webEngineVersion, desc: t('config.sobre.ambiente.pagina_desc') },
    {
      label: t('config.sobre.ambiente.sistema'),
      value: platformName(info.platform) ?? info.platform,
      desc: info.arch,
    },
    info.isPackaged
      ? {
          label: t('config.sobre.ambiente.distribuicao'),
          value: t('config.sobre.ambiente.instalada'),
          desc: t('config.sobre.ambiente.instalada_desc'),
        }
      : {
          label: t('config.sobre.ambiente.distribuicao'),
          value: t('config.sobre.ambiente.desenvolvimento'),
          desc: t('config.sobre.ambiente.desenvolvimento_desc'),
        },
  ]
}
