source("../lib/trevalion.R", encoding = "UTF-8")
source("../lib/playground.R", encoding = "UTF-8")

folder <- tempfile("ação ")
dir.create(folder)
at <- function(name) file.path(folder, name)
quiet <- function(expr) invisible(utils::capture.output(expr))
picture <- function(draw) {
  path <- tempfile(fileext = ".png")
  grDevices::png(path)
  quiet(draw)
  grDevices::dev.off()
  readBin(path, "raw", file.size(path))
}
refused <- function(expr) conditionMessage(tryCatch({ quiet(expr); stop("accepted") }, error = identity))

# However a file stores a volume, the same slice is shown, taken out and counted: 1 is the lowest, and the person's right
# comes first.
data <- array(0, c(4, 5, 6))
data[4, 2, 3] <- 10
data[1, , 3] <- 5
affine <- diag(c(2, 2, 3, 1))
tv_write_nifti(data, at("ras.nii.gz"), affine = affine, type = "float32")
turned <- rbind(c(0, 0, -2, 6), c(2, 0, 0, 0), c(0, -3, 0, 15), c(0, 0, 0, 1))
tv_write_nifti(aperm(data, c(2, 3, 1))[, 6:1, 4:1], at("outra.nii"), affine = turned, type = "float32")
for (file in c("ras.nii.gz", "outra.nii")) {
  img <- pg_ler(at(file))
  slice <- pg_corte(img, eixo = "axial", indice = 3)
  stopifnot(dim(slice) == c(4, 5), slice[1, 2] == 10, slice[4, ] == 5, sum(slice) == 35)
  stopifnot(dim(pg_corte(img, "sagital")) == c(5, 6), pg_corte(img, "sagital", 4)[2, 3] == 10)
}
drawn <- lapply(c("ras.nii.gz", "outra.nii"), function(file) picture(pg_mostrar(pg_ler(at(file)), indice = 3)))
stopifnot(identical(drawn[[1]], drawn[[2]]), grepl("de 1 a 6", refused(pg_corte(img, indice = 7))))

img <- pg_ler(at("ras.nii.gz"))

# Up to 1 a threshold is a share of the 99th percentile, above it an intensity.
ramp <- replace(img, "data", list(array(1:120, img$dim)))
quiet(masks <- lapply(c(0.5, 60), function(limit) pg_mascara(ramp, limit)$data))
stopifnot(sum(masks[[1]]) == 120 - floor(0.5 * stats::quantile(1:120, 0.99)), sum(masks[[2]]) == 60)
quiet(mask <- pg_mascara(ramp, 60))
inside <- pg_estatisticas(ramp, mascara = mask)
stopifnot(inside$n == 60, inside$media == 90.5, inside$minimo == 61, pg_estatisticas(1:5)$mediana == 3)
stopifnot(grepl("vazia", refused(pg_estatisticas(ramp, pg_mascara(ramp, 500)))))

# What was written is read again where it was, and never takes the place of what it came from.
quiet(pg_salvar_nifti(mask, at("máscara")))
again <- pg_ler(at("máscara.nii.gz"))
stopifnot(again$data == mask$data, again$affine == img$affine)
stopifnot(grepl("outro nome", refused(pg_salvar_nifti(mask, at("ras.nii.gz")))), pg_ler(at("ras.nii.gz"))$data == data)

# A series, a table as Excel writes it in Brazil, and a recording.
series <- array(rep(1:3, each = 120), c(4, 5, 6, 3))
tv_write_nifti(series, at("serie.nii.gz"), affine = affine)
series <- pg_ler(at("serie.nii.gz"))
stopifnot(pg_corte(series, volume = 2) == 2, pg_estatisticas(series, mask)$n == 180)
# Without its first volumes it is a shorter series; without some slices it would be written to the wrong place.
shorter <- replace(series, "data", list(series$data[, , , -1]))
stopifnot(pg_corte(shorter, volume = 1) == 2, grepl("de 1 a 2", refused(pg_corte(shorter, volume = 3))))
stopifnot(any(grepl("2 volumes", utils::capture.output(shorter))))
cut <- replace(img, "data", list(img$data[, , 2:5]))
stopifnot(grepl("recortados", refused(pg_salvar_nifti(cut, at("recorte")))))
writeBin(iconv("código;idade\r\n001;3,5\r\n002;4,5\r\n", "UTF-8", "latin1", toRaw = TRUE)[[1]], at("excel.csv"))
table <- pg_ler(at("excel.csv"))
stopifnot(names(table) == c("código", "idade"), rownames(pg_estatisticas(table)) == "idade", pg_estatisticas(table)$media == 4)

# Tables of numbers alone have no header, and lose no row to one.
bare <- list(
  "  1.2e-03  -4\n  3  5.5\n" = c(2, 2), "n/a\t1\n0.5\t2\n" = c(2, 2), "1,5;2\n3,5;4\n" = c(2, 2), "7\n8\n9\n" = c(3, 1),
  "x y\n1 2\n" = c(1, 2), "idade média\n42\n" = c(1, 1)
)
for (text in names(bare)) {
  writeLines(text, at("movimento.txt"), sep = "")
  quiet(read <- pg_ler(at("movimento.txt")))
  stopifnot(dim(read) == bare[[text]], vapply(read, is.numeric, NA))
}

recording <- pg_ler("../../examples/repouso.edf")
stopifnot(nrow(pg_estatisticas(recording)) == 19, any(grepl("19 canais", utils::capture.output(recording))))

# Each is told of and drawn.
empty <- picture(graphics::plot.new())
for (object in list(img, series, table, recording, slice, 1:10)) {
  quiet(pg_resumo(object))
  stopifnot(!identical(picture(pg_mostrar(object)), empty), !identical(picture(pg_hist(object)), empty))
}

# A converted surface.
mesh <- list(
  vertices = matrix(c(0, 1, 0, 0, 0, 1, 0, 0, 0), 3, dimnames = list(NULL, c("x", "y", "z"))), faces = matrix(1:3, 1),
  maps = list(
    list(name = "espessura", values = c(1, 2.5, NaN)),
    list(name = "regiões", values = c(1, 1, 2), labels = data.frame(value = 1:2, name = c("a", "b"), red = 1:2, green = 3, blue = 4))
  ),
  hemisphere = "esquerdo", structure = "", format = "gifti"
)
quiet(tv_write_mesh(mesh, folder))
read <- pg_ler(folder)
stopifnot(
  identical(read$vertices, mesh$vertices), read$faces == mesh$faces, identical(read$maps[[1]], mesh$maps[[1]]),
  all.equal(read$maps[[2]]$labels, mesh$maps[[2]]$labels), grepl("2 mapas", utils::capture.output(read))
)

# Base 64, as the session's requests and answers travel.
for (size in 0:4) {
  bytes <- as.raw(seq_len(size) * 50)
  stopifnot(identical(tv_from_base64(charToRaw(tv_to_base64(bytes))), bytes))
}
stopifnot(tv_to_base64(charToRaw("ação")) == "YcOnw6Nv")

for (missing in c("nada.nii", "foto.png")) {
  if (missing == "foto.png") file.create(at(missing))
  stopifnot(grepl(missing, refused(pg_ler(at(missing))), fixed = TRUE))
}
