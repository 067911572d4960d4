#' id: extrair-encefalo-synthstrip
#' title: Extrair o encéfalo com IA (SynthStrip)
#' summary: Faz a extração do encéfalo (extração cerebral, skull stripping) com uma rede treinada
#'   em imagens de muitos contrastes: retira crânio, olhos e couro cabeludo de um volume da cabeça,
#'   e grava o encéfalo e a máscara.
#' description: Serve para T1, T2, FLAIR, difusão, PET e TC. Para T1, o cartão “Extrair o encéfalo” faz o mesmo sem IA, em segundos.
#' Confira sempre o contorno no mosaico.
#' category: preparacao
#' pythonPackages: torch, numpy
#' models: synthstrip
#' inputs: nifti | 1 | 1 | Um volume da cabeça (.nii ou .nii.gz)
#' param: variante | Versão do modelo | select | padrao | options=padrao:Com o liquor em volta, sem-liquor:Sem
#'   o liquor em volta, bebe:Para bebês, help=A sem liquor para mais perto do córtex; a de bebês
#'   foi treinada em cabeças dos primeiros meses de vida.
#' param: borda_mm | Borda (mm) | number | 1 | min=-5, max=10, step=0.5, help=A distância à borda
#'   até onde um voxel conta como encéfalo. Valores maiores dão uma máscara maior. Fonte: Hoopes et
#'   al. (2022).
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais,
#'   com o contorno do encéfalo, entram no mosaico.
#' tags: volume, encéfalo, crânio, máscara, IA
#' estimatedTime: 1 minuto
#' references: Hoopes A, et al. SynthStrip: skull-stripping for any brain image. NeuroImage, 2022.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

FILES <- c(padrao = "model.safetensors", `sem-liquor` = "model-nocsf.safetensors", bebe = "model-infant.safetensors")

analysis <- function() {
  tv_progress(5, "Lendo")
  volume <- tv_read_volume(tv_file())
  lowest <- min(tv_finite(volume))
  # Some programs leave no number around the head.
  volume$data[!is.finite(volume$data)] <- lowest
  weights <- tv_modelo_arquivo("synthstrip", FILES[[tv_param("variante")]])
  head <- as_trained(volume)

  files <- tempfile(c("cabeca-", "distancia-"))
  on.exit(unlink(files))
  tv_write_file(files[1], function(put) put(as.vector(head$data), 4))
  tv_python("strip.distance", list(weights = weights, volume = files[1], size = head$dim, out = files[2]), c(10, 55))
  head$data <- array(readBin(files[2], "numeric", prod(head$dim), 4, endian = "little"), head$dim)

  # The network learned distances up to 5 mm: farther borders are measured from one that it knows.
  border <- tv_param("borda_mm")
  known <- if (abs(border) < 5) border else sign(border)
  # Beyond the network's field of view there is no brain.
  inside <- tv_resample(head, volume, fill = 1e3)$data < known
  if (!any(inside)) {
    tv_fail("O modelo não encontrou um encéfalo em “", basename(volume$path), "”. Confira se é um volume da cabeça.")
  }
  mask <- tv_fill_holes(tv_components(inside, 6) == 1L)
  if (border > known) mask <- tv_distance(mask, volume$spacing) <= border - known
  if (border < known) mask <- tv_distance(!mask, volume$spacing) > known - border
  # The segmentation screen knows the model by this name.
  tv_save_brain(volume, mask, c(low = "aumente a borda", high = "diminua a borda"), "synthstrip")
  tv_text("Modelo", c(
    tv_weights_told("synthstrip", weights),
    "A rede vê a cabeça com voxels de 1 mm, e a máscara volta à grade do volume."
  ))
}

# The head as the network knows it: voxels of 1 mm that count to the left, down and to the front, sides that can be halved six
# times, and values from 0 to 1.
as_trained <- function(volume) {
  grid <- tv_model_grid(tv_crop(volume, tv_bounds(volume$data > min(volume$data))), c(-1, 1, -1))
  size <- pmin(320, pmax(192, 64 * ceiling(grid$dim / 64)))
  # By whole voxels, so that the head's own stay on the grid.
  grid$affine[, 4] <- grid$affine %*% c((grid$dim - size) %/% 2, 1)
  grid$affine <- grid$affine[, c(1, 3, 2, 4)]
  grid$dim <- size[c(1, 3, 2)]
  head <- tv_resample(volume, grid, fill = min(volume$data))
  head$data <- head$data - min(head$data)
  highest <- stats::quantile(head$data, 0.99)
  if (highest <= 0) tv_fail("O volume “", basename(volume$path), "” não tem imagem.")
  head$data <- pmin(1, head$data / highest)
  head
}

tv_run(analysis())
