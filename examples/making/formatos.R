# The same head in the formats of others.
# Numbers as bytes: "little" for most, "big" for FreeSurfer.
bytes <- function(values, size, endian = "little") writeBin(values, raw(), size = size, endian = endian)

write_mgz <- function(data, affine, file) {
  axes <- affine[1:3, 1:3]
  spacing <- sqrt(colSums(axes^2))
  centre <- (affine %*% c(dim(data) / 2, 1))[1:3]
  out <- gzfile(file, "wb")
  on.exit(close(out))
  writeBin(c(
    bytes(c(1L, dim(data), 1L, 4L, 0L), 4, "big"), bytes(1L, 2, "big"),
    bytes(c(spacing, axes %*% diag(1 / spacing), centre), 4, "big"), raw(284 - 90),
    bytes(as.vector(data), 2, "big")
  ), out)
}

# One grey picture, its rows from the top.
write_tiff <- function(picture, file) {
  tags <- c(
    `256` = nrow(picture), `257` = ncol(picture), `258` = 8, `259` = 1, `262` = 1, `273` = 8 + 2 + 9 * 12 + 4,
    `277` = 1, `278` = ncol(picture), `279` = length(picture)
  )
  entries <- Map(
    function(tag, value) c(bytes(c(as.integer(tag), 4L), 2), bytes(c(1L, as.integer(value)), 4)),
    names(tags), tags
  )
  writeBin(c(
    charToRaw("II"), bytes(42L, 2), bytes(8L, 4), bytes(length(tags), 2), unlist(entries), raw(4),
    as.raw(picture)
  ), file)
}

write_dicom <- function(picture, file, spacing, position) {
  element <- function(group, number, type, value) {
    value <- if (is.character(value)) charToRaw(value) else value
    if (length(value) %% 2) value <- c(value, if (type == "UI") raw(1) else charToRaw(" "))
    size <- if (type %in% c("OB", "OW")) c(raw(2), bytes(length(value), 4)) else bytes(length(value), 2)
    c(bytes(c(group, number), 2), charToRaw(type), size, value)
  }
  number <- function(value) bytes(as.integer(value), 2)
  numbers <- function(...) paste(c(...), collapse = "\\")
  MR <- "1.2.840.10008.5.1.4.1.1.4"
  id <- function(last) paste0("2.25.20240102.", last)
  meta <- c(
    element(2L, 1L, "OB", as.raw(0:1)), element(2L, 2L, "UI", MR), element(2L, 3L, "UI", id(3)),
    element(2L, 16L, "UI", "1.2.840.10008.1.2.1"), element(2L, 18L, "UI", id(0))
  )
  writeBin(c(
    raw(128), charToRaw("DICM"), element(2L, 0L, "UL", bytes(length(meta), 4)), meta,
    element(8L, 0x16L, "UI", MR), element(8L, 0x18L, "UI", id(3)), element(8L, 0x20L, "DA", "20240102"),
    element(8L, 0x60L, "CS", "MR"), element(8L, 0x103eL, "LO", "T1, made up"),
    element(16L, 16L, "PN", "Inventada^Pessoa"), element(16L, 32L, "LO", "sub-00"),
    element(24L, 0x50L, "DS", numbers(spacing[3])),
    element(32L, 13L, "UI", id(1)), element(32L, 14L, "UI", id(2)), element(32L, 19L, "IS", "1"),
    element(32L, 50L, "DS", numbers(position)), element(32L, 55L, "DS", numbers(1, 0, 0, 0, 1, 0)),
    element(40L, 2L, "US", number(1)), element(40L, 4L, "CS", "MONOCHROME2"),
    element(40L, 16L, "US", number(ncol(picture))), element(40L, 17L, "US", number(nrow(picture))),
    element(40L, 48L, "DS", numbers(spacing[2:1])), element(40L, 0x100L, "US", number(16)),
    element(40L, 0x101L, "US", number(16)), element(40L, 0x102L, "US", number(15)),
    element(40L, 0x103L, "US", number(0)), element(0x7fe0L, 16L, "OW", number(picture))
  ), file)
}

# An egg of rings of points, closed at both ends, as a triangle surface of FreeSurfer.
write_surface <- function(centre, radii, file, rings = 24L, around = 32L) {
  down <- rep(seq(0, pi, length.out = rings), each = around)
  turn <- rep(seq_len(around) * 2 * pi / around, rings)
  points <- centre + radii * rbind(sin(down) * cos(turn), sin(down) * sin(turn), cos(down))
  here <- seq_len((rings - 1L) * around) - 1L
  beside <- here - here %% around + (here + 1L) %% around
  triangles <- cbind(rbind(here, here + around, beside), rbind(beside, here + around, beside + around))
  writeBin(c(
    as.raw(c(255, 255, 254)), charToRaw("made up\n\n"), bytes(c(ncol(points), ncol(triangles)), 4, "big"),
    bytes(as.vector(points), 4, "big"), bytes(as.vector(triangles), 4, "big")
  ), file)
}

# Arches from one side to the other, as the fibres of the corpus callosum.
write_fibres <- function(count, file) {
  along <- seq(0, pi, length.out = 40)
  points <- lapply(seq_len(count), function(i) {
    rbind(40 * cos(along), -30 + 60 * i / count + 0 * along, 5 + (25 + 6 * sin(i)) * sin(along), deparse.level = 0)
  })
  head <- function(start) {
    paste0("mrtrix tracks\ndatatype: Float32LE\ncount: ", count, "\nfile: . ", start, "\nEND\n")
  }
  start <- nchar(head(10)) # two digits, like itself
  triplets <- do.call(cbind, lapply(points, cbind, NaN))
  writeBin(c(charToRaw(head(start)), bytes(c(triplets, rep(Inf, 3)), 4)), file)
}

set.seed(25)
head <- scan_head(small, coarse, diag(4), c(0, 170, 15, 35, 105, 150, 35, 85), 3)
write_mgz(head, coarse, path("formatos/cabeca.mgz"))
# Seen from below, as radiologists do, with the front on top.
t1 <- tv_read_nifti(path("cabeca-t1.nii.gz"))$data
slice <- t1[, rev(seq_len(dim(t1)[2])), 58]
write_tiff(slice, path("formatos/corte.tif"))
tv_write_png(array(slice, c(1, dim(slice))), path("formatos/corte.png"))
write_dicom(slice, path("formatos/corte.dcm"), c(2, 2, 2), c(-87, -103, 23))
write_surface(c(-32, 0, 0), c(28, 70, 60), path("formatos/lh.white"))
write_fibres(60, path("formatos/corpo-caloso.tck"))
writeLines(c(
  "# Uma cabeça, vários formatos", "",
  "Todos os arquivos desta pasta são *inventados*:", "",
  "- `cabeca.mgz` e `lh.white` como o FreeSurfer os grava",
  "- `corte.png`, `corte.tif` e `corte.dcm`, o mesmo corte axial",
  "- `corpo-caloso.tck`, 60 fibras de um lado ao outro"
), path("formatos/LEIA-ME.md"))
