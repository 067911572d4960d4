source("support/run.R")

# Which file is which sequence, by name and by choice.
card <- "../scripts/preparo-brats.R"
recognised <- function(files, ...) {
  tv_init(list(inputs = files, params = list(...), script = card))
  found <- tv_sequences()
  paste(names(found), match(found, files), collapse = " ")
}
cases <- list(
  list("t1c 4 t1 3 t2 2 flair 1", c("p_T2-FLAIR.nii", "p_t2w.nii", "p_t1w.nii", "p_t1ce.nii")),
  list("t1c 1 t1 2 t2 4 flair 3", paste0("BraTS-GLI-00005-000-", c("t1c", "t1n", "t2f", "t2w"), ".nii")),
  list("t1c 1 t1 2 flair 3", c("sub-1_ce-gad_T1w.nii", "sub-1_T1w.nii", "sub-1_ce-gad_FLAIR.nii")),
  list("t1c 2 t1 1", c("T1.nii", "Exame pós-contraste.nii")),
  list("t1c 3 t1 2 flair 1", paste0("sub-cat2_ses-T2_", c("FLAIR", "T1w", "ce-gad_T1w"), ".nii")),
  list("t1 2 t2 1", c("a.nii", "b.nii"), mapa_t1 = "2", mapa_t2 = "1"),
  list("t1c 2 t1 1", c("t1.nii", "t1-b.nii"), mapa_t1c = "2")
)
for (case in cases) {
  found <- do.call(recognised, case[-1])
  if (found != case[[1]]) stop("expected ", case[[1]], ", found ", found)
}
recognised(c("sub-1_T1w.nii", "sub-1_FLAIR.nii"))
stopifnot(!length(tv_warnings()))
recognised(c("sub-1_T1w.nii", "sub-10_FLAIR.nii"))
stopifnot(grepl("pessoas diferentes", tv_warnings()))
# A card that reads two of them.
card <- tempfile(fileext = ".R")
writeLines(paste0("#' param: mapa_", c("t1", "flair"), " | Arquivo | select | auto | options=auto:Pelo nome, 1:Primeiro, 2:Segundo"), card)
stopifnot(recognised(c("p_T1w.nii", "p_FLAIR.nii")) == "t1 1 flair 2", recognised(c("a.nii", "b.nii"), mapa_t1 = "2", mapa_flair = "1") == "t1 2 flair 1")

# A template 1 mm fine, in which the example head lies elsewhere, and without its skull.
head <- tv_read_nifti("../../examples/cabeca-t1.nii.gz")
tissue <- tv_read_nifti("../../examples/cabeca-rotulos.nii.gz")$data > 0
to_template <- rbind(cbind(matrix(c(0.8, 0.6, 0, -0.6, 0.8, 0, 0, 0, 1), 3), c(6, -9, 4)), c(0, 0, 0, 1))
moved <- replace(head, c("data", "affine"), list(head$data * tissue, to_template %*% head$affine))
grid <- tv_grid(replace(head, "affine", list(rbind(cbind(diag(2, 3), c(-90, -110, -85)), c(0, 0, 0, 1)))), 1)
grid$dim <- c(180, 210, 180)
template <- tv_write_nifti(tv_resample(moved, grid)$data, tempfile(fileext = ".nii"), affine = grid$affine)

results <- run_card("preparo-brats", c("cabeca-t2.nii.gz", "cabeca-t1.nii.gz"), arquivo_molde = template)
stopifnot(grepl("não tem: T1 com contraste, FLAIR", tv_warnings()))
paths <- vapply(Filter(function(artifact) artifact$type == "file", results$artifacts), `[[`, "", "path")
stopifnot(basename(paths) == c(
  "cabeca-t1_space-SRI24_desc-brats_mask.nii.gz", "cabeca-t1_space-SRI24_desc-brats_T1w.nii.gz",
  "cabeca-t2_space-SRI24_desc-brats_T2w.nii.gz"
))
volumes <- lapply(c(template, paths), tv_read_nifti)
tv_same_grid(volumes)
brain <- volumes[[2]]$data > 0
stopifnot(
  stats::cor(volumes[[1]]$data[brain], volumes[[3]]$data[brain]) > 0.95,
  all(volumes[[4]]$data[!brain] == 0), abs(sum(brain) / sum(volumes[[1]]$data > 20) - 1) < 0.15
)

expect_refusal("Não sei que sequência", "preparo-brats", c("cabeca-t1.nii.gz", "cabeca-rotulos.nii.gz"))
expect_refusal("Mais de um arquivo parece ser T1:", "preparo-brats", c("cabeca-t1.nii.gz", "outra-t1.nii.gz"))
expect_refusal("há só 1", "preparo-brats", "cabeca-t1.nii.gz", mapa_t2 = "3")
