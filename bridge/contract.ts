/*
 * Declares, for the compiler alone, what may travel between the page and the back end. Each
 * request key fixes a kind, a tuple of arguments and an answer; each event key fixes a payload.
 * The bridge derives its helpers' types from these entries, and the kind decides which helper may
 * send a request and so how its failure reaches the view. Nothing here exists at run time, so
 * neither arguments nor payloads are checked against it.
 */
import type { AuthStatus, LoginRequest, PortalCheck } from '../shared/account'
import type { AppInfo, SettingsPatch, ShownSettings } from '../shared/app'
import type { AssistantContext, AssistantReply, AssistantRequest, AssistantStatus } from '../shared/assistant'
import type { BatchEvent, BatchRecord, BatchRequest } from '../shared/batches'
import type { CohortBuildOptions, CohortPatch, CohortSummary, PackedCohort } from '../shared/cohorts'
import type { ConversionOptions, ConversionProgress, ConversionResult } from '../shared/convert'
import type { Draft, DraftContent, DraftKind, DraftToKeep } from '../shared/drafts'
import type { FileFilter } from '../shared/files'
import type {
  DicomFrame,
  DicomSeries,
  MaskWriteReply,
  MaskWriteRequest,
  NiftiFrame,
  NiftiOutline,
  RasterPicture,
  StoredVolume,
  SurfaceMesh,
  SurfaceOverlay,
  SurfaceOverlayRequest,
  TractInfo,
  Tractogram,
  VoxelSeries,
  VoxelSeriesRequest,
} from '../shared/imaging'
import type {
  FoundJobs,
  JobBelongings,
  JobEvent,
  JobQuery,
  JobRecord,
  JobRequest,
  JobStorageUsage,
  StartedJob,
} from '../shared/jobs'
import type {
  ModelCatalogEntry,
  ModelCompatibilityInput,
  ModelCompatibilityReport,
  ModelStatus,
} from '../shared/models'
import type {
  DatasetSearchPage,
  DatasetSearchParams,
  DownloadDatasetRequest,
  DownloadedFile,
  DownloadedFileRequest,
  DownloadFileRequest,
  DownloadTask,
  PublicDatasetNode,
  RepositoryStats,
  SnapshotFile,
  WholeVersionId,
} from '../shared/openneuro'
import type { ItemDaPaleta } from '../shared/palette'
import type { RInfo } from '../shared/r'
import type { IpcResult } from '../shared/result'
import type {
  FreezeCheckResult,
  FrozenWeightEntry,
  LocalValidationRecord,
  MaskReview,
  MaskReviewRecord,
  ProvenancePackage,
  RerunComparison,
} from '../shared/rigor'
import type {
  PackageProgress,
  PackageStatus,
  PackageUpdateRequest,
  PyInfo,
  RPackageStatus,
  SetupState,
  SetupStepId,
  UpdateCheckResult,
} from '../shared/runtimes'
import type { RScriptMeta, ScriptCode } from '../shared/scripts'
import type { RSessionEvalResult, RSessionEvent, RSessionLoadRequest, RSessionState } from '../shared/session'
import type { SignalRecording, SignalWindow, SignalWindowRequest } from '../shared/signals'
import type {
  BidsDataset,
  FileEntry,
  Project,
  ProjectCreateRequest,
  TableData,
  WrittenFile,
} from '../shared/workspace'

/**
 * Failure is part of the answer: the caller looks at ok before it reads data. The bridge also
 * turns a rejected invocation into such an envelope, so a view needs no catch for it. Without a
 * second type argument, success carries null.
 */
type Result<Args extends unknown[], Data = null> = { kind: 'result'; args: Args; answer: IpcResult<Data> }
/**
 * The bare answer, without an envelope. A failed invocation rejects the promise, so the caller has
 * to catch it.
 */
type Value<Args extends unknown[], Answer> = { kind: 'value'; args: Args; answer: Answer }
/**
 * The caller learns neither answer nor failure: the bridge logs a failure on the console and
 * resolves all the same.
 */
