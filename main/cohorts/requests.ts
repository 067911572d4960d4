import { CHANNELS } from '../../bridge/channels'
import { success } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import { exigirCaminho, recusar, registrarResult, textOrUndefined, withoutUndefined } from '../app'
import { build, listar, obterComTabelas, remover, salvar } from '.'
import { packCohort } from './pack'

export function registrarCanaisDeCoorte(): void {
  registrarResult(CHANNELS.cohortList, async ([projeto]) => success(await listar(textOrUndefined(projeto))))
  registrarResult(CHANNELS.cohortGet, async ([id]) => {
    return success((await obterComTabelas(requireCohort(id))) ?? refuseUnknown('ENOENT'))
  })
  registrarResult(CHANNELS.cohortBuild, async ([projeto, opcoes]) => {
    const projectId = textOrUndefined(projeto) ?? recusar('erro.coorte.projeto_ausente', undefined, 'EINVAL')
    const { tabelaClinica, colunaSitio, nome } = isRecord(opcoes) ? opcoes : {}
    const options = {
      tabelaClinica: trimmed(tabelaClinica) ? exigirCaminho(tabelaClinica, 'campo.arquivo') : undefined,
      colunaSitio: textOrUndefined(colunaSitio),
      nome: textOrUndefined(nome),
    }
    const built = await build(projectId, withoutUndefined(options))
    return built.ok ? success(await packCohort(built.data)) : built
  })
  registrarResult(CHANNELS.cohortSave, ([coorte]) => salvar(coorte))
  registrarResult(CHANNELS.cohortDelete, async ([id]) => {
    return success((await remover(requireCohort(id))) ? null : refuseUnknown('ENOENT'))
  })
}

function requireCohort(id: unknown): string {
  return textOrUndefined(id) ?? refuseUnknown('EINVAL')
}

function refuseUnknown(code: string): never {
  return recusar('erro.coorte.nao_encontrada', undefined, code)
}
