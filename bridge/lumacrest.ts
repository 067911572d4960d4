/*
 * Builds the object of grouped functions through which views send requests and hear events over a
 * given transport. Each request member passes its arguments to one of three helpers, chosen by the
 * request's kind in the contract, which looks up the channel and settles how failure appears: as
 * an envelope, as a rejection or on the console. Subscriptions wrap the view's callback before it
 * reaches the transport. Volumes and cohorts are also converted here, on the page's side, once
 * their answer succeeded. The only state kept is a route that came before anybody listened.
 */
import type { AppInfo } from '../shared/app'
import { unpackCohort } from '../shared/cohort-tables'
import type { Cohort, CohortBuildOptions, CohortPatch, PackedCohort } from '../shared/cohorts'
import type { FileFilter } from '../shared/files'
import type { NiftiVolume } from '../shared/imaging'
import { type IpcResult, success } from '../shared/result'
import { withFloats } from '../shared/samples'
import { nextTurn } from '../shared/turns'
import { CHANNELS, EVENTS, type EventKey } from './channels'
import type { Events, Requests } from './contract'

/** How requests and events travel between page and back end. */
export interface Transport {
  /**
   * May reject; the helpers below decide what the view sees of that. The arguments travel as one
   * array.
   */
  invoke(channel: string, args: unknown[]): Promise<unknown>
  /**
   * Answers the function that removes this listener. It has to bear repeated calls, since the
   * bridge stops its waiting listener again with each new listener for routes.
   */
  on(channel: string, listener: (payload: unknown) => void): () => void
}

type Kind = Requests[keyof Requests]['kind']
/**
 * Maps each key to itself or to never and then takes the union, in which never disappears. So
 * authLogout is in KeysOf<'void'> but not in KeysOf<'result'>, and calling the wrong helper does
 * not compile.
 */
type KeysOf<K extends Kind> = {
  [Key in keyof Requests]: Requests[Key]['kind'] extends K ? Key : never
}[keyof Requests]
/**
 * The tuple with its labels, so a member that spreads it has the contract's parameters without
 * repeating them.
 */
type Args<K extends keyof Requests> = Requests[K]['args']
type Answer<K extends keyof Requests> = Requests[K]['answer']
type Unsubscribe = () => void

const UNEXPECTED = 'Falha inesperada na comunicação com o processo principal.'

/** The readable part of a failed invocation: without the transport's own wrapping. */
export function mensagemDeErro(error: unknown): string {
  // Whatever is neither an Error nor a string counts as having no message.
  const raw = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  // For "Error invoking remote method 'job:get': Error: disco cheio" this leaves "Error: disco
  // cheio", and the next line leaves "disco cheio". If only spaces remain, the fixed sentence
  // takes their place.
  const message = raw.replace(/^Error invoking remote method '[^']*':\s*/i, '').trim() || UNEXPECTED
  return message.replace(/^Error:\s*/i, '')
}