type Void<Args extends unknown[] = []> = { kind: 'void'; args: Args; answer: null }

/** The arguments and the answer of every request. */
export interface Requests {
  /**
   * Changing an entry's kind means changing the helper that the bridge calls for it, because each
   * helper accepts only the keys of its own kind.
   */
  appInfo: Value<[], AppInfo>
  appOpenExternal: Result<[address: string]>
  appShowItemInFolder: Result<[path: string]>
  appOpenPath: Result<[path: string]>

  settingsGet: Value<[], ShownSettings>
  settingsUpdate: Value<[patch: SettingsPatch], ShownSettings>
  /**
   * Optional arguments are declared as null, not as optional places, because the bridge fills them
   * in: chooseFolder() sends [null]. The tuple therefore keeps its length. A null answer must be
   * handled too.
   */
  settingsChooseFolder: Value<[title: string | null], string | null>
  settingsChooseFile: Value<[filters: FileFilter[] | null], string | null>

  authStatus: Value<[], AuthStatus>
  authLogin: Result<[request: LoginRequest], AuthStatus>
  authLogout: Void
  authRefresh: Value<[], AuthStatus>
  authCheckPortal: Result<[address: string], PortalCheck>

  neuroSearch: Result<[parameters: DatasetSearchParams], DatasetSearchPage>
  neuroDataset: Result<[id: string], PublicDatasetNode>
  /**
   * Only an absent tree becomes null; an empty string is sent as it is.
   */
  neuroFiles: Result<[id: string, tag: string, tree: string | null], SnapshotFile[]>
  neuroStats: Value<[], RepositoryStats>

  downloadFile: Result<[request: DownloadFileRequest], DownloadTask>
  downloadDataset: Result<[request: DownloadDatasetRequest], DownloadTask[]>
  /** The path of the copy that is here; null when there is none. */
  downloadFind: Result<[file: DownloadedFileRequest], DownloadedFile | null>
  downloadList: Value<[], DownloadTask[]>
  /** Answers how many were stopped: none when it had ended already. */
  downloadCancel: Result<[id: string], number>
  /** Stops all that wait or run, or those of one whole version. */
  downloadStop: Result<[only?: WholeVersionId | null], number>
  /**
   * Takes nothing and answers nothing but success or failure.
   */
  downloadClear: Result<[]>

  projectsList: Value<[], Project[]>
  projectCreate: Result<[request: ProjectCreateRequest], Project>
  /**
   * Can succeed with null, so ok alone does not prove that there is a project.
   */
  projectImport: Result<[], Project | null>
  projectDelete: Result<[id: string]>
  projectFiles: Result<[id: string, subPath: string | null], FileEntry[]>
  projectScanBids: Result<[rootPath: string], BidsDataset>
  fsPickFiles: Value<[filters: FileFilter[] | null], string[]>
  fsReadTable: Result<[path: string, maxRows: number | null], TableData>
  fsReadText: Result<[path: string, maxBytes: number | null], string>
  fsStat: Result<[path: string], FileEntry>
  fsSaveDialog: Value<[defaultName: string, filters: FileFilter[] | null], string | null>
  /**
   * Text and binary data share this request; a view on a buffer is accepted as well as the buffer
   * itself.
   */
  fsWriteFile: Result<[path: string, data: string | ArrayBuffer | ArrayBufferView], WrittenFile>

  /**
   * The stored form is not what views receive: the bridge passes it through withFloats and hands
   * on a NiftiVolume.
   */
  imgNifti: Result<[path: string], StoredVolume>
  imgNiftiOutline: Result<[path: string], NiftiOutline>
  imgIsMask: Result<[path: string], boolean>
  /**
   * Unlike the frame of imgDicomFrame, the time index has no null: the caller must choose one.
   */
  imgNiftiVolume: Result<[path: string, timeIndex: number], NiftiFrame>
  imgDicomScan: Result<[path: string], DicomSeries[]>
  imgDicomFrame: Result<[path: string, frame: number | null], DicomFrame>
  imgSignalOpen: Result<[path: string], SignalRecording>
  imgSignalWindow: Result<[request: SignalWindowRequest], SignalWindow>
  imgRaster: Result<[path: string], RasterPicture>
  imgConvert: Result<[path: string, options: ConversionOptions | null], ConversionResult>
  imgSurface: Result<[path: string], SurfaceMesh>
  imgSurfaceOverlay: Result<[request: SurfaceOverlayRequest], SurfaceOverlay>
  imgVoxelSeries: Result<[request: VoxelSeriesRequest], VoxelSeries>
  imgWriteMask: Result<[request: MaskWriteRequest], MaskWriteReply>

