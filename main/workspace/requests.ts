import { CHANNELS } from '../../bridge/channels'
import type { ProjectCreateRequest } from '../../shared/workspace'
import {
  exigirCaminho,
  exigirId,
  exigirObjeto,
  exigirTexto,
  listaDeFiltros,
  optionalWholeNumber,
  pickFiles,
  registrarResult,
  registrarValor,
  requireTextWithBlanks,
  saveFile,
  textoOpcional,
  withoutUndefined,
} from '../app'
import { handToJobs } from '../jobs'
import { findProjectsWith } from '../rigor'
import {
  createProject,
  gravarArquivo,
  importProject,
  listFiles,
  readProjects,
  readTable,
  readText,
  removeProject,
  scanBids,
  statFile,
} from '.'
import { findProject, projectHolding } from './projects'

export function registrarWorkspace(): void {
  findProjectsWith(findProject)
  handToJobs({ projectHolding })

  registrarValor(CHANNELS.projectsList, readProjects, (erro) => {
    // Without an account there is no list; one that can't be read must not look like an empty one.
    if (erro) throw erro
    return []
  })
  registrarResult(CHANNELS.projectCreate, ([pedido]) => createProject(parseProject(pedido)))
  registrarResult(CHANNELS.projectImport, importProject)
  registrarResult(CHANNELS.projectDelete, ([id]) => removeProject(exigirId(id, 'campo.projeto')))
  registrarResult(CHANNELS.projectFiles, ([id, subfolder]) =>
    listFiles(
      exigirId(id, 'campo.projeto'),
      subfolder == null ? undefined : requireTextWithBlanks(subfolder, 'campo.subpasta'),
    ),
  )
  registrarResult(CHANNELS.projectScanBids, ([pasta]) => scanBids(exigirCaminho(pasta, 'campo.pasta_bids')))
  registrarValor(
    CHANNELS.fsPickFiles,
    ([filtros]) => pickFiles(listaDeFiltros(filtros)),
    () => [],
  )
  registrarResult(CHANNELS.fsReadTable, ([caminho, linhas]) =>
    readTable(
      exigirCaminho(caminho, 'campo.arquivo'),
      optionalWholeNumber(linhas, 'campo.numero_linhas', 1, 500_000),
    ),
  )
  registrarResult(CHANNELS.fsReadText, ([caminho, bytes]) =>
    readText(
      exigirCaminho(caminho, 'campo.arquivo'),
      optionalWholeNumber(bytes, 'campo.tamanho_maximo', 1, 20_000_000),
    ),
  )
  registrarResult(CHANNELS.fsStat, ([caminho]) => statFile(exigirCaminho(caminho, 'campo.arquivo')))
  registrarValor(
    CHANNELS.fsSaveDialog,
    ([nome, filtros]) => saveFile(requireTextWithBlanks(nome, 'campo.nome_arquivo'), listaDeFiltros(filtros)),
    () => null,
  )
  registrarResult(CHANNELS.fsWriteFile, ([caminho, conteudo]) => gravarArquivo(caminho, conteudo))
}

function parseProject(valor: unknown): ProjectCreateRequest {
  const { name, rootPath, description, datasetId } = exigirObjeto(valor, 'campo.projeto')
  return withoutUndefined({
    name: exigirTexto(name, 'campo.nome_projeto', 200),
    rootPath: exigirCaminho(rootPath, 'campo.pasta_projeto'),
    description: textoOpcional(description, 'campo.descricao', 2000),
    datasetId: textoOpcional(datasetId, 'campo.dataset', 128),
  })
}
