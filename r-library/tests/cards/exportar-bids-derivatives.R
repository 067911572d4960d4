source("support/run.R")

folder <- tempfile("derivados-")
dir.create(folder)
volume <- function(name) {
  tv_write_nifti(array(seq_len(24), c(2, 3, 4)), file.path(folder, name), affine = diag(4))
}
labels <- volume("sub-01_run-2_desc-antigo_dseg.nii.gz")
mask <- volume("sub-02_mask.nii")
raw <- normalizePath(existing("bids"), "/")
target <- file.path(folder, "saida")
export <- function(files, ...) {
  given <- list(nome_do_conjunto = "Meu conjunto", pasta_de_saida = target)
  do.call(run_card, c(list("exportar-bids-derivatives", files), utils::modifyList(given, list(...))))
}
export(
  c(labels, mask), rotulo_desc = "revisão", espaco = "MNI", referencia_espacial = "MNI152", raiz_bruta = raw,
  licenca = "CC0", padrao_de_origem = "sub-{sub}/anat/sub-{sub}_T1w.nii.gz"
)
stopifnot(
  identical(sort(list.files(target, recursive = TRUE)), sort(c(
    "dataset_description.json", "sub-01/anat/sub-01_run-2_space-MNI_desc-revisao_dseg.nii.gz",
    "sub-01/anat/sub-01_run-2_space-MNI_desc-revisao_dseg.json", "sub-02/anat/sub-02_space-MNI_desc-revisao_mask.nii",
    "sub-02/anat/sub-02_space-MNI_desc-revisao_mask.json"
  ))),
  tools::md5sum(mask) == tools::md5sum(file.path(target, "sub-02/anat/sub-02_space-MNI_desc-revisao_mask.nii"))
)
sheet <- tv_read_json(file.path(target, "sub-02/anat/sub-02_space-MNI_desc-revisao_mask.json"))
description <- tv_read_json(file.path(target, "dataset_description.json"))
stopifnot(
  unlist(sheet$Sources) == "bids:raw:sub-02/anat/sub-02_T1w.nii.gz", sheet$SpatialReference == "MNI152",
  description$DatasetType == "derivative", description$DatasetLinks$raw == paste0("file://", raw)
)

# Whatever is refused leaves the target as it was.
before <- list.files(target, recursive = TRUE)
refused <- function(pattern, files, ...) {
  given <- utils::modifyList(list(nome_do_conjunto = "Meu conjunto", pasta_de_saida = target), list(...))
  do.call(expect_refusal, c(list(pattern, "exportar-bids-derivatives", files), given))
  stopifnot(identical(list.files(target, recursive = TRUE), before))
}
link <- file.path(folder, "atalho")
file.symlink(raw, link)
refused("já existe", mask, rotulo_desc = "revisao", espaco = "MNI", referencia_espacial = "MNI152")
refused("mesmo nome", c(mask, volume("sub-02_desc-a_mask.nii.gz")), rotulo_desc = "b")
refused("dentro do conjunto original", mask, raiz_bruta = raw, pasta_de_saida = file.path(link, "derivatives/novo"))
refused("outro conjunto", mask, nome_do_conjunto = "Outro")
refused("referência espacial", mask, espaco = "MNI")
refused("não diz o participante", "cabeca-rotulos.nii.gz")
refused("arquivo de origem", mask, raiz_bruta = raw, padrao_de_origem = "sub-{sub}/anat/nada.nii.gz")
other <- file.path(folder, "outro bruto")
dir.create(file.path(other, "sub-02"), recursive = TRUE)
writeLines('{"Name": "Outro", "BIDSVersion": "1.8.0"}', file.path(other, "dataset_description.json"))
refused("já é de outro conjunto original", mask, rotulo_desc = "b", raiz_bruta = other)
refused("dados brutos", mask, pasta_de_saida = file.path(other, "sub-02", "novo"))
refused("dados brutos", mask, pasta_de_saida = file.path(other, "novo"))
within <- file.path(other, "derivatives", "novo")
export(mask, rotulo_desc = "a", pasta_de_saida = within)
export(labels, rotulo_desc = "a", pasta_de_saida = within)
stopifnot(length(list.files(within, "nii", recursive = TRUE)) == 2)
# Another raw dataset gets a link of its own; the rest of the sheet stays.
sheet <- file.path(target, "dataset_description.json")
writeLines(sub("{", '{"Authors": ["Ana"], ', readLines(sheet), fixed = TRUE), sheet)
export(mask, rotulo_desc = "c", raiz_bruta = other, apelido_do_bruto = "outro")
links <- tv_read_json(sheet)$DatasetLinks
stopifnot(links$raw == paste0("file://", raw), endsWith(links$outro, "/outro%20bruto"), grepl('["Ana"]', readLines(sheet), fixed = TRUE))
before <- list.files(target, recursive = TRUE)
invisible(export(mask, rotulo_desc = "outra"))
stopifnot(
  length(list.files(target, recursive = TRUE)) == length(before) + 2,
  !length(list.files(folder, "^\\.exportando", all.files = TRUE, recursive = TRUE, include.dirs = TRUE))
)
