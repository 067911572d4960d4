source("support/run.R")

# The digitised positions of the example, in every format and unit, come to the same places.
digitised <- tv_read_electrodes(existing("digitalizacao.elc"))
on_mri <- list(
  fiducial_nasio = "0, 88,57, -28,15", fiducial_esquerdo = "-69.38 0 -34.29", fiducial_direito = "69.38; 0; -34.29"
)
placed <- function(file, ...) {
  results <- do.call(run_card, c(list("eletrodos-correregistro", file), utils::modifyList(on_mri, list(...))))
  stopifnot(!any(vapply(results$artifacts, function(each) each$title == "Avisos", NA)))
  saved <- Filter(function(each) each$title == "Posições dos eletrodos", results$artifacts)[[1]]
  as.matrix(tv_read_table(saved$path)[c("x", "y", "z")])
}
expected <- placed("digitalizacao.elc")
file_with <- function(ending, ...) {
  path <- tempfile("posicoes-", fileext = ending)
  writeLines(c(...), path)
  path
}
names <- digitised$names
comma <- function(x) chartr(".", ",", format(x, digits = 12, trim = TRUE, scientific = FALSE))
at <- digitised$places
files <- list(
  file_with(".sfp", paste(
    sub("Nasion", "FidNz", sub("LPA", "FidT9", sub("RPA", "FidT10", names))), at[, 1] / 10, at[, 2] / 10, at[, 3] / 10
  )),
  file_with(".csv", "Nome;X;Y;Z", paste(
    names, comma(at[, 1] / 1000), comma(at[, 2] / 1000), comma(at[, 3] / 1000), sep = ";"
  )),
  file_with(
    ".bvct", "<CapTrakElectrodeList>",
    paste0(
      "<CapTrakElectrode><X>", at[, 1], "</X><Y>", at[, 2], "</Y><Z>", at[, 3], "</Z><Name>", names,
      "</Name></CapTrakElectrode>"
    ),
    "</CapTrakElectrodeList>"
  ),
  file_with(".elc", "UnitPosition\tmm", "Positions", paste(at[, 1], at[, 2], at[, 3]), "Labels", names)
)
for (file in files) stopifnot(abs(placed(file) - expected) < 0.002)

# The electrodes lie where they were before they were digitised, with errors of 0.5 mm along each axis.
on_skin <- function(places) places / sqrt(colSums((t(places) / c(76, 94, 84))^2))
electrodes <- !names %in% c("Nasion", "LPA", "RPA")
truth <- on_skin(tv_standard_positions(names[electrodes]))
off <- function(places) mean(sqrt(rowSums((places[electrodes, ] - truth)^2)))
head <- c("digitalizacao.elc", "cabeca-t1.nii.gz")
stopifnot(off(expected) < 1, off(placed(head)) < 1, off(placed(head, projetar_no_escalpo = TRUE)) < 1.2)
# Where the landmarks were marked too far back, the skin brings the electrodes nearer.
astray <- list(
  fiducial_nasio = "0 84.57 -28.15", fiducial_esquerdo = "-69.38 -4 -34.29", fiducial_direito = "69.38 -4 -34.29"
)
by_points <- do.call(placed, c(list("digitalizacao.elc"), astray))
stopifnot(off(do.call(placed, c(list(head), astray))) < 0.7 * off(by_points))

# A scaled montage gets its size back, and a unit sphere has none of its own.
shrunk <- file_with(".sfp", paste(names, at[, 1] * 0.9, at[, 2] * 0.9, at[, 3] * 0.9))
stopifnot(abs(placed(shrunk, ajuste = "rigido_escala") - expected) < 0.01)
sphere <- file_with(".sfp", paste(names, (at[, 1] - 25) / 90, (at[, 2] + 140) / 90, (at[, 3] - 310) / 90))
refused <- function(pattern, file = "digitalizacao.elc", ...) {
  do.call(expect_refusal, c(list(pattern, "eletrodos-correregistro", file), utils::modifyList(on_mri, list(...))))
}
refused("sem tamanho de verdade", sphere)
refused("à direita do direito", fiducial_esquerdo = "69.4 0 -34", fiducial_direito = "-69.4 0 -34")
refused("estão trocados", file_with(".sfp", paste(chartr("LR", "RL", names), at[, 1], at[, 2], at[, 3])))
refused("não traz o ponto", file_with(".sfp", paste(names, at[, 1], at[, 2], at[, 3])[electrodes]))
refused("três números", fiducial_nasio = "nariz")
refused("ordem dos arquivos", rev(head))
refused("não diz a unidade", file_with(".sfp", "Cz 0 0 100"))
refused("precisa dos três, ou de nenhum", fiducial_nasio = "")

# The sheet beside the mesh holds numbers, and the mesh is the head.
results <- do.call(run_card, c(list("eletrodos-correregistro", head), on_mri))
mesh <- file_named(results, "Cabeça com os eletrodos")
sheet <- tv_read_json(file.path(dirname(mesh), "eletrodos.json"))
stopifnot(
  length(sheet$eletrodos) == length(names), is.numeric(sheet$eletrodos[[9]]$distancia_escalpo_mm), sheet$refino_icp,
  abs(sqrt(rowSums((t(t(tv_read_mesh(mesh)$vertices) / c(76, 94, 84)))^2)) - 1) < 0.03
)
