import { readFileSync } from 'node:fs'
import type { ModelPackageSource, ModelWeightFile } from '../../shared/models'
import { environmentText, perHost } from '../app'
import { checkCatalogue, NOT_KNOWN } from './check'
import type { ModelDefinition, ModelDescription } from './definition'
import { MODELS } from './descriptions'
import builtIn from './publishers.json'

/**
 * What comes from a model's publishers. Nobody may guess it: a wrong digest costs somebody the whole download.
 * `pacote` and `produzidoLocalmente` hold for every file; `fontes` belong to the items of evidence, in their order.
 */
interface Publisher {
  repo: string
  licencaUrl: string
  fontes: string[]
  pacote?: ModelPackageSource
  produzidoLocalmente?: ModelWeightFile['produzidoLocalmente']
  arquivos: ModelWeightFile[]
}

/** Every model. Throws when the table is unsound. */
export const definicoes = perHost((): readonly ModelDefinition[] => {
  const publishers: Record<string, Publisher> = builtIn
  const replaced = readReplaced()
  const table = MODELS.map((model) => complete(model, { ...publishers[model.id]!, ...replaced[model.id] }))
  checkCatalogue(table)
  return table.map(withoutUnknown)
})

export function definicao(id: unknown): ModelDefinition | null {
  return definicoes().find((definition) => definition.id === id) ?? null
}

/** Tests give the real models small weights of their own. */
function readReplaced(): Record<string, Partial<Publisher>> {
  const path = environmentText('standIn') && environmentText('modelsData')
  return path ? JSON.parse(readFileSync(path, 'utf8')) : {}
}

function complete(model: ModelDescription, publisher: Publisher): ModelDefinition {
  const { repo, licencaUrl, fontes, arquivos, ...ofEveryFile } = publisher
  const definition: ModelDefinition = {
    ...model,
    repo,
    licencaUrl,
    evidencia: model.evidencia?.map((item, i) => ({ ...item, fonte: fontes[i] ?? NOT_KNOWN })),
    arquivos: arquivos.map((file) => ({ ...ofEveryFile, ...file })),
  }
  return isSourceUnknown(definition) ? { ...definition, sourceUnknown: true } : definition
}

function isSourceUnknown({ repo, arquivos }: ModelDefinition): boolean {
  return arquivos.some((file) => {
    const { pacote, produzidoLocalmente, sha256 } = file
    const needed = pacote
      ? [pacote.url, pacote.sha256]
      : produzidoLocalmente
        ? []
        : [file.url ?? file.repo ?? repo]
    return [sha256, ...needed].includes(NOT_KNOWN)
  })
}

function withoutUnknown(definition: ModelDefinition): ModelDefinition {
  return JSON.parse(JSON.stringify(definition), (_key, value) => (value === NOT_KNOWN ? undefined : value))
}