/** The one object through which the page reaches the back end. */
export function createBridge({ invoke, on }: Transport) {
  // For requests whose answer is an envelope. It does not reject when the invocation fails: that
  // becomes an envelope too, with a code that tells a lost request from a malformed answer.
  async function result<K extends KeysOf<'result'>>(key: K, ...args: Args<K>): Promise<Answer<K>> {
    try {
      // The await has to stay inside the try; returning the bare promise would let a rejection
      // past the catch.
      const answer = await invoke(CHANNELS[key], args)
      // Only the presence of "ok" is looked at, not the data. So null, 5, [] and { data: 1 } are
      // all refused, and a failure from the back end passes unchanged with its own code.
      if (typeof answer === 'object' && answer !== null && 'ok' in answer) return answer as Answer<K>
      return {
        ok: false,
        error: 'Resposta inválida do processo principal.',
        code: 'bad-response',
      } as Answer<K>
    } catch (error) {
      return { ok: false, error: mensagemDeErro(error), code: 'ipc-failure' } as Answer<K>
    }
  }

  // Adds no handling of its own: a rejection reaches the view as the original error, wrapping
  // included. The cast only informs the compiler.
  function value<K extends KeysOf<'value'>>(key: K, ...args: Args<K>): Promise<Answer<K>> {
    return invoke(CHANNELS[key], args) as Promise<Answer<K>>
  }

  // Resolves with nothing in either case, so a view may call it without a catch but cannot tell
  // whether it worked.
  async function perform<K extends KeysOf<'void'>>(key: K, ...args: Args<K>): Promise<void> {
    try {
      await invoke(CHANNELS[key], args)
    } catch (error) {
      console.error(`[lumacrest] ${CHANNELS[key]}: ${mensagemDeErro(error)}`)
    }
  }

  function subscription<K extends EventKey>(key: K) {
    // Each callback gets its own listener on the transport, so unsubscribing one leaves the
    // others. A caller that passes no function gets an unsubscriber that does nothing, and may
    // call it like any other.
    return (callback: (payload: Events[K]) => void): Unsubscribe =>
      typeof callback === 'function' ? on(EVENTS[key], careful(key, callback)) : () => {}
  }

  /** A menu click can come before the page's views listen: the last one waits for the first of them. */
  function subscriptionToNavigate() {
    // Null means that no route waits; a later route overwrites an earlier one.
    let waiting: unknown = null
    // Registered while the bridge is being created, before a view can hold it, so routes are
    // caught from then on.
    const stopWaiting = on(EVENTS.navigate, (route) => {
      waiting = route
    })
    return (callback: (route: string) => void): Unsubscribe => {
      // The lasting listener is registered before the waiting one goes. When the callback is not a
      // function, the block below is skipped and the route keeps waiting for a real listener.
      const unsubscribe = subscription('navigate')(callback)
      if (typeof callback === 'function') {
        stopWaiting()
        // Called through careful, so a callback that throws neither keeps the route waiting nor
        // costs its caller the unsubscriber.
        if (waiting !== null) careful('navigate', callback)(waiting)
        // Without this the second listener would be sent to the old route as well.
        waiting = null
      }
      return unsubscribe
    }
  }

  return {
    app: {
      // The annotated return type must agree with the answer that the contract gives this key.
      info: (): Promise<AppInfo> => value('appInfo'),
      openExternal: (address: string) => result('appOpenExternal', address),
      showItemInFolder: (path: string) => result('appShowItemInFolder', path),
      openPath: (path: string) => result('appOpenPath', path),
    },
    settings: {
      get: () => value('settingsGet'),
      update: (...args: Args<'settingsUpdate'>) => value('settingsUpdate', ...args),
      // The ?? replaces only undefined and null, so an empty title would still be sent as it is.
      chooseFolder: (title?: string | null) => value('settingsChooseFolder', title ?? null),
      chooseFile: (filters?: FileFilter[] | null) => value('settingsChooseFile', filters ?? null),
    },
    auth: {
      status: () => value('authStatus'),
      login: (...args: Args<'authLogin'>) => result('authLogin', ...args),
      logout: () => perform('authLogout'),
      refresh: () => value('authRefresh'),
      checkPortal: (address: string) => result('authCheckPortal', address),
      onChanged: subscription('authChanged'),
    },
    neuro: {
      search: (...args: Args<'neuroSearch'>) => result('neuroSearch', ...args),
      dataset: (id: string) => result('neuroDataset', id),
      files: (id: string, tag: string, tree?: string | null) => result('neuroFiles', id, tag, tree ?? null),
      stats: () => value('neuroStats'),
    },
    downloads: {
      file: (...args: Args<'downloadFile'>) => result('downloadFile', ...args),
      dataset: (...args: Args<'downloadDataset'>) => result('downloadDataset', ...args),
      find: (...args: Args<'downloadFind'>) => result('downloadFind', ...args),
      list: () => value('downloadList'),
      cancel: (id: string) => result('downloadCancel', id),
      // Passes on just what it was given: a call without arguments sends an empty array, where
      // most optional arguments here become null.
      stop: (...args: Args<'downloadStop'>) => result('downloadStop', ...args),
      clear: () => result('downloadClear'),
      onProgress: subscription('downloadProgress'),
    },
    projects: {
      list: () => value('projectsList'),
      create: (...args: Args<'projectCreate'>) => result('projectCreate', ...args),
      import: () => result('projectImport'),
      remove: (id: string) => result('projectDelete', id),
      files: (id: string, subPath?: string | null) => result('projectFiles', id, subPath ?? null),
      scanBids: (rootPath: string) => result('projectScanBids', rootPath),
    },
    fs: {
      pickFiles: (filters?: FileFilter[] | null) => value('fsPickFiles', filters ?? null),
      readTable: (path: string, maxRows?: number | null) => result('fsReadTable', path, maxRows ?? null),
      readText: (path: string, maxBytes?: number | null) => result('fsReadText', path, maxBytes ?? null),
      stat: (path: string) => result('fsStat', path),
      // The name is required; only the filters are filled in with null.
      saveDialog: (defaultName: string, filters?: FileFilter[] | null) =>
        value('fsSaveDialog', defaultName, filters ?? null),
      writeFile: (...args: Args<'fsWriteFile'>) => result('fsWriteFile', ...args),
    },
    setup: {
      state: () => value('setupState'),
      run: (steps?: Args<'setupRun'>[0]) => result('setupRun', steps ?? null),
      cancel: () => perform('setupCancel'),
      concluir: () => perform('setupConcluir'),
      onProgress: subscription('setupProgress'),
    },
    img: {
      nifti: async (path: string): Promise<IpcResult<NiftiVolume>> => {
        const answer = await result('imgNifti', path)
        // Only a success is converted, and it gets a new envelope around the result; a failure
        // goes back as it came. The view's promise settles after withFloats is done, so its wait
        // includes the conversion.
        return answer.ok ? success(await withFloats(answer.data, nextTurn)) : answer
      },
      niftiOutline: (path: string) => result('imgNiftiOutline', path),
      isMask: (path: string) => result('imgIsMask', path),
      niftiVolume: (path: string, timeIndex: number) => result('imgNiftiVolume', path, timeIndex),
      dicomScan: (path: string) => result('imgDicomScan', path),
      // Tests for a number instead of using ??, so any other value becomes null as well. Frame 0
      // is a number and is kept.
      dicomFrame: (path: string, frame?: number | null) =>
        result('imgDicomFrame', path, typeof frame === 'number' ? frame : null),
      signalOpen: (path: string) => result('imgSignalOpen', path),
      signalWindow: (...args: Args<'imgSignalWindow'>) => result('imgSignalWindow', ...args),
      raster: (path: string) => result('imgRaster', path),
      convert: (path: string, options?: Args<'imgConvert'>[1]) => result('imgConvert', path, options ?? null),
      surface: (path: string) => result('imgSurface', path),
      surfaceOverlay: (...args: Args<'imgSurfaceOverlay'>) => result('imgSurfaceOverlay', ...args),
      voxelSeries: (...args: Args<'imgVoxelSeries'>) => result('imgVoxelSeries', ...args),
      writeMask: (...args: Args<'imgWriteMask'>) => result('imgWriteMask', ...args),
    },
    r: {
      // Only true itself forces. An event object that a click handler passes along would be
      // truthy, yet it sends false.
      detect: (force?: boolean) => value('rDetect', force === true),
      setPath: (path: string) => value('rSetPath', path),
      packages: () => result('rPackages'),
      installPackages: (names: string[]) => result('rInstallPackages', names),
      runConsole: (code: string) => result('rRunConsole', code),
      onStatusChanged: subscription('rStatusChanged'),
      session: {
        start: () => result('rSessionStart'),
        eval: (code: string) => result('rSessionEval', code),
        // A failure of this or of stop shows on the console only, while start, eval and load
        // answer an envelope.
        interrupt: () => perform('rSessionInterrupt'),
        stop: () => perform('rSessionStop'),
        state: () => value('rSessionState'),
        load: (...args: Args<'rSessionLoad'>) => result('rSessionLoad', ...args),
        onEvent: subscription('rSession'),
      },
    },
    py: {
      // Follows the same rule as the detection of R: whatever is not exactly true is sent as
      // false.
      detect: (force?: boolean) => value('pyDetect', force === true),
      setupEnv: () => result('pySetupEnv'),
      install: (packages: string[]) => result('pyInstall', packages),
      setPath: (path: string) => value('pySetPath', path),
      onStatusChanged: subscription('pyStatusChanged'),
    },
    packages: {
      list: () => result('pkgList'),
      checkUpdates: () => result('pkgCheckUpdates'),
      update: (...args: Args<'pkgUpdate'>) => result('pkgUpdate', ...args),
      checkCompatibility: () => result('pkgCompatibility'),
      onProgress: subscription('packageProgress'),
    },
    scripts: {
      list: () => value('scriptsList'),
      read: (id: string) => result('scriptRead', id),
      saveUserCopy: (...args: Args<'scriptSaveUserCopy'>) => result('scriptSaveUserCopy', ...args),
      duplicate: (...args: Args<'scriptDuplicate'>) => result('scriptDuplicate', ...args),
      remove: (id: string) => result('scriptDelete', id),
      create: (...args: Args<'scriptCreate'>) => result('scriptCreate', ...args),
    },
    models: {
      list: () => value('modelsList'),
      // Without an id, null is sent in its place.
      status: (id?: string | null) => result('modelsStatus', id ?? null),
      ensure: (id: string) => result('modelsEnsure', id),
      acceptLicense: (id: string) => result('modelsAccept', id),
      cancel: (id: string) => result('modelsCancel', id),
      remove: (id: string) => result('modelsRemove', id),
      onProgress: subscription('modelProgress'),
      compat: (...args: Args<'modelsCompat'>) => result('modelsCompat', ...args),
      ficha: (modelId: string, destination: string) => result('modelsFicha', modelId, destination),
      installLocal: (modelId: string, sourceFolder: string) =>
        result('modelsInstallLocal', modelId, sourceFolder),
    },
    mask: {
      saveReview: (...args: Args<'maskReviewSave'>) => result('maskReviewSave', ...args),
      readReview: (maskPath: string) => result('maskReviewRead', maskPath),
    },
    drafts: {
      // The view leaves "of" out where the contract expects null.
      list: (kinds: Args<'draftList'>[0], of?: string) => result('draftList', kinds, of ?? null),
      read: (id: string) => result('draftRead', id),
      keep: (...args: Args<'draftKeep'>) => result('draftKeep', ...args),
      drop: (id: string) => result('draftDrop', id),
    },
    freeze: {
      list: (projectId: string) => result('freezeList', projectId),
      set: (projectId: string, modelId: string) => result('freezeSet', projectId, modelId),
      // The model may be left out here, but set and check require it.
      clear: (projectId: string, modelId?: string | null) =>
        result('freezeClear', projectId, modelId ?? null),
      check: (projectId: string, modelId: string) => result('freezeCheck', projectId, modelId),
    },
    provenance: {
      package: (...args: Args<'provPackage'>) => result('provPackage', ...args),
      rerun: (jobId: string) => result('provRerun', jobId),
    },
    validation: {
      list: (modelId?: string | null) => result('validationList', modelId ?? null),
      save: (...args: Args<'validationSave'>) => result('validationSave', ...args),
    },
    cohorts: {
      list: (projectId?: string | null) => result('cohortList', projectId ?? null),
      // The answer arrives packed; withTables turns it into the cohort that views work with, here
      // and after a build.
      get: async (id: string) => withTables(await result('cohortGet', id)),
      build: async (projectId: string, options?: CohortBuildOptions | null) =>
        withTables(await result('cohortBuild', projectId, options ?? null)),
      // The view may hand over the whole cohort it got from get; changesIn cuts it down before it
      // is sent.
      save: (cohort: CohortPatch) => result('cohortSave', changesIn(cohort)),
      remove: (id: string) => result('cohortDelete', id),
    },
    batch: {
      run: (...args: Args<'batchRun'>) => result('batchRun', ...args),
      // A limit of 0 is sent as 0; what is not a number is sent as null.
      list: (limit?: number | null) => result('batchList', typeof limit === 'number' ? limit : null),
      get: (id: string) => result('batchGet', id),
      cancel: (id: string) => result('batchCancel', id),
      resume: (id: string) => result('batchResume', id),
      onEvent: subscription('batchEvent'),
    },
    palette: {
      index: () => result('paletteIndex'),
    },
    assistant: {
      status: () => result('assistantStatus'),
      scan: (folder: string) => result('assistantScan', folder),
      generate: (...args: Args<'assistantGenerate'>) => result('assistantGenerate', ...args),
    },
    tract: {
      info: (path: string) => result('tractInfo', path),
      load: (path: string, step?: number | null) =>
        result('tractLoad', path, typeof step === 'number' ? step : null),
    },
    jobs: {
      run: (...args: Args<'jobRun'>) => result('jobRun', ...args),
      // Unlike cancelling a batch, this tells the view nothing about failure, and the same holds
      // for remove.
      cancel: (id: string) => perform('jobCancel', id),
      // Rejects on failure, being a value member, while get answers an envelope.
      list: (limit?: number | null) => value('jobList', typeof limit === 'number' ? limit : null),
      storage: () => value('jobStorage'),
      get: (id: string) => result('jobGet', id),
      findInBatches: (...args: Args<'jobFindInBatches'>) => result('jobFindInBatches', ...args),
      belongings: (id: string) => result('jobBelongings', id),
      remove: (id: string) => perform('jobDelete', id),
      exportReport: (id: string) => result('jobExportReport', id),
      onEvent: subscription('jobEvent'),
    },
    onNavigate: subscriptionToNavigate(),
  }
}

