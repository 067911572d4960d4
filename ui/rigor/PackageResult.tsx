/*
 * Reports on a finished provenance package from its manifest: where it is and how big, its
 * caveats, origin, engines, models and members, and what was left out. It ends with a command that
 * computes the package's SHA-256. It only formats what it is given, without state or requests;
 * sections for caveats and omissions appear only when there are some, while engines and models
 * show a phrase when empty.
 */
import { Fragment } from 'react'
import type { ProvenancePackage } from '../../shared/rigor'
import { Alert, baseName, CodeBlock, dateTime, fileSize, Tag, useI18n } from '../shell'

/**
 * Digits of a member's digest in the table; the cell's tooltip has the whole.
 */
const SHOWN_DIGITS = 16
/**
 * Further caveats are only counted: with 11, eight are listed and the closing line speaks of 3
 * more.
 */
const SHOWN_CAVEATS = 8

/** What a package holds, and how to tell later that it is still the same. */
export function PackageResult({ pacote: { path, manifesto } }: { pacote: ProvenancePackage }) {
  const { t, tn } = useI18n()
  // A manifest may lack `omitidos` and `ressalvas`, which then count as empty. The defaults apply
  // to undefined, not to null, and the other lists have no default, so they must be present.
  const { escopo, criadoEm, appVersao, entradas, modelos, motores, omitidos = [], ressalvas = [] } = manifesto
  // A negative size counts as 0 rather than lowering the sum: 100, -1 and 50 give 150. The table
  // below still passes each size on as it stands.
  const total = entradas.reduce((sum, { bytes }) => sum + Math.max(0, bytes), 0)
  // Pairs of name and version, turned into an array so that its length can tell whether any engine
  // was recorded.
  const engines = Object.entries(motores)
  // Caveats, files and model ids double as React keys, so each must be unique in its list. The
  // command at the end names the file without its folder, so it has to be run from where the
  // package lies.
  return (
    <>
      <Alert kind="success" title={t('pacote.pronto.titulo')}>
        <span className="mono">{path}</span>
        <br />
        {tn('pacote.pronto.contagem', entradas.length, { bytes: fileSize(total) })}
      </Alert>
      {ressalvas.length > 0 && (
        <Alert kind="warning" title={t('pacote.ressalvas.titulo')}>
          <ul>
            {ressalvas.slice(0, SHOWN_CAVEATS).map((sentence) => (
              <li key={sentence}>{sentence}</li>
            ))}
          </ul>
          {ressalvas.length > SHOWN_CAVEATS && tn('pacote.ressalvas.mais', ressalvas.length - SHOWN_CAVEATS)}
        </Alert>
      )}
      <div className="split">
        <dl className="facts">
          <dt>{t('pacote.dado.criado')}</dt>
          <dd>{dateTime(criadoEm)}</dd>
          <dt>{t('pacote.dado.versao')}</dt>
          <dd>{appVersao || t('pacote.dado.sem_versao')}</dd>
          <dt>{t('pacote.dado.escopo')}</dt>
          <dd>{escopo}</dd>
        </dl>
        <div>
          <h3>{t('pacote.motores.titulo')}</h3>
          <div className="tags">
            {engines.map(([name, version]) => (
              <Tag key={name}>
                {name} {version}
              </Tag>
            ))}
          </div>
          {engines.length === 0 && <p className="dim">{t('pacote.motores.vazio')}</p>}
        </div>
      </div>
      <div>
        <h3>{t('pacote.modelos.titulo')}</h3>
        {modelos.map(({ id, licenca, sha256 }) => (
          <p key={id}>
            <b>{id}</b>
            {licenca && ` — ${licenca}`}
            {sha256 && <span className="mono faint digest">{sha256}</span>}
          </p>
        ))}
        {modelos.length === 0 && <p className="dim">{t('pacote.modelos.vazio')}</p>}
      </div>
      <div>
        <h3>{t('pacote.membros.titulo')}</h3>
        <div className="table done">
          <table>
            <thead>
              <tr>
                <th>{t('pacote.col.arquivo')}</th>
                <th>SHA-256</th>
                <th className="number">{t('pacote.col.bytes')}</th>
              </tr>
            </thead>
            <tbody>
              {entradas.map(({ arquivo, sha256, bytes }) => (
                <tr key={arquivo}>
                  <td className="mono" title={arquivo}>
                    {arquivo}
                  </td>
                  <td className="mono" title={sha256}>
                    {sha256.slice(0, SHOWN_DIGITS)}…
                  </td>
                  <td className="number">{fileSize(bytes)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      </div>
      {omitidos.length > 0 && (
        <Alert kind="warning" title={tn('pacote.omitidos.titulo', omitidos.length)}>
          {t('pacote.omitidos.texto')}
          {omitidos.map(({ arquivo, bytes }) => (
            <Fragment key={arquivo}>
              <br />
              <span className="mono">{arquivo}</span> — {fileSize(bytes)}
            </Fragment>
          ))}
        </Alert>
      )}
      <div>
        <h3>{t('pacote.conferir.titulo')}</h3>
        <p className="dim small">{t('pacote.conferir.texto')}</p>
        <CodeBlock label={t('pacote.conferir.rotulo')} code={`shasum -a 256 ${baseName(path)}`} />
      </div>
    </>
  )
}
