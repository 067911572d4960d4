import { existsSync } from 'node:fs'
import { join, normalize } from 'node:path'
import type { Artifact, StartedJob } from '../../../shared/jobs'
import { failure, type IpcResult } from '../../../shared/result'
import { isRecord, textoDe } from '../../../shared/values'
import { Refusal, t } from '../../app'
import { candidates } from './detection'
import {
  managedEnvDir,
  managedPythonPath,
  markFinished,
  markUnfinished,
  probeManagedEnv,
} from './environment'
import {
  atendeVersaoMinima,
  mesmoDiretorio,
  mesmoExecutavel,
  type PyProbe,
  refinarExecutavel,
  sondar,
} from './interpreter'
import { type PyStep, startOperation } from './operation'
import { avaliarVersaoPython, indexUrlDoPacote, MINIMUM_VERSION, PY_PACKAGES } from './packages'
import { frasePacotesPulados, packagesWithFloor, pythonInstallUrl } from './sentences'

const SCRIPT_ID_PY_ENV = 'python-env'
const SCRIPT_ID_PY_PACOTES = 'python-packages'

const MINUTE_MS = 60_000
const VENV_TIMEOUT_MS = 10 * MINUTE_MS
const PIP_UPGRADE_TIMEOUT_MS = 20 * MINUTE_MS
const PIP_INSTALL_TIMEOUT_MS = 60 * MINUTE_MS
const PIP_LIST_TIMEOUT_MS = 5 * MINUTE_MS

const MAX_PACOTES_POR_CHAMADA = 100
const MAX_LINHAS_TABELA = 500
const PIP_INSTALL = ['-m', 'pip', 'install', '--upgrade', '--disable-pip-version-check', '--no-input']

/** Creates the managed environment with its basic packages, or repairs it; what is installed in a sound one stays. */
export function setupManagedEnv(): Promise<IpcResult<StartedJob>> {
  return startOperation(async () => {
    const present = await probeManagedEnv()
    const sound = present && atendeVersaoMinima(present) ? present : null
    // Another Python would not find the packages that are there.
    const base = (sound && executavelDaBase(sound)) ?? (await encontrarInterpretadorBase())
    const pasta = managedEnvDir()
    const limpar = !sound && existsSync(pasta)
    const preparing = limpar ? 'python.passo.recriando_ambiente' : 'python.passo.preparando_ambiente'
    const pacotes = PY_PACKAGES.filter(({ optional }) => !optional).map(({ name }) => name)
    if (!sound) markUnfinished()
    return {
      scriptId: SCRIPT_ID_PY_ENV,
      titulo: t('python.job.ambiente.titulo'),
      rotulo: t('python.job.ambiente.rotulo'),
      params: { ambiente: pasta, pacotes, base },
      passos: [
        {
          titulo: t(preparing, { pasta }),
          exe: base,
          args: ['-m', 'venv', ...(limpar ? ['--clear'] : []), pasta],
          timeoutMs: VENV_TIMEOUT_MS,
        },
        {
          titulo: t('python.passo.atualizando_pip'),
          exe: managedPythonPath(),
          args: [...PIP_INSTALL, 'pip', 'setuptools', 'wheel'],
          timeoutMs: PIP_UPGRADE_TIMEOUT_MS,
        },
        ...installSteps(pacotes, 'python.passo.instalando_basicos'),
        {
          ...inventoryStep(),
          aoConcluir: (stdout) => {
            markFinished()
            return registrarInventario(stdout)
          },
        },
      ],
    }
  })
}

/** Installs packages into the managed environment, or brings them up to date. */
export async function installPython(names: string[]): Promise<IpcResult<StartedJob>> {
  if (!names.length) return failure('vazio', t('erro.python.nenhum_pacote'))
  const invalid = names.filter((name) => !isValidPyPackageName(name))
  if (invalid.length) {
    const amostra = invalid.slice(0, 3).map(String).join(', ')
    return failure('nome-invalido', t('erro.python.nome_invalido', { amostra }))
  }
  const wanted = sanitizarNomes(names)
  return startOperation(async () => {
    const probe = await probeManagedEnv()
    if (!probe) throw new Refusal('ambiente-ausente', t('erro.python.ambiente_ausente'))
    const { encontrado, pulados } = avaliarVersaoPython(probe.major, probe.minor)
    const isWanted = new Set(wanted.map((name) => name.toLowerCase()))
    const skipped = pulados.filter(({ name }) => isWanted.has(name))
    const tooNew = new Set(skipped.map(({ name }) => name))
    const pacotes = wanted.filter((name) => !tooNew.has(name.toLowerCase()))
    if (!pacotes.length) {
      const values = {
        encontrado: `Python ${encontrado}`,
        pacotes: packagesWithFloor(skipped),
        url: pythonInstallUrl(),
      }
      throw new Refusal('py-piso', t('erro.python.todos_fora_do_piso', values))
    }
    return {
      scriptId: SCRIPT_ID_PY_PACOTES,
      titulo: t('python.job.pacotes.titulo'),
      rotulo:
        pacotes.length === 1
          ? t('python.job.pacote.rotulo_um', { pacote: pacotes[0] })
          : t('python.job.pacote.rotulo_varios', { n: pacotes.length }),
      params: {
        pacotes,
        ambiente: managedEnvDir(),
        ...(skipped.length && { pulados: skipped.map(({ name }) => name) }),
      },
      aviso: frasePacotesPulados(skipped, encontrado),
      passos: [...installSteps(pacotes, 'python.passo.instalando'), inventoryStep()],
    }
  })
}

