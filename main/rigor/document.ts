import { basename } from 'node:path'
import type { EnvironmentSnapshot } from '../../shared/environment'
import type { JobRecord } from '../../shared/jobs'
import type { ProvenanceManifest } from '../../shared/rigor'
import { t } from '../app'
import { projectName } from './frozen'
import { code, row } from './markdown'
import { originLines } from './origin-lines'
import { filesOf } from './origins'
import type { PackageContent } from './package-content'

const NAMED_INPUTS = 10

/** What a package holds and how to check it, for somebody who has nothing but the package. */
export function montarDocumento(
  manifesto: ProvenanceManifest,
  { ambiente, execucao, entradas: read }: Pick<PackageContent, 'ambiente' | 'execucao' | 'entradas'>,
): string {
  const { id, criadoEm, appVersao, entradas, modelos, motores, omitidos = [], ressalvas = [] } = manifesto
  const about = execucao || projectName(id) === id ? code(id) : `${projectName(id)} (${code(id)})`
  const scope = t(execucao ? 'rigor.doc.escopo_execucao' : 'rigor.doc.escopo_projeto')
  const lines = [
    `# ${t('rigor.doc.titulo')}`,
    '',
    t(execucao ? 'rigor.doc.intro' : 'rigor.doc.intro_projeto'),
    '',
    `- ${t('rigor.doc.escopo')}: ${scope} ${about}`,
    ...(execucao ? runLines(execucao) : []),
    `- ${t('rigor.doc.gerado_em')}: ${criadoEm}`,
    ...(appVersao ? [`- ${t('rigor.doc.versao_app')}: ${appVersao}`] : []),
    '',
    ...(execucao ? [t('rigor.doc.onde_ler'), ''] : []),
    ...(ressalvas.length > 0
      ? [`## ${t('rigor.doc.secao_ressalvas')}`, '', ...ressalvas.map((one) => `- ${one}`), '']
      : []),
    ...(read?.origins
      ? originLines(
          read.origins,
          filesOf(read).map(({ arquivo }) => arquivo),
        )
      : []),
    `## ${t('rigor.doc.secao_arquivos')}`,
    '',
    t('rigor.doc.como_conferir'),
    '',
    row(t('rigor.doc.col_arquivo'), 'SHA-256', t('rigor.doc.col_bytes')),
    row('---', '---', '---'),
    ...entradas.map(({ arquivo, sha256, bytes }) => row(code(arquivo), code(sha256), String(bytes))),
    '',
    `## ${t('rigor.doc.secao_modelos')}`,
    '',
    ...(modelos.length > 0
      ? [t('rigor.doc.aviso_licenca'), '']
      : [t(execucao ? 'rigor.doc.sem_modelos' : 'rigor.doc.sem_congelados')]),
    ...modelos.flatMap(({ id, licenca, licencaUrl = '', sha256 }) => [
      `- **${id}** — ${licenca} ${licencaUrl}`.trimEnd(),
      ...(sha256 ? [`  - SHA-256: ${code(sha256)}`] : []),
    ]),
    '',
    `## ${t('rigor.doc.secao_motores')}`,
    '',
    ...listOr(
      t('rigor.doc.sem_motores'),
      Object.entries(motores).map(([name, version]) => `${name}: ${version}`),
    ),
    '',
    `## ${t('rigor.doc.secao_ambiente')}`,
    '',
    ...(ambiente ? environmentLines(ambiente) : [t('rigor.ambiente.sem_registro')]),
    '',
    `## ${t('rigor.doc.secao_entradas')}`,
    '',
    t(execucao ? 'rigor.doc.aviso_entradas' : 'rigor.doc.aviso_execucoes'),
    ...(omitidos.length > 0 ? ['', t('rigor.doc.aviso_omitidos')] : []),
    ...omitidos.map(({ arquivo, bytes, sha256 }) => `- ${code(arquivo)} — ${bytes} — ${code(sha256)}`),
    '',
  ]
  return lines.join('\n')
}

function runLines({ scriptTitle, label, inputFiles, codeEdited }: JobRecord): string[] {
  const names = inputFiles.slice(0, NAMED_INPUTS).map((path) => code(basename(path)))
  const more = inputFiles.length > NAMED_INPUTS ? ', …' : ''
  return [
    `- ${t('rigor.doc.analise')}: ${[...new Set([scriptTitle, label])].filter(Boolean).join(' — ')}`,
    ...(codeEdited ? [`- ${t('rigor.doc.codigo_editado')}`] : []),
    ...(names.length > 0 ? [`- ${t('rigor.doc.entradas')}: ${names.join(', ')}${more}`] : []),
  ]
}

function environmentLines({ r, python, plataforma, pacotesR, pacotesPy }: EnvironmentSnapshot): string[] {
  const engines = [
    ['R', r.versao],
    ['Python', python.versao],
    [t('rigor.doc.col_plataforma'), plataforma],
  ]
  const packages = [...packageLines('R', pacotesR), ...packageLines('Python', pacotesPy)].sort()
  return [
    ...engines.filter(([, version]) => version).map(([name, version]) => `- ${name}: ${version}`),
    ...listOr(t('rigor.ambiente.receita_sem_pacotes'), packages),
  ]
}

function packageLines(language: string, packages: Record<string, string>): string[] {
  return Object.entries(packages).map(([name, version]) => `${language}/${name} ${version}`)
}

function listOr(none: string, items: string[]): string[] {
  return items.length > 0 ? items.map((item) => `- ${item}`) : [none]
}
