import { CHANNELS } from '../../bridge/channels'
import type { ProjectCreateRequest } from '../../shared/workspace'
import { pickFiles, saveFile } from '../app/dialogs'
import { registrarAcao, registrarResult, registrarValor } from '../app/requests/register'
import {
  exigirCaminho,
  exigirId,
  exigirObjeto,
  exigirTexto,
  inteiroOpcional,
  listaDeFiltros,
  MAX_CAMINHO,
  presentes,
  textoOpcional,
} from '../app/requests/validators'
import {
  createProject,
  gravarArquivo,
  importProject,
  listFiles,
  listProjects,
  readTable,
  readText,
  removeProject,
  scanBids,
  statFile,
} from '.'

export function registrarWorkspace(): void {
  registrarValor(CHANNELS.projectsList, listProjects, () => [])
  registrarResult(CHANNELS.projectCreate, ([pedido]) => createProject(validarProjeto(pedido)))
  registrarResult(CHANNELS.projectImport, importProject)
  registrarAcao(CHANNELS.projectDelete, ([id]) => removeProject(exigirId(id, 'projeto')))
  registrarResult(CHANNELS.projectFiles, ([id, subpasta]) =>
    listFiles(exigirId(id, 'projeto'), textoOpcional(subpasta, 'subpasta', MAX_CAMINHO)),
  )
  registrarResult(CHANNELS.projectScanBids, ([pasta]) => scanBids(exigirCaminho(pasta, 'pasta BIDS')))
  registrarValor(
    CHANNELS.fsPickFiles,
    ([filtros]) => pickFiles(listaDeFiltros(filtros)),
    () => [],
  )
  registrarResult(CHANNELS.fsReadTable, ([caminho, linhas]) =>
    readTable(exigirCaminho(caminho, 'arquivo'), inteiroOpcional(linhas, 'número de linhas', 1, 500_000)),
  )
  registrarResult(CHANNELS.fsReadText, ([caminho, bytes]) =>
    readText(exigirCaminho(caminho, 'arquivo'), inteiroOpcional(bytes, 'tamanho máximo', 1, 20_000_000)),
  )
  registrarResult(CHANNELS.fsStat, ([caminho]) => statFile(exigirCaminho(caminho, 'arquivo')))
  registrarValor(
    CHANNELS.fsSaveDialog,
    ([nome, filtros]) => saveFile(exigirTexto(nome, 'nome do arquivo', 255), listaDeFiltros(filtros)),
    () => null,
  )
  registrarResult(CHANNELS.fsWriteFile, ([caminho, conteudo]) => gravarArquivo(caminho, conteudo))
}

function validarProjeto(valor: unknown): ProjectCreateRequest {
  const { name, rootPath, description, datasetId } = exigirObjeto(valor, 'projeto')
  return presentes({
    name: exigirTexto(name, 'nome do projeto', 200),
    rootPath: exigirCaminho(rootPath, 'pasta do projeto'),
    description: textoOpcional(description, 'descrição', 2000),
    datasetId: textoOpcional(datasetId, 'dataset', 128),
  })
}