/** What pip can be given without taking it for an option, a place or a condition. */
function isValidPyPackageName(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][\w.-]{0,63}$/.test(value)
}

/** Each once, however it is written. */
function sanitizarNomes(names: string[]): string[] {
  const known = new Map<string, string>()
  for (const name of names) if (!known.has(name.toLowerCase())) known.set(name.toLowerCase(), name)
  return [...known.values()].slice(0, MAX_PACOTES_POR_CHAMADA)
}

/** The first Python that an environment can be made from, never one that is an environment itself. */
async function encontrarInterpretadorBase(): Promise<string> {
  for (const { exe, args } of candidates()) {
    if (mesmoExecutavel(exe, managedPythonPath())) continue
    const probe = await sondar(exe, args)
    if (!probe || !atendeVersaoMinima(probe)) continue
    const executable = refinarExecutavel(exe, probe)
    if (mesmoDiretorio(probe.prefix, probe.basePrefix)) return executable
    return executavelDaBase(probe) ?? executable
  }
  const values = { versao: MINIMUM_VERSION.join('.'), url: pythonInstallUrl() }
  throw new Refusal('python-ausente', t('erro.python.interpretador_ausente', values))
}

function executavelDaBase({ basePrefix }: PyProbe): string | null {
  const places = process.platform === 'win32' ? ['python.exe'] : ['bin/python3', 'bin/python']
  const found = places.map((place) => join(basePrefix, place)).find((path) => existsSync(path))
  return found ? normalize(found) : null
}

/** One step for each index that the packages come from. */
function installSteps(
  names: string[],
  title: 'python.passo.instalando' | 'python.passo.instalando_basicos',
): PyStep[] {
  const byIndex = new Map<string | null, string[]>()
  for (const name of names) {
    const indice = indexUrlDoPacote(name)
    byIndex.set(indice, [...(byIndex.get(indice) ?? []), name])
  }
  return [...byIndex].map(([indice, group]) => {
    const values = { n: group.length, pacotes: group.join(', ') }
    return {
      titulo: indice ? t('python.passo.instalando_indice', { ...values, indice }) : t(title, values),
      exe: managedPythonPath(),
      args: [...PIP_INSTALL, ...(indice ? ['--index-url', indice] : []), ...group],
      timeoutMs: PIP_INSTALL_TIMEOUT_MS,
    }
  })
}

function inventoryStep(): PyStep {
  return {
    titulo: t('python.passo.inventario'),
    exe: managedPythonPath(),
    args: ['-m', 'pip', 'list', '--format=json', '--disable-pip-version-check'],
    timeoutMs: PIP_LIST_TIMEOUT_MS,
    silencioso: true,
    aoConcluir: registrarInventario,
  }
}

function registrarInventario(stdout: string[]): Artifact[] {
  const rows = parseInventory(stdout.find((line) => line.startsWith('[')) ?? '[]')
  if (!rows.length) return []
  rows.sort(([a], [b]) => a.localeCompare(b, 'pt-BR'))
  return [
    {
      type: 'table',
      title: t('python.artefato.inventario.titulo'),
      description: t('python.artefato.inventario.descricao', { pasta: managedEnvDir() }),
      table: {
        columns: [t('python.tabela.pacote'), t('python.tabela.versao')],
        rows: rows.slice(0, MAX_LINHAS_TABELA),
        totalRows: rows.length,
      },
    },
    {
      type: 'metric',
      title: t('python.artefato.instalados.titulo'),
      description: t('python.artefato.instalados.descricao'),
      value: rows.length,
    },
  ]
}

function parseInventory(json: string): [name: string, version: string][] {
  const list: unknown = JSON.parse(json)
  if (!Array.isArray(list)) return []
  return list.flatMap((entry) =>
    isRecord(entry) && textoDe(entry.name) ? [[textoDe(entry.name), textoDe(entry.version)]] : [],
  )
}
