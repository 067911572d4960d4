import { stat } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import type { AssistantContext, AssistantContextFile, AssistantContextTable } from '../../shared/assistant'
import { type IpcResult, messageOf } from '../../shared/result'
import { envelope, getSettings, isPathInside, log, paths, pause, recusar, requireAnswers } from '../app'
import { classifyFile, listProjects, parseBidsEntities } from '../workspace'
import { tellPaths } from './file-names'
import { encolherAteCaber } from './shrink'
import { descreverEstrutura, summaryOf } from './structure'
import { type FoundFile, percorrer } from './walk'

const MAX_ARQUIVOS = 400
const MAX_TABELAS = 100
const ORCAMENTO_MS = 20_000

/** Describes a folder of data: what the assistant may know of it, and the person sees first. */
export function scanFolder(folder: string): Promise<IpcResult<AssistantContext>> {
  return envelope(async () => {
    await requireKnownFolder(folder)
    const { files: all, cut } = await percorrer(folder)
    if (all.length === 0) recusar('erro.assistente.pasta_vazia', undefined, 'empty-folder')

    const nivel = contextLevel()
    const chosen = sampleFiles(all)
    const files: AssistantContextFile[] = []
    const colunas = new Map<string, string[]>()
    const tabelas: AssistantContextTable[] = []
    let amostrado = cut || chosen.length < all.length
    const deadline = performance.now() + ORCAMENTO_MS
    for (const { path, relPath } of chosen) {
      await pause.ifDue()
      const found = await stat(path).catch(() => null)
      if (!found) continue
      const file = await classifyFile(path, found.size, found.mtime)
      const kind = file.kind === 'unknown' ? 'other' : file.kind
      const isLate = performance.now() > deadline
      if (isLate && !amostrado) log.warn('[assistente] Tempo para ler cabeçalhos esgotado.')
      const structure = isLate ? { parts: [] } : await descreverEstrutura(file, nivel)
      const resumo = summaryOf(structure, nivel)
      files.push({ relPath, kind, sizeBytes: found.size, ...(resumo && { resumo }) })
      amostrado ||= isLate || structure.isCut === true
      if (!structure.colunas?.length) continue
      if (colunas.size === MAX_TABELAS) {
        amostrado = true
        continue
      }
      colunas.set(relPath, structure.colunas)
      if (structure.tabela) tabelas.push({ relPath, ...structure.tabela })
    }
    const name = `${basename(folder)}/`
    const names = [name, ...files.map(({ relPath }) => relPath)]
    const { told, ocultos } = tellPaths(names, [...colunas.values()].flat())
    const asTold = <T extends { relPath: string }>(one: T) => ({ ...one, relPath: told.get(one.relPath)! })
    const context = encolherAteCaber({
      nivel,
      folderPath: resolve(folder, '..', told.get(name)!),
      fileCount: all.length,
      files: files.map(asTold),
      bids: await resumirBids(all),
      amostrado,
      ...(colunas.size > 0 && {
        colunas: Object.fromEntries(Array.from(colunas, ([path, names]) => [told.get(path)!, names])),
      }),
      ...(tabelas.length > 0 && { tabelas: agruparIguais(tabelas.map(asTold)) }),
      ...(ocultos.length > 0 && { ocultos }),
    })
    const mark = context.amostrado ? ' (amostra)' : ''
    log.info(`[assistente] Contexto "${nivel}": ${all.length} arquivo(s), ${files.length} listado(s)${mark}.`)
    return context
  })
}

/** Only folders that the person works with in this application. */
async function requireKnownFolder(folder: string): Promise<void> {
  const roots = [paths.workspaceDir(), paths.downloadsDir(), paths.jobsDir(), ...projectRoots()]
  if (!roots.some((root) => isPathInside(folder, root))) {
    log.warn('[assistente] Pasta fora das pastas permitidas:', folder)
    recusar('erro.assistente.pasta_fora_das_pastas', undefined, 'path-forbidden')
  }
  await requireAnswers(folder)
  const found = await stat(folder).catch(() => null)
  if (!found) recusar('erro.assistente.pasta_nao_encontrada', { pasta: folder }, 'not-found')
  if (!found.isDirectory()) recusar('erro.assistente.pasta_nao_e_diretorio', undefined, 'not-a-directory')
}

function projectRoots(): string[] {
  try {
    return listProjects().map(({ rootPath }) => rootPath)
  } catch (error) {
    log.warn('[assistente] Não foi possível listar os projetos:', messageOf(error))
    return []
  }
}

function contextLevel(): AssistantContext['nivel'] {
  try {
    return getSettings().assistantContextLevel === 'completo' ? 'completo' : 'estrutura'
  } catch (error) {
    log.warn('[assistente] Configurações ilegíveis; contexto só com a estrutura:', messageOf(error))
    return 'estrutura'
  }
}

/** As many files as fit, evenly from all of them. */
function sampleFiles(found: FoundFile[]): FoundFile[] {
  if (found.length <= MAX_ARQUIVOS) return found
  return Array.from({ length: MAX_ARQUIVOS }, (_, i) => found[Math.floor((i * found.length) / MAX_ARQUIVOS)]!)
}

async function resumirBids(found: FoundFile[]): Promise<AssistantContext['bids']> {
  const subjects = new Set<string>()
  const sessions = new Set<string>()
  const modalities = new Set<string>()
  for (const { relPath } of found) {
    const { sub, ses, modality } = parseBidsEntities(relPath) ?? {}
    if (sub) subjects.add(sub)
    if (ses) sessions.add(ses)
    if (modality) modalities.add(modality)
    await pause.ifDue()
  }
  if (subjects.size + sessions.size + modalities.size === 0) return null
  return { subjects: subjects.size, sessions: sessions.size, modalities: [...modalities].sort() }
}

/** One record for all tables with the same columns, named after the first. */
function agruparIguais(tabelas: AssistantContextTable[]): AssistantContextTable[] {
  const groups = new Map<string, AssistantContextTable[]>()
  for (const table of tabelas) {
    const signature = table.colunas.map(({ nome, tipo }) => `${nome}:${tipo}`).join('|')
    groups.set(signature, [...(groups.get(signature) ?? []), table])
  }
  return Array.from(groups.values(), (group) => {
    const [first] = group as [AssistantContextTable]
    if (group.length === 1) return first
    const rows = group.map(({ linhas }) => linhas)
    return {
      ...first,
      relPath: `${first.relPath} (e mais ${group.length - 1} com as mesmas colunas)`,
      linhas: rows.includes(null) ? null : rows.reduce((sum: number, n) => sum + n!, 0),
    }
  })
}
