# BIDS datasets: what their file names say, which files they have, and what the JSON file beside an image tells of it.

# The entities in the names of files: a data frame of sub, ses, task, acq, run, suffix and modality, with NA
# where a name doesn't say. The modality comes from the folder above the file, else from the suffix.
tv_bids_entities <- function(paths) {
  paths <- gsub("\\", "/", paths, fixed = TRUE)
  name <- basename(paths)
  stem <- paste0("_", sub("^(.+?)\\..*", "\\1", name, perl = TRUE), "_")
  value <- function(key) {
    pattern <- paste0("^.*_(?i:", key, ")-([A-Za-z0-9]+)_.*$")
    ifelse(grepl(pattern, stem, perl = TRUE), sub(pattern, "\\1", stem, perl = TRUE), NA)
  }
  named <- grepl(paste0("_(?i:", gsub(" ", "|", ENTITIES), ")-[A-Za-z0-9]+_"), stem, perl = TRUE)

  last <- sub("^.*_([^_]+)_+$", "\\1", stem)
  suffix <- ifelse(named & !grepl("[-_]", last), last, NA)
  folder <- paste0("^.*/(?i:(", paste(unique(names(SUFFIXES)), collapse = "|"), "|micr))/.*$")
  folders <- paste0("/", dirname(paths), "/")
  modality <- ifelse(
    grepl(folder, folders, perl = TRUE), tolower(sub(folder, "\\1", folders, perl = TRUE)),
    names(SUFFIXES)[match(tolower(suffix), SUFFIXES)]
  )
  data.frame(
    sub = value("sub"), ses = value("ses"), task = value("task"), acq = value("acq"), run = value("run"),
    suffix = suffix, modality = ifelse(named, modality, NA)
  )
}

# The parts of a file's name by their keys, c(sub = "01", desc = "encefalo"), and last its "suffix" if it has one.
tv_bids_parts <- function(path) {
  parts <- strsplit(sub("^(.+?)\\..*", "\\1", basename(path), perl = TRUE), "_")[[1]]
  keyed <- grepl("^[A-Za-z]+-[A-Za-z0-9]+$", parts) & tolower(sub("-.*", "", parts)) %in% strsplit(ENTITIES, " ")[[1]]
  last <- parts[length(parts)]
  found <- stats::setNames(sub("^[^-]*-", "", parts[keyed]), tolower(sub("-.*", "", parts[keyed])))
  if (any(keyed) && grepl("^[A-Za-z0-9]+$", last)) c(found, suffix = last) else found
}

# The name that BIDS gives to such parts, without its ending.
tv_bids_name <- function(parts) {
  keys <- intersect(strsplit(ENTITIES, " ")[[1]], names(parts))
  paste(c(paste0(keys, "-", parts[keys]), parts[["suffix"]]), collapse = "_")
}

# The files of a dataset: a data frame of path (from the root), size in bytes and present (false for a link
# whose content was not downloaded). Top folders in "without" are left out. Attributes tell whether the scan
# stopped at "most" files ("cut") or left out folders below "depth" levels ("deep"). It takes the first "share" percent of the
# run's progress.
tv_bids_files <- function(root, without = character(0), most = Inf, depth = Inf, share = 80) {
  top <- list_folder(root, "")
  waiting <- top$folders[!tolower(top$folders) %in% without]
  found <- list(top$files)
  count <- nrow(top$files)
  cut <- deep <- FALSE
  for (i in seq_along(waiting)) {
    level <- waiting[i]
    below <- 0
    while (length(level) && below < depth && count < most) {
      inside <- list_folder(root, level)
      found <- c(found, list(inside$files))
      count <- count + nrow(inside$files)
      level <- inside$folders
      below <- below + 1
    }
    cut <- cut || (length(level) > 0 && count >= most)
    deep <- deep || (length(level) > 0 && count < most)
    tv_progress(share * i / length(waiting), "Lendo as pastas")
  }
  structure(utils::head(do.call(rbind, found), most), cut = cut || count > most, deep = deep)
}

# What is known of an image, by BIDS' names: the fields of the JSON file of the same name beside it, or of the file
# "chosen". NULL when there is none.
tv_sidecar <- function(path, chosen = NULL) {
  beside <- sub("(\\.[A-Za-z]+)?(\\.gz)?$", ".json", path, ignore.case = TRUE)
  if (is.null(chosen) && !tv_is_filled(beside)) return(NULL)
  if (is.null(chosen)) chosen <- beside
  if (!file.exists(chosen)) tv_fail("Não encontrei o arquivo “", basename(chosen), "”. Confira o caminho: ", chosen)
  fields <- tv_read_json(chosen)
  if (!is.list(fields)) tv_fail("“", basename(chosen), "” não traz campos com nome, como um sidecar do BIDS.")
  # What this application makes from DICOM has other names, and times in ms.
  if (!is.null(fields$conversionSoftware)) {
    fields$MagneticFieldStrength <- fields$magneticFieldStrength
    fields$RepetitionTime <- if (!is.null(fields$repetitionTime)) fields$repetitionTime / 1000
  }
  fields
}

# A field that holds one number or several; NULL when it is missing or not all of it is known.
tv_sidecar_numbers <- function(sidecar, field) {
  numbers <- unlist(sidecar[[field]])
  if (length(numbers) == 0 || anyNA(numbers)) return(NULL)
  if (!is.numeric(numbers)) {
    tv_fail("No sidecar, “", field, "” precisa ser um número; veio “", numbers[1], "”. Corrija o arquivo e execute de novo.")
  }
  numbers
}

ENTITIES <- paste(
  "sub ses sample task tracksys acq ce trc stain rec dir run mod echo flip inv mt part proc hemi space split",
  "recording chunk seg res den label desc atlas from to"
)

# The modality of each suffix.
SUFFIXES <- local({
  suffixes <- list(
    anat = "t1w t2w t1rho t1map t2map t2starw t2star flair flash pd pdw pdmap pdt2 inplanet1 inplanet2 angio
      unit1 mp2rage mtw mton mtoff mtr defacemask",
    func = "bold cbv sbref events physio stim phase",
    dwi = "dwi",
    fmap = "phasediff phase1 phase2 magnitude magnitude1 magnitude2 fieldmap epi",
    eeg = "eeg", ieeg = "ieeg", meg = "meg", nirs = "nirs", pet = "pet blood", beh = "beh",
    perf = "asl m0scan", motion = "motion"
  )
  words <- strsplit(unlist(suffixes), "\\s+")
  stats::setNames(unlist(words), rep(names(suffixes), lengths(words)))
})

# Files and folders of some folders at once. Links to folders are not followed: they may lead in a circle.
list_folder <- function(root, folders) {
  shut <- folders[file.access(file.path(root, folders), 4) != 0]
  if (length(shut)) tv_warn("Sem permissão para ler ", tv_listed(shut), ": os totais são parciais.")
  paths <- as.character(unlist(lapply(folders, function(folder) {
    names <- list.files(file.path(root, folder))
    if (nzchar(folder)) file.path(folder, names) else names
  })))
  paths <- paths[!tolower(basename(paths)) %in% c("thumbs.db", "desktop.ini", "__macosx")]
  info <- file.info(file.path(root, paths), extra_cols = FALSE)
  folder <- info$isdir %in% TRUE
  followed <- paths[folder]
  list(
    files = data.frame(
      path = paths[!folder], size = ifelse(is.na(info$size[!folder]), 0, info$size[!folder]),
      present = !is.na(info$size[!folder])
    ),
    folders = followed[!nzchar(Sys.readlink(file.path(root, followed)))]
  )
}