  setupState: Value<[], SetupState>
  /**
   * The bridge sends null when the caller names no steps; an empty list stays an empty list.
   */
  setupRun: Result<[steps: SetupStepId[] | null]>
  setupCancel: Void
  setupConcluir: Void

  /**
   * A plain boolean, since the bridge sends false for whatever is not exactly true.
   */
  rDetect: Value<[force: boolean], RInfo>
  rSetPath: Value<[path: string], RInfo>
  rPackages: Result<[], RPackageStatus[]>
  rInstallPackages: Result<[names: string[]], StartedJob>
  rRunConsole: Result<[code: string], StartedJob>
  rSessionStart: Result<[], RSessionState>
  /**
   * Two failures can meet here: the envelope tells whether the request was answered, and what the
   * evaluation gave is inside RSessionEvalResult. rSessionLoad answers the same type.
   */
  rSessionEval: Result<[code: string], RSessionEvalResult>
  /**
   * Being void, this and rSessionStop give the view no sign of failure; rSessionState is the
   * request that answers the state.
   */
  rSessionInterrupt: Void
  rSessionStop: Void
  rSessionState: Value<[], RSessionState>
  rSessionLoad: Result<[request: RSessionLoadRequest], RSessionEvalResult>

  pyDetect: Value<[force: boolean], PyInfo>
  pySetupEnv: Result<[], StartedJob>
  pyInstall: Result<[packages: string[]], StartedJob>
  pySetPath: Value<[path: string], PyInfo>
  pkgList: Result<[], PackageStatus[]>
  pkgCheckUpdates: Result<[], UpdateCheckResult>
  pkgUpdate: Result<[request: PackageUpdateRequest], StartedJob>
  pkgCompatibility: Result<[], StartedJob>

  scriptsList: Value<[], RScriptMeta[]>
  scriptRead: Result<[id: string], ScriptCode>
  /**
   * The fields travel inside one object, so the tuple has a single place. Sending id and code as
   * two arguments would not match.
   */
  scriptSaveUserCopy: Result<[request: { id: string; code: string }], RScriptMeta>
  scriptDuplicate: Result<[request: { id: string; title: string }], RScriptMeta>
  scriptDelete: Result<[id: string]>
  scriptCreate: Result<[request: { code: string }], RScriptMeta>

  modelsList: Value<[], ModelCatalogEntry[]>
  modelsStatus: Result<[id: string | null], ModelStatus[]>
  modelsEnsure: Result<[id: string], ModelStatus>
  modelsAccept: Result<[id: string], ModelStatus>
  modelsCancel: Result<[id: string], ModelStatus>
  modelsRemove: Result<[id: string]>
  modelsCompat: Result<[modelId: string, inputs: ModelCompatibilityInput[]], ModelCompatibilityReport>
  modelsFicha: Result<[modelId: string, destination: string], { path: string }>
  modelsInstallLocal: Result<[modelId: string, sourceFolder: string], ModelStatus>

  /**
   * The review may carry caminhoProposta beside the fields of MaskReview; the answer is only a
   * path, not the record that maskReviewRead gives.
   */
  maskReviewSave: Result<
    [maskPath: string, review: MaskReview & { caminhoProposta?: string }],
    { path: string }
  >
  /**
   * Null within a successful answer is a valid outcome, apart from a failure.
   */
  maskReviewRead: Result<[maskPath: string], MaskReviewRecord | null>