/**
 * Follows from what createBridge returns, so a member added there is part of the type at once.
 */
export type Lumacrest = ReturnType<typeof createBridge>

/**
 * A failure has no data to unpack and passes through unchanged, with its error and code.
 */
function withTables(answer: IpcResult<PackedCohort>): IpcResult<Cohort> {
  return answer.ok ? success(unpackCohort(answer.data)) : answer
}

/** Views send the cohort as they hold it; its participants and tables are never read from there. */
function changesIn(cohort: CohortPatch): CohortPatch {
  // Spreading first makes an absent cohort an empty object, so destructuring does not throw and
  // the request still goes out, with each field undefined.
  const { id, nome, colunaSitio, dicionario, recodificacoes, exclusoes, consultaAtiva } = { ...cohort }
  // The type alone would not keep the rest back, since a value with more properties still fits
  // CohortPatch. A new field that views may change has to be added to both lists here, or it is
  // dropped without notice.
  return { id, nome, colunaSitio, dicionario, recodificacoes, exclusoes, consultaAtiva }
}

/** What a view throws must not keep an event from the others. */
function careful<K extends EventKey>(key: K, callback: (payload: Events[K]) => void) {
  // Takes unknown because that is what the transport delivers; the cast below trusts the contract
  // and checks nothing.
  return (payload: unknown) => {
    try {
      callback(payload as Events[K])
    } catch (error) {
      // Names the event by its channel, as in "ouvinte de evt:job falhou: ops". The error ends
      // here, so the listener stays registered and hears the next event.
      console.error(`[lumacrest] ouvinte de ${EVENTS[key]} falhou: ${mensagemDeErro(error)}`)
    }
  }
}
