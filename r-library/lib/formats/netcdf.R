# NetCDF-3, the classic form.

# A file's variables by name, each a list: dimensions (their sizes by name, the slowest first), attributes,
# type (as in binary.R) and values(), which reads them in the file's order.
tv_read_netcdf <- function(path) {
  bytes <- readBin(path, "raw", file.size(path))
  at <- 4
  number <- tv_numbers_in(bytes, basename(path))
  take <- function(type, count = 1) {
    # The count may itself be read from the file, and comes first.
    force(count)
    values <- number(at, type, count)
    at <<- at + count * tv_size_of(type)
    values
  }
  whole <- function() take("int32")
  # How many things follow, each of at least four bytes.
  several <- function() {
    count <- whole()
    if (count < 0 || at + 4 * count > length(bytes)) tv_damaged(basename(path))
    seq_len(count)
  }
  # Texts and values fill up to a multiple of four bytes.
  padded <- function(type, count) {
    values <- take(type, count)
    at <<- 4 * ceiling(at / 4)
    if (type == "raw") rawToChar(values[values != 0]) else values
  }
  text <- function() padded("raw", whole())
  value <- function() {
    type <- NETCDF_TYPES[[whole()]]
    padded(type, whole())
  }
  # Each list begins with its kind and its length.
  items <- function(read) {
    whole()
    found <- lapply(several(), function(i) {
      name <- text()
      list(name = name, value = read())
    })
    stats::setNames(lapply(found, `[[`, "value"), vapply(found, `[[`, "", "name"))
  }
  attributes <- function() items(value)

  long <- bytes[4] == 2
  whole()
  dimensions <- unlist(items(whole))
  attributes()
  items(function() {
    own <- dimensions[vapply(several(), function(i) whole(), 0L) + 1]
    facts <- attributes()
    type <- NETCDF_TYPES[whole()]
    whole()
    start <- take(if (long) "int64" else "int32")
    if (any(own == 0)) tv_fail("“", basename(path), "” tem uma dimensão aberta, que este leitor não conhece.")
    list(dimensions = own, attributes = facts, type = type, values = function() {
      at <<- start
      take(type, prod(own))
    })
  })
}

NETCDF_TYPES <- c("int8", "raw", "int16", "int32", "float32", "float64")
