# MINC volumes: NetCDF in the first version, HDF5 in the second.

tv_read_minc <- function(path) {
  image <- if (tv_is_hdf5(path)) read_minc2(path) else read_minc1(path)
  sizes <- rev(image$sizes)
  data <- array(real_values(image), sizes)

  # Space first, then time or whatever else there is.
  spatial <- grepl("space$", names(sizes))
  if (sum(spatial) != 3) tv_fail("“", basename(path), "” não tem as três dimensões de um volume.")
  order <- c(which(spatial), which(!spatial))
  if (is.unsorted(order)) data <- aperm(data, order)

  axes <- image$axes[names(sizes)[spatial]]
  fact <- function(axis, name, default) if (is.null(axis[[name]])) default else as.numeric(axis[[name]])
  usual <- list(xspace = c(1, 0, 0), yspace = c(0, 1, 0), zspace = c(0, 0, 1))
  directions <- vapply(
    names(axes), function(name) fact(axes[[name]], "direction_cosines", usual[[name]]), c(0, 0, 0)
  )
  steps <- vapply(axes, fact, 0, "step", 1)
  starts <- vapply(axes, fact, 0, "start", 0)
  affine <- rbind(cbind(directions %*% diag(steps), directions %*% starts), c(0, 0, 0, 1))
  tv_as_volume(data, unname(affine), path)
}

# Both versions give: sizes (by name, the slowest first), values, valid (the range that the values may take,
# nothing for real numbers), low and high (what the ends of that range mean, for all or for each slice) and
# axes.
read_minc1 <- function(path) {
  variables <- tv_read_netcdf(path)
  image <- variables$image
  if (is.null(image)) tv_fail("“", basename(path), "” não é um volume MINC.")
  facts <- image$attributes
  values <- image$values()
  limits <- NULL
  if (!startsWith(image$type, "float")) {
    bits <- 8 * tv_size_of(image$type)
    # NetCDF knows signed numbers only; MINC says how they are meant.
    signed <- if (is.null(facts$signtype)) bits > 8 else !grepl("unsigned", facts$signtype)
    if (!signed) values <- values %% 2^bits
    limits <- if (signed) c(-2^(bits - 1), 2^(bits - 1) - 1) else c(0, 2^bits - 1)
  }
  declared <- if (is.null(facts$valid_range)) c(facts$valid_min, facts$valid_max) else facts$valid_range
  if (length(declared) && !is.null(limits)) limits <- declared
  end <- function(name) if (!is.null(variables[[name]])) variables[[name]]$values()
  list(
    sizes = image$dimensions, values = values, valid = limits, low = end("image-min"),
    high = end("image-max"), axes = lapply(variables, `[[`, "attributes")
  )
}

read_minc2 <- function(path) {
  file <- tv_open_hdf5(path)
  on.exit(file$close_all())
  image <- tv_hdf5_at(file, "minc-2.0/image/0/image")
  if (is.null(image)) tv_fail("“", basename(path), "” não é um volume MINC.")
  facts <- function(object) {
    names <- hdf5r::list.attributes(object)
    stats::setNames(lapply(names, function(name) hdf5r::h5attr(object, name)), names)
  }
  names <- strsplit(facts(image)$dimorder, ",")[[1]]
  sizes <- rev(image$dims)
  type <- image$get_type()
  limits <- NULL
  if (inherits(type, "H5T_INTEGER")) {
    bits <- 8 * type$get_size()
    limits <- if (type$get_sign() == "H5T_SGN_NONE") c(0, 2^bits - 1) else c(-2^(bits - 1), 2^(bits - 1) - 1)
  }
  if (!is.null(limits) && !is.null(facts(image)$valid_range)) limits <- facts(image)$valid_range
  end <- function(name) {
    range <- tv_hdf5_at(file, paste0("minc-2.0/image/0/", name))
    if (!is.null(range)) as.vector(tv_hdf5_values(range))
  }
  list(
    sizes = stats::setNames(sizes, names[seq_along(sizes)]), values = as.vector(tv_hdf5_values(image)),
    valid = limits, low = end("image-min"), high = end("image-max"),
    axes = sapply(names, function(name) facts(file[[paste0("minc-2.0/dimensions/", name)]]), simplify = FALSE)
  )
}

# The stored range stands for that between image-min and image-max, which may differ from slice to slice.
real_values <- function(image) {
  if (is.null(image$valid) || is.null(image$low) || is.null(image$high)) return(image$values)
  valid <- as.numeric(image$valid)
  slope <- (image$high - image$low) / (valid[2] - valid[1])
  stored <- pmin(pmax(image$values, valid[1]), valid[2])
  each <- length(stored) / length(slope)
  (stored - valid[1]) * rep(slope, each = each) + rep(image$low, each = each)
}
