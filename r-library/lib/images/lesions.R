# Lesions that a model proposes: the parts of a mask that don't touch each other.

# Gives the mask without the lesions smaller than "smallest" mm³; "table", a row for each that stays, the largest first; and
# "removed", how many went. "volume" has the mask's grid.
tv_lesions <- function(mask, volume, smallest = 0, connectivity = 26) {
  labels <- tv_components(mask, connectivity)
  voxel <- prod(volume$spacing)
  voxels <- tabulate(labels, max(labels))
  # The sizes of voxels are stored with small errors.
  count <- sum(voxels * voxel >= smallest * (1 - 1e-6))
  removed <- length(voxels) - count
  labels[labels > count] <- 0L
  inside <- which(labels > 0L)
  voxels <- voxels[seq_len(count)]
  centre <- rowsum(arrayInd(inside, dim(labels)) - 1, labels[inside]) / voxels
  world <- tv_move_points(centre, volume$affine)
  list(
    mask = labels > 0L, removed = removed,
    table = data.frame(
      Lesão = seq_len(count), `Volume (mm³)` = voxels * voxel, Voxels = voxels, `Centro x (mm)` = world[, 1],
      `Centro y (mm)` = world[, 2], `Centro z (mm)` = world[, 3], check.names = FALSE, row.names = NULL
    )
  )
}

# What tv_lesions() found, in sentences for the cards whose parameters "limiar" and "conectividade" decided on it. "one" and "many"
# are what the lesions are called.
tv_lesions_told <- function(found, one, many, smallest) {
  size <- found$table$`Volume (mm³)`
  c(
    if (length(size)) {
      paste0(
        "O modelo marcou ", tv_counted(length(size), one, many), ", ", tv_number(sum(size) / 1000), " mL ao todo, com limiar de ",
        tv_number(tv_param("limiar")), " e vizinhança de ", tv_param("conectividade"), "."
      )
    } else {
      paste0("O modelo não marcou ", many, " nestas imagens.")
    },
    if (found$removed) {
      paste0("Menores que ", tv_number(smallest), " mm³, fora da máscara e da contagem: ", tv_counted(found$removed, one, many), ".")
    }
  )
}

# The lesions that a network finds in a prepared head, on the grid of the volume "like". "name" and "arguments" say which
# function of lib/python/ applies it; its own decision counts, or a "threshold" above 0 for the probability. Gives what
# tv_lesions() does, without the lesions smaller than "smallest" mm³, "probability", and "tissues": the lesions as "label", and
# around them the likeliest of what else the network knows.
tv_model_lesions <- function(name, arguments, head, like, label, threshold, smallest) {
  files <- tempfile(c("cabeca-", "lesoes-"))
  on.exit(unlink(files))
  size <- dim(head$data)[1:3]
  tv_write_file(files[1], function(put) put(as.vector(head$data), 4))
  tv_python(name, c(arguments, list(volume = files[1], size = size, out = files[2])), c(20, 75))
  answer <- file(files[2], "rb")
  on.exit(close(answer), add = TRUE, after = FALSE)
  returned <- function(type, bytes, method) {
    head$data <- array(readBin(answer, type, prod(size), bytes, signed = bytes > 1, endian = "little"), size)
    tv_resample(head, like, method = method)$data
  }
  tissues <- returned("integer", 1, "vizinho")
  likelier <- returned("numeric", 4, "trilinear")
  probability <- returned("numeric", 4, "trilinear")
  lesions <- tv_lesions(if (threshold > 0) probability >= threshold else likelier > 0, like, smallest)
  tissues[lesions$mask] <- as.integer(label)
  if (!any(tissues > 0)) {
    tv_fail("O modelo não encontrou um encéfalo em “", basename(like$path), "”. Confira se é um volume da cabeça.")
  }
  c(lesions, list(probability = probability, tissues = tissues))
}

# Saves what tv_model_lesions() found and draws the lesions. "others" names the other labels in a title.
tv_show_lesions <- function(found, volume, model, others) {
  if (tv_param("salvar_mascara")) {
    name <- function(what) tv_proposal_name(volume$path, model, what)
    tv_save_nifti("Lesões, máscara", found$mask, name("lesoes"), volume)
    tv_save_nifti(paste(others, "e lesões"), found$tissues, name("segmentacao"), volume)
    tv_save_nifti("Lesões, probabilidade", found$probability, name("probabilidade"), volume, type = "float32")
  }
  if (any(found$mask)) {
    tv_plot("Lesões em cortes axiais", height = 6, {
      tv_draw_slices(
        volume, n = tv_param("n_cortes"), overlay = found$mask + 0L, outline = TRUE, colours = tv_palette(2)[2], marked = TRUE
      )
    })
  }
}