  /**
   * The list of kinds is readonly, so a view can pass a constant array; the bridge sends null when
   * "of" is left out.
   */
  draftList: Result<[kinds: readonly DraftKind[], of: string | null], Draft[]>
  draftRead: Result<[id: string], DraftContent>
  draftKeep: Result<[draft: DraftToKeep]>
  draftDrop: Result<[id: string]>

  freezeList: Result<[projectId: string], FrozenWeightEntry[]>
  freezeSet: Result<[projectId: string, modelId: string], FrozenWeightEntry[]>
  /**
   * Unlike freezeSet, this accepts null for the model, which the bridge sends when the view names
   * none.
   */
  freezeClear: Result<[projectId: string, modelId: string | null], FrozenWeightEntry[]>
  freezeCheck: Result<[projectId: string, modelId: string], FreezeCheckResult>

  provPackage: Result<[scope: 'job' | 'projeto', id: string], ProvenancePackage>
  provRerun: Result<[jobId: string], RerunComparison>

  validationList: Result<[modelId: string | null], LocalValidationRecord[]>
  validationSave: Result<[record: LocalValidationRecord], LocalValidationRecord[]>

  cohortList: Result<[projectId: string | null], CohortSummary[]>
  /**
   * The packed form is for the journey only. The bridge unpacks it for cohortGet and cohortBuild,
   * so views hold a Cohort with its tables.
   */
  cohortGet: Result<[id: string], PackedCohort>
  cohortBuild: Result<[projectId: string, options: CohortBuildOptions | null], PackedCohort>
  /**
   * Goes back without participants or tables: the bridge copies seven named fields. The answer is
   * a summary, so it cannot replace the cohort that the view holds.
   */
  cohortSave: Result<[cohort: CohortPatch], CohortSummary>
  cohortDelete: Result<[id: string]>

  batchRun: Result<[request: BatchRequest], BatchRecord>
  batchList: Result<[limit: number | null], BatchRecord[]>
  batchGet: Result<[id: string], BatchRecord>
  batchCancel: Result<[id: string], BatchRecord>
  batchResume: Result<[id: string], BatchRecord>

  paletteIndex: Result<[], ItemDaPaleta[]>

  assistantStatus: Result<[], AssistantStatus>
  assistantScan: Result<[folder: string], AssistantContext>
  assistantGenerate: Result<[request: AssistantRequest], AssistantReply>

  jobRun: Result<[request: JobRequest], JobRecord>
  /**
   * No envelope comes back, whereas batchCancel answers the changed record or an error.
   */
  jobCancel: Void<[id: string]>
  jobList: Value<[limit: number | null], JobRecord[]>
  jobGet: Result<[id: string], JobRecord>
  /**
   * The limit is required here; jobList takes null in its place.
   */
  jobFindInBatches: Result<[query: JobQuery, limit: number], FoundJobs>
  jobBelongings: Result<[id: string], JobBelongings>
  jobDelete: Void<[id: string]>
  jobExportReport: Result<[id: string], { path: string }>
  jobStorage: Value<[], JobStorageUsage>
  tractInfo: Result<[path: string], TractInfo>
  /**
   * The bridge sends null for a step that is not a number, so zero still arrives as zero.
   */
  tractLoad: Result<[path: string, step: number | null], Tractogram>
}

/** What each push event carries. */
export interface Events {
  /**
   * The payload types reach views through the callbacks' parameters. The bridge casts what
   * arrives, so a publisher that sends another shape is not noticed there.
   */
  jobEvent: JobEvent
  downloadProgress: DownloadTask
  authChanged: AuthStatus
  rStatusChanged: RInfo
  rSession: RSessionEvent
  /**
   * The bridge offers no subscription to this one, and its test names it as the exception.
   */
  conversionProgress: ConversionProgress
  pyStatusChanged: PyInfo
  packageProgress: PackageProgress
  modelProgress: ModelStatus
  /**
   * The same type as the answer of setupState, so a view can treat the first state and the later
   * ones alike.
   */
  setupProgress: SetupState
  /** A route; what a menu item does there follows as "?acao=" and a word. */
  navigate: string
  batchEvent: BatchEvent
}
