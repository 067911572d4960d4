source("support/run.R")
source("support/python.R")

size <- c(4, 5, 3)
affine <- diag(c(3, 3, 5, 1))
m0 <- array(800 + 10 * seq_len(60), size)
signal <- function(...) as.numeric(ask_python("cards/asl-cbf.py", ...))
image <- function(data, path) tv_write_nifti(data, path, affine = affine, type = "float64")

# A series of volumes that are "control" less so much of M0, with what stands beside it.
series <- function(share, kinds, sidecar = NULL, context = TRUE, base = 1) {
  folder <- tempfile("asl-")
  dir.create(folder)
  if (context) tv_write_table(data.frame(volume_type = kinds), file.path(folder, "a_aslcontext.tsv"), sep = "\t", quote = FALSE)
  if (!is.null(sidecar)) writeLines(if (is.list(sidecar)) tv_to_json(sidecar) else sidecar, file.path(folder, "a_asl.json"))
  volumes <- lapply(kinds, function(kind) {
    switch(kind, control = base * m0, label = m0 * (base - share), m0scan = m0, deltam = m0 * share)
  })
  image(array(unlist(volumes), c(size, length(kinds))), file.path(folder, "a_asl.nii.gz"))
}
separate_m0 <- function(seconds, recovered = 1, sidecar = list(RepetitionTime = seconds)) {
  path <- tempfile("m0-", fileext = ".nii")
  writeLines(tv_to_json(sidecar), sub("nii$", "json", path))
  image(m0 * recovered, path)
}
flow_map <- function(results) {
  tv_read_nifti(Filter(function(artifact) artifact$type == "file", results$artifacts)[[1]]$path)$data
}

pcasl <- list(
  ArterialSpinLabelingType = "PCASL", LabelingDuration = 1.8, PostLabelingDelay = 2, MRAcquisitionType = "3D",
  MagneticFieldStrength = 2.89, M0Type = "Separate", BackgroundSuppression = TRUE
)
pasl <- list(
  ArterialSpinLabelingType = "PASL", PostLabelingDelay = 1.8, BolusCutOffFlag = TRUE, BolusCutOffDelayTime = c(0.7, 1.6),
  MRAcquisitionType = "3D", M0Type = "Included"
)
turns <- rep(c("control", "label"), 2)
continuous <- signal("pcasl", 1.8, 2, 0.85)
weak <- signal("casl", 1.8, 2, 0.7)
pulsed <- signal("pasl", 0.7, 1.8, 0.98)

# Each of them has a flow of 60 mL/100 g/min everywhere.
cases <- list(
  list(c(series(continuous, turns, pcasl, base = 0.3), separate_m0(6))),
  # M0 after 3 s, in which tissue with a T1 of 1.33 s has not recovered, as this application tells it of a DICOM series.
  list(c(series(continuous, turns, pcasl, base = 0.3), separate_m0(
    3, 1 - exp(-3 / 1.33), list(conversionSoftware = "Trevalion Lumacrest", repetitionTime = 3000)
  ))),
  # The volume for M0 has no delay, and is neither control nor label.
  list(series(pulsed, c("m0scan", "label", "control", "control", "label"), replace(pasl, "PostLabelingDelay", list(c(0, rep(1.8, 4)))))),
  # Nothing but the images: all else is declared.
  list(
    series(weak, rev(turns), context = FALSE), ordem_volumes = "rotulo_controle", tipo_rotulagem = "casl", pld_s = 2,
    duracao_rotulo_s = 1.8, eficiencia = 0.7, m0_origem = "media_controle"
  ),
  list(
    series(10 * continuous / m0 * 500, "deltam", replace(pcasl, "M0Type", "Estimate"), context = FALSE), ordem_volumes = "deltam",
    escala_deltam = 10, m0_valor = 500
  )
)
for (case in cases) {
  results <- do.call(run_card, c("asl-cbf", case))
  expect_near(flow_map(results), rep(60, 60))
  expect_near(results$metrics[["Fluxo médio na máscara (mL/100 g/min)"]], 60)
}

# Later slices were read later; Python writes NaN for what it doesn't know.
slices <- sub("}$", ',"EchoTime":NaN,"SliceTiming":[0.4,0.8,0]}', tv_to_json(replace(pcasl, "MRAcquisitionType", "2D")))
later <- vapply(c(2.4, 2.8, 2), function(delay) signal("pcasl", 1.8, delay, 0.85), 0)
file <- series(rep(later, each = 20), turns, slices)
expect_near(flow_map(run_card("asl-cbf", c(file, separate_m0(5)))), rep(60, 60))

# The order swapped, places without a number, and a pair in which the head moved.
path <- series(-continuous, rep(turns, 3), pcasl)
m0_path <- separate_m0(6)
swapped <- run_card("asl-cbf", c(path, m0_path))
stopifnot(grepl("provavelmente trocados", text_named(swapped)), any(grepl("provavelmente trocados", tv_warnings())))
right <- series(continuous, rep(turns, 3), pcasl)
moved <- tv_read_nifti(right)
moved$data[, , , 4] <- 0.9 * moved$data[, , , 4]
moved$data[1, , , ] <- NaN
image(moved$data, right)
cleaned <- run_card("asl-cbf", c(right, m0_path), descartar_pares_atipicos = TRUE)
expect_near(flow_map(cleaned)[-1, , ], rep(60, 45))
stopifnot(which(table_named(cleaned, "Pares")$Usado == "não") == 2, flow_map(cleaned)[1, , ] == 0, length(tv_warnings()) == 0)
run_card("asl-cbf", c(right, m0_path))
stopifnot(grepl("^Um par atípico de 6 continua na média \\(2\\). Sem ele, o fluxo médio seria de 60, e não de", tv_warnings()))

refused <- function(pattern, sidecar = pcasl, ..., files = m0_path, kinds = turns) {
  expect_refusal(pattern, "asl-cbf", c(series(continuous, kinds, sidecar), files), ...)
}
refused("não tem um arquivo JSON.*ArterialSpinLabelingType.*PostLabelingDelay.*M0Type", NULL)
refused("vários valores de PostLabelingDelay", replace(pcasl, "PostLabelingDelay", list(c(1, 1, 2, 2))))
refused("conta em segundos", replace(pcasl, "PostLabelingDelay", 1800))
refused("fundo foi suprimido", m0_origem = "media_controle")
refused("sidecar diz PCASL", tipo_rotulagem = "pasl")
refused("T1 do sangue", replace(pcasl, "MagneticFieldStrength", 7))
refused("LabelingEfficiency", replace(pcasl, "ArterialSpinLabelingType", "CASL"))
refused("BolusCutOffDelayTime", pasl[names(pasl) != "BolusCutOffDelayTime"], m0_origem = "arquivo", kinds = c("m0scan", turns))
refused("TR do M0", files = separate_m0(sidecar = list(EchoTime = 0.01)))
refused("por quanto o aparelho", kinds = "deltam")
expect_refusal(
  "formam pares.*_aslcontext.tsv", "asl-cbf", series(continuous, c("m0scan", turns), pcasl, context = FALSE),
  ordem_volumes = "controle_rotulo"
)
