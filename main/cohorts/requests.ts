import { CHANNELS } from '../../bridge/channels'
import { success } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import { exigirCaminho, presentes, recusar, registrarResult, textoOuNada } from '../app'
import { build, listar, obterComTabelas, remover, salvar } from '.'
import { packCohort } from './pack'

export function registrarCanaisDeCoorte(): void {
  registrarResult(CHANNELS.cohortList, async ([projeto]) => success(await listar(textoOuNada(projeto))))
  registrarResult(CHANNELS.cohortGet, async ([id]) => {
    return success((await obterComTabelas(requireCohort(id))) ?? refuseUnknown('ENOENT'))
  })
  registrarResult(CHANNELS.cohortBuild, async ([projeto, opcoes]) => {
    const projectId = textoOuNada(projeto) ?? recusar('erro.coorte.projeto_ausente', undefined, 'EINVAL')
    const { tabelaClinica, colunaSitio, nome } = isRecord(opcoes) ? opcoes : {}
    const options = {
      tabelaClinica: trimmed(tabelaClinica) ? exigirCaminho(tabelaClinica, 'campo.arquivo') : undefined,
      colunaSitio: textoOuNada(colunaSitio),
      nome: textoOuNada(nome),
    }
    const built = await build(projectId, presentes(options))
    return built.ok ? success(await packCohort(built.data)) : built
  })
  registrarResult(CHANNELS.cohortSave, ([coorte]) => salvar(coorte))
  registrarResult(CHANNELS.cohortDelete, async ([id]) => {
    return success((await remover(requireCohort(id))) ? null : refuseUnknown('ENOENT'))
  })
}

function requireCohort(id: unknown): string {
  return textoOuNada(id) ?? refuseUnknown('EINVAL')
}

function refuseUnknown(code: string): never {
  return recusar('erro.coorte.nao_encontrada', undefined, code)
}
