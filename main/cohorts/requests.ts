import { CHANNELS } from '../../bridge/channels'
import type { Cohort } from '../../shared/cohorts'
import { type IpcResult, success } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import { exigirCaminho, presentes, recusar, registrarResult, textoOuNada } from '../app'
import { build, listar, obterComTabelas, remover, salvar } from '.'
import { comTabelas } from './analytic-table'

export function registrarCanaisDeCoorte(): void {
  registrarResult(CHANNELS.cohortList, async ([projeto]) => success(await listar(textoOuNada(projeto))))
  registrarResult(CHANNELS.cohortGet, async ([id]) => {
    const cohort = await obterComTabelas(exigirCoorte(id))
    return success(cohort ?? naoEncontrada('ENOENT'))
  })
  registrarResult(CHANNELS.cohortBuild, async ([projeto, opcoes]) => {
    const projectId = textoOuNada(projeto) ?? recusar('erro.coorte.projeto_ausente', undefined, 'EINVAL')
    const { tabelaClinica, colunaSitio, nome } = isRecord(opcoes) ? opcoes : {}
    const options = {
      tabelaClinica: trimmed(tabelaClinica) ? exigirCaminho(tabelaClinica, 'campo.arquivo') : undefined,
      colunaSitio: textoOuNada(colunaSitio),
      nome: textoOuNada(nome),
    }
    return withTable(await build(projectId, presentes(options)))
  })
  registrarResult(CHANNELS.cohortSave, ([coorte]) => salvar(coorte))
  registrarResult(CHANNELS.cohortDelete, async ([id]) => {
    return success((await remover(exigirCoorte(id))) ? null : naoEncontrada('ENOENT'))
  })
}

async function withTable(answer: IpcResult<Cohort>) {
  return answer.ok ? success(await comTabelas(answer.data)) : answer
}

function exigirCoorte(id: unknown): string {
  return textoOuNada(id) ?? naoEncontrada('EINVAL')
}

function naoEncontrada(code: string): never {
  return recusar('erro.coorte.nao_encontrada', undefined, code)
}
