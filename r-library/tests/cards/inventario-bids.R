source("support/run.R")
inventory <- function(file, ...) run_card("inventario-bids", file, ...)

example <- inventory("bids/dataset_description.json")
stopifnot(identical(unlist(example$metrics[1:5], use.names = FALSE), c(4, 4, 1, 3, 16)))

root <- file.path(tempfile("dataset-"), "estudo")
put <- function(...) {
  for (path in file.path(root, c(...))) {
    dir.create(dirname(path), recursive = TRUE, showWarnings = FALSE)
    writeLines(strrep("x", 999), path)
  }
}
put(
  "participants.tsv", "README", "code/run.sh", "sourcedata/sub-01/a.dcm", "sub-01/sub-01_sessions.tsv",
  "sub-01/ses-a/anat/sub-01_ses-a_T1w.nii.gz", "sub-01/ses-a/anat/sub-01_ses-a_T1w.json",
  "sub-01/ses-b/meg/sub-01_ses-b_task-fala_meg.ds/fala.meg4",
  "sub-01/ses-b/meg/sub-01_ses-b_task-fala_meg.ds/fala.res4",
  "sub-01/ses-b/meg/sub-01_ses-b_task-fala_events.tsv", "sub-02/beh/sub-02_task-jogo_beh.tsv",
  "derivatives/fmriprep/sub-01/func/sub-01_task-fala_desc-preproc_bold.nii.gz"
)
stopifnot(file.symlink(c("/nowhere", ".."), file.path(root, "sub-02", c("beh/sub-02_T1w.nii.gz", "circle"))))
whole <- inventory(file.path(root, "participants.tsv"))
# Two participants with two sessions and one; the link without content is a file, the circle none.
stopifnot(identical(unlist(whole$metrics, use.names = FALSE), c(2, 3, 2, 3, 10, 0.009)))
kinds <- table_named(whole, "Por tipo de dado")
stopifnot(
  setequal(kinds$Tipo, c("T1w", "beh", "meg")), identical(kinds$Registros, c(1L, 1L, 1L, 1L)),
  identical(table_named(whole, "Por sessão")$Sessão, c("ses-a", "ses-b"))
)
more <- inventory(file.path(root, "participants.tsv"), incluir_derivados = TRUE)
stopifnot("derivatives/fmriprep" %in% table_named(more, "Por tipo de dado")$Origem)

few <- attributes(tv_bids_files(root, most = 3))
shallow <- attributes(tv_bids_files(root, depth = 2))
stopifnot(few$cut, !few$deep, length(few$row.names) == 3, shallow$deep, !shallow$cut)

cases <- tv_bids_entities(c(
  "derivatives/func/sub-01/anat/sub-01_T1w.nii.gz", "sub-01_run-1_run-2_bold", "SUB-01_desc-brain_mask.nii",
  "sub-01_acq-high-res_T1w.nii.gz", "sub-01_acq-1.5T_T1w.nii.gz", "foo-bar_baz.txt", "a\\FUNC\\sub-9_ses-2"
))
stopifnot(
  identical(cases$sub, c("01", "01", "01", "01", "01", NA, "9")), identical(cases$run[2], "2"),
  identical(cases$suffix, c("T1w", "bold", "mask", "T1w", NA, NA, NA)), identical(cases$acq[4:5], c(NA, "1")),
  identical(cases$modality, c("anat", "func", NA, "anat", NA, NA, "func"))
)

expect_refusal("não é um dataset BIDS.*raiz", "inventario-bids", "clinica.tsv")
unlink(file.path(root, c("sub-01", "sub-02")), recursive = TRUE)
writeLines("{}", file.path(root, "dataset_description.json"))
expect_refusal("não tem arquivos de participantes", "inventario-bids", file.path(root, "participants.tsv"))
