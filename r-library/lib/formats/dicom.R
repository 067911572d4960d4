# The elements of a DICOM file, which say what an image shows, where it lies and how it is stored.

# Reads the elements before the pixels, and all of a spectrum's. NULL for what is no DICOM file or holds neither. Gives
#
#   path, syntax, endian   the file, the UID of how it is written, and the order of its bytes
#   tags, from, size       of each element its tag as a number, the 16-bit word at which its value begins, and the
#                          bytes of it
#   pixels, packed         the byte, from 0, at which the pixels begin, and whether they are compressed; a spectrum has none
#   frames                 for a file that describes each of its images: a set like this one for each
tv_read_dicom <- function(path) {
  size <- file.size(path)
  # Who opened a pipe would wait for ever.
  if (!isTRUE(size > 0)) return(NULL)
  # Pixels are long, and mostly begin within the first part.
  for (part in unique(pmin(size, c(2^17, 2^21, 2^24, 2^27, size)))) {
    set <- read_set(readBin(path, "raw", part), part == size)
    if (is.null(set)) return(NULL)
    at <- match(PIXELS, set$tags)
    if (!is.na(at)) break
  }
  if (is.na(at) && length(tv_dicom_spectrum(set)) == 0 || !is.na(at) && !TAGS[["rows"]] %in% set$tags) return(NULL)
  set$path <- path
  if (!is.na(at)) {
    set$pixels <- 2 * (set$from[at] - 1)
    set$packed <- set$size[at] == UNDEFINED
  }
  set$frames <- functional_groups(set)
  detector <- match(DETECTORS, set$tags)
  if (!is.na(detector) && TAGS[["frameSlices"]] %in% set$tags) {
    # The slices of a gamma camera lie where its first detector says.
    own <- items_of(set, detector)[1]
    for (part in c("tags", "from", "size")) set[[part]] <- c(set[[part]], own[[1]][[part]])
  }
  set$words <- NULL
  set
}

# Every element of a file with its bytes, those within sequences too, up to the pixels or a group beyond "until": for who
# writes the file anew. NULL for what is no DICOM file, or a damaged one. Gives
#
#   path, syntax, endian, marked   the file, and how it is written
#   bytes                  its bytes, at least as far as the elements go
#   tags, types            of each element its tag as a number, and the two letters of its type, "" where there are none
#   start, from, end       its first byte, the first of its value and the last
#   last                   for a sequence or an item the place of the element that closes it, else its own
#   depth                  0 outside sequences
#   pixels                 the place of the pixels, which come last; NA when there are none
tv_dicom_elements <- function(path, until = 65535) {
  size <- file.size(path)
  if (!isTRUE(size > 0)) return(NULL)
  for (part in unique(pmin(size, c(2^14, 2^17, 2^21, 2^24, 2^27, size)))) {
    file <- opened(readBin(path, "raw", part), part == size)
    if (is.null(file)) return(NULL)
    if (length(file) == 0) next
    ending <- if (part == size) length(file$bytes) / 2 + 1 else Inf
    set <- all_elements(file$words, file$start, file$explicit, file$endian, until, ending, words_of(file$bytes[-1], file$endian))
    if (isTRUE(set$whole)) break
  }
  if (!isTRUE(set$whole)) return(NULL)
  if (file$marked || file$start > 1) {
    meta <- all_elements(words_of(file$bytes[seq_len(2 * file$start - 2)], "little"), if (file$marked) 67 else 1, TRUE, "little")
    if (is.null(meta)) return(NULL)
    meta$types <- letters_of(meta$types, "little")
    set$types <- letters_of(set$types, file$endian)
    set$last <- set$last + length(meta$tags)
    set <- Map(c, meta, set)
  } else {
    set$types <- letters_of(set$types, file$endian)
  }
  at <- length(set$tags)
  c(
    set[c("tags", "types", "start", "from", "end", "last", "depth")], file[c("bytes", "endian", "syntax", "marked")],
    list(path = path, pixels = if (at > 0 && set$tags[at] %in% PICTURES && set$depth[at] == 0) at else NA)
  )
}

letters_of <- function(types, endian) {
  letters <- LETTERS_OF_TYPES[match(types, if (endian == "big") BIG_TYPES else LITTLE_TYPES)]
  ifelse(is.na(letters), "", letters)
}

# An element by its name in ELEMENTS: numbers, or texts, and nothing when the file doesn't have it.
tv_dicom_value <- function(set, name) {
  at <- match(TAGS[[name]], set$tags)
  if (is.na(at)) NULL else value_at(set, at, TYPES[[name]])
}

# Several elements by their names, each as tv_dicom_value() gives it.
tv_dicom_values <- function(set, names) {
  at <- match(TAGS[names], set$tags)
  lapply(seq_along(names), function(i) if (!is.na(at[i])) value_at(set, at[i], TYPES[[names[i]]]))
}

# An element of a maker's own: "tag" is its group and its last two digits, as in "0019:0c", since each file says anew
# where the maker's elements begin.
tv_dicom_private <- function(set, maker, tag, type) {
  parts <- strtoi(strsplit(tag, ":")[[1]], 16)
  first <- parts[1] * 65536
  for (at in which(set$tags >= first + 16 & set$tags <= first + 255)) {
    if (!identical(value_at(set, at, "text")[1], maker)) next
    at <- match(first + (set$tags[at] - first) * 256 + parts[2], set$tags)
    if (!is.na(at)) return(value_at(set, at, type))
  }
  NULL
}

# The numbers of a spectrum, a real and an imaginary part in turn; NULL when there is none.
tv_dicom_spectrum <- function(set) {
  numbers <- tv_dicom_value(set, "spectrum")
  if (is.null(numbers)) tv_dicom_private(set, "SIEMENS CSA NON-IMAGE", "7fe1:10", "float32") else numbers
}

# The texts of a field in the header within the header that Siemens writes; spectra may have a second one.
tv_dicom_csa <- function(set, field) {
  for (maker in c("SIEMENS CSA HEADER", "SIEMENS CSA NON-IMAGE")) {
    texts <- csa_texts(tv_dicom_private(set, maker, "0029:10", "raw"), field, basename(set$path))
    if (length(texts)) return(texts)
  }
}

csa_texts <- function(bytes, field, name) {
  newer <- identical(bytes[1:4], charToRaw("SV10"))
  # The older kind begins with the number of its fields.
  if (length(bytes) < 92 || !newer && !identical(bytes[5:8], as.raw(c(77, 0, 0, 0)))) return(NULL)
  at <- grepRaw(c(charToRaw(field), as.raw(0)), bytes, fixed = TRUE, all = TRUE)
  # "Columns" also ends "DataPointColumns".
  at <- at[!bytes[at - 1] %in% charToRaw(paste(c(letters, LETTERS), collapse = ""))][1]
  if (is.na(at)) return(NULL)
  number <- tv_numbers_in(bytes, name, "little")
  count <- number(at + 75, "int32")
  # In the older kind lengths are too high, by how many texts the first field has.
  excess <- if (newer) 0 else number(84, "int32")
  at <- at + 83
  texts <- character(0)
  for (i in seq_len(count)) {
    size <- number(if (newer) at + 4 else at, "int32") - excess
    value <- bytes[at + 16 + seq_len(size)]
    texts <- c(texts, trimws(rawToChar(value[cumsum(value == 0) == 0])))
    at <- at + 16 + 4 * ceiling(size / 4)
  }
  texts[nzchar(texts)]
}

# Numbers of type "number" stand as text.
ELEMENTS <- utils::read.table(
  colClasses = "character", col.names = c("name", "tag", "type"), text = "
  syntax 00020010 text
  characters 00080005 text
  imageType 00080008 text
  acquisitionDateTime 0008002a text
  acquisitionTime 00080032 number
  uid 00080018 text
  manufacturer 00080070 text
  seriesDescription 0008103e text
  manufacturersModelName 00081090 text
  frameType 00089007 text
  component 00089208 text
  scanningSequence 00180020 text
  sequenceVariant 00180021 text
  scanOptions 00180022 text
  MRAcquisitionType 00180023 text
  sequenceName 00180024 text
  thickness 00180050 number
  repetitionTime 00180080 number
  echoTime 00180081 number
  inversionTime 00180082 number
  magneticFieldStrength 00180087 number
  gap 00180088 number
  echoTrainLength 00180091 number
  triggerTime 00181060 number
  softwareVersions 00181020 text
  protocolName 00181030 text
  receiveCoilName 00181250 text
  phaseAxis 00181312 text
  flipAngle 00181314 number
  patientPosition 00185100 text
  pulseSequenceName 00189005 text
  parallelReductionFactorInPlane 00189069 float64
  parallelAcquisitionTechnique 00189078 text
  inversionTimes 00189079 float64
  frameAcquired 00189074 text
  effectiveEchoTime 00189082 float64
  spectralWidth 00189052 float64
  b 00189087 float64
  direction 00189089 float64
  transmitterFrequency 00189098 float64
  series 0020000e text
  seriesNumber 00200011 number
  acquisition 00200012 number
  instance 00200013 number
  position 00200032 number
  orientation 00200037 number
  temporalPosition 00200100 number
  triggerDelay 00209153 float64
  frameAcquisition 00209156 uint16
  time 00209128 uint32
  dimension 00209157 uint32
  samples 00280002 uint16
  photometric 00280004 text
  frames 00280008 number
  rows 00280010 uint16
  columns 00280011 uint16
  spacing 00280030 number
  bits 00280100 uint16
  stored 00280101 uint16
  high 00280102 uint16
  signed 00280103 uint16
  intercept 00281052 number
  slope 00281053 number
  dataPoints 00289002 uint32
  signalDomain 00289003 text
  dataRepresentation 00289108 text
  frameSlices 00540080 uint16
  frameReference 00541300 number
  frameOffsets 3004000c number
  spectrum 56000020 float32
"
)
TAGS <- stats::setNames(as.numeric(paste0("0x", ELEMENTS$tag)), ELEMENTS$name)
TYPES <- stats::setNames(ELEMENTS$type, ELEMENTS$name)

PIXELS <- 0x7fe00010
SHARED_GROUPS <- 0x52009229
FRAME_GROUPS <- 0x52009230
DETECTORS <- 0x00540022
UNDEFINED <- 2^32 - 1

# The sequences in which files of many images keep what ELEMENTS lists.
GROUPS <- as.numeric(paste0("0x", c(
  "00189006", "00189042", "00189076", "00189112", "00189114", "00189115", "00189117", "00189118", "00189226", "00209111",
  "00209113", "00209116", "00289110", "00289145"
)))

# "whole" tells whether these are all bytes of the file.
read_set <- function(bytes, whole) {
  file <- opened(bytes, whole)
  if (length(file) == 0) return(file)
  set <- elements(
    file$words, file$start, file$explicit, file$endian, until = 0x7fe1, between = words_of(file$bytes[-1], file$endian)
  )
  c(set, file[c("bytes", "words", "explicit", "endian", "syntax")])
}

# How a file is written, and the word at which its elements begin. NULL for what is no DICOM file.
opened <- function(bytes, whole) {
  marked <- length(bytes) > 132 && identical(bytes[129:132], charToRaw("DICM"))
  start <- if (marked) 67 else 1
  words <- words_of(bytes, "little")
  if (length(words) < start + 4 || !words[start] %in% c(2, 8)) return(NULL)
  syntax <- ""
  if (words[start] == 2) {
    meta <- elements(words, start, TRUE, "little", until = 2)
    meta$bytes <- bytes
    syntax <- c(tv_dicom_value(meta, "syntax"), "")[1]
    start <- meta$at
  }
  before <- seq_len(2 * (start - 1))
  if (syntax == "1.2.840.10008.1.2.1.99") {
    if (!whole) return(list())
    inflated <- tv_inflate(bytes[-before], bare = TRUE)
    if (length(inflated) == 0) return(NULL)
    bytes <- c(bytes[before], inflated)
    words <- words_of(bytes, "little")
  }
  endian <- if (syntax == "1.2.840.10008.1.2.2") "big" else "little"
  if (endian == "big") words <- words_of(bytes, endian)
  # Not every file says how it is written, or says it rightly: the two letters of a type tell.
  explicit <- all(bytes[length(before) + 5:6] %in% as.raw(65:90))
  list(bytes = bytes, words = words, start = start, explicit = explicit, endian = endian, syntax = syntax, marked = marked)
}

words_of <- function(bytes, endian) {
  readBin(bytes, "integer", length(bytes) %/% 2, 2, signed = FALSE, endian = endian)
}

# Walks over elements from the word "at" on: to the end of the item in which it begins, the pixels, or a group
# beyond "until". With "entered", the elements in sequences of GROUPS are taken as if they stood outside. Some makers write values
# of odd length, after which words begin at the other bytes, and their places are broken numbers, which an index cuts: "between"
# has those words.
elements <- function(words, at, explicit, endian, until = 65535, end = length(words), entered = FALSE, between = NULL) {
  tags <- from <- size <- numeric(200)
  count <- 0
  low <- if (endian == "big") 1 else 0
  high <- 1 - low
  long <- LONG[[endian]]
  items <- 0 # open ones that a mark will end
  hidden <- 0 # open sequences whose elements don't count
  resume <- -1 # at so few hidden sequences the types are told again
  while (at + 3 <= end) {
    group <- words[at]
    element <- words[at + 1]
    if (group == 0xfffe) {
      if (element == 0xe000) {
        if (words[at + 2] == 65535 && words[at + 3] == 65535) items <- items + 1
      } else if (element == 0xe00d) {
        if (items == 0) break
        items <- items - 1
      } else if (hidden > 0) {
        hidden <- hidden - 1
        if (hidden == resume) {
          explicit <- TRUE
          resume <- -1
        }
      }
      at <- at + 4
      next
    }
    if (group > until) break
    tag <- group * 65536 + element
    value <- at + 4
    if (!explicit) {
      length <- words[at + 2 + low] + 65536 * words[at + 2 + high]
    } else if (long[words[at + 2] + 1]) {
      length <- words[at + 4 + low] + 65536 * words[at + 4 + high]
      value <- at + 6
    } else {
      length <- words[at + 3]
    }
    if (is.na(length)) break
    inside <- entered && hidden == 0 && tag %in% GROUPS
    if (hidden == 0 && !inside) {
      count <- count + 1
      tags[count] <- tag
      from[count] <- value
      size[count] <- length
      if (tag == PIXELS) break
    }
    if (length == UNDEFINED) {
      at <- if (tag == PIXELS) end_of_fragments(words, value) else value
      if (tag == PIXELS || inside) next
      # A sequence of unknown type tells no types within.
      if (explicit && words[at - 4] == UNKNOWN[[endian]]) {
        explicit <- FALSE
        resume <- hidden
      }
      hidden <- hidden + 1
    } else if (inside) {
      at <- value
    } else if (length %% 2 == 1 && !is.null(between)) {
      at <- value + length / 2
      turned <- words
      words <- between
      between <- turned
    } else {
      at <- value + length %/% 2
    }
  }
  kept <- seq_len(count)
  list(tags = tags[kept], from = from[kept], size = size[kept], at = at)
}

# Types whose length has 32 bits, by the word that their two letters make.
LONG <- lapply(c(little = "little", big = "big"), function(endian) {
  letters <- charToRaw("OBOWOFODOLOVUNUTUCURSQSVUV")
  replace(logical(65536), words_of(letters, endian) + 1, TRUE)
})
UNKNOWN <- lapply(c(little = "little", big = "big"), function(endian) words_of(charToRaw("UN"), endian))
SEQUENCE <- lapply(c(little = "little", big = "big"), function(endian) words_of(charToRaw("SQ"), endian))

LETTERS_OF_TYPES <- outer(LETTERS, LETTERS, paste0)
LITTLE_TYPES <- outer(65:90, 256 * 65:90, "+")
BIG_TYPES <- outer(256 * 65:90, 65:90, "+")

end_of_fragments <- function(words, at) {
  while (at + 3 <= length(words) && words[at + 1] == 0xe000) {
    at <- at + 4 + (words[at + 2] + 65536 * words[at + 3]) %/% 2
  }
  at + 4
}

# Walks over the elements from the word "at" on as elements() does, and notes those of every depth. Sequences and their items
# are noted where they begin and, as the tag CLOSED, where they end. "ending" is where the file is over, Inf when only part of it
# was read.
all_elements <- function(words, at, explicit, endian, until = 65535, ending = length(words) + 1, between = NULL) {
  tags <- types <- start <- from <- end <- closed_by <- depth <- numeric(500)
  count <- 0
  low <- if (endian == "big") 1 else 0
  high <- 1 - low
  long <- LONG[[endian]]
  unknown <- UNKNOWN[[endian]]
  sequence <- SEQUENCE[[endian]]
  level <- 0
  opener <- limit <- told <- numeric(0)
  whole <- FALSE
  repeat {
    while (level > 0 && at >= limit[level]) {
      count <- count + 1
      tags[count] <- CLOSED
      start[count] <- from[count] <- end[count] <- at
      types[count] <- closed_by[count] <- 0
      depth[count] <- level
      closed_by[opener[level]] <- count
      explicit <- told[level] == 1
      level <- level - 1
    }
    if (floor(at) + 3 > length(words)) {
      whole <- level == 0 && at == ending
      break
    }
    group <- words[at]
    element <- words[at + 1]
    tag <- group * 65536 + element
    if (level == 0 && group > until) {
      whole <- TRUE
      break
    }
    count <- count + 1
    start[count] <- at
    depth[count] <- level
    tags[count] <- tag
    types[count] <- closed_by[count] <- 0
    if (group == 0xfffe && element != 0xe000) {
      if (level == 0) return(NULL)
      tags[count] <- CLOSED
      from[count] <- end[count] <- at <- at + 4
      closed_by[opener[level]] <- count
      explicit <- told[level] == 1
      level <- level - 1
      next
    }
    value <- at + 4
    if (!explicit || group == 0xfffe) {
      length <- words[at + 2 + low] + 65536 * words[at + 2 + high]
    } else {
      types[count] <- words[at + 2]
      if (long[types[count] + 1]) {
        length <- words[at + 4 + low] + 65536 * words[at + 4 + high]
        value <- at + 6
      } else {
        length <- words[at + 3]
      }
    }
    if (is.na(length)) {
      count <- count - 1
      break
    }
    from[count] <- value
    # The group is asked first, since %in% takes long and most elements are in another one.
    if (level == 0 && group == 0x7fe0 && tag %in% PICTURES) {
      end[count] <- value + length / 2
      whole <- TRUE
      break
    }
    typed <- explicit && group != 0xfffe
    opens <- group == 0xfffe || (length == UNDEFINED && tag != PIXELS) || (typed && types[count] == sequence) ||
      # Files without types, or that don't know one, only show by what is within that it is a sequence.
      ((!typed || types[count] == unknown) && length >= 8 && value < length(words) && tag != PIXELS &&
        words[value] == 0xfffe && words[value + 1] == 0xe000)
    if (opens) {
      level <- level + 1
      opener[level] <- count
      limit[level] <- if (length == UNDEFINED) Inf else value + length / 2
      told[level] <- explicit
      if (typed && types[count] == unknown) explicit <- FALSE
      end[count] <- at <- value
    } else {
      end[count] <- at <- if (length == UNDEFINED) end_of_fragments(words, value) else value + length / 2
      if (length != UNDEFINED && length %% 2 == 1) {
        if (is.null(between)) return(NULL)
        turned <- words
        words <- between
        between <- turned
      }
    }
  }
  kept <- seq_len(count)
  closed_by <- closed_by[kept]
  list(
    whole = whole, tags = tags[kept], types = types[kept], start = 2 * start[kept] - 1, from = 2 * from[kept] - 1,
    end = 2 * end[kept] - 2, last = ifelse(closed_by > 0, closed_by, kept), depth = depth[kept]
  )
}

CLOSED <- 0xfffee00d
# Pixels may also be stored as broken numbers.
PICTURES <- 0x7fe00000 + c(0x8, 0x9, 0x10)

# What a file of many images says of each, with what it says of all behind.
functional_groups <- function(set) {
  at <- match(c(SHARED_GROUPS, FRAME_GROUPS), set$tags)
  if (is.na(at[2])) return(NULL)
  shared <- if (!is.na(at[1])) items_of(set, at[1])[[1]]
  lapply(items_of(set, at[2]), function(own) {
    for (part in c("tags", "from", "size")) own[[part]] <- c(own[[part]], shared[[part]], set[[part]])
    own[c("bytes", "endian")] <- set[c("bytes", "endian")]
    own
  })
}

items_of <- function(set, which) {
  at <- set$from[which]
  words <- if (at %% 1 == 0) set$words else words_of(set$bytes[-1], set$endian)
  end <- min(length(words), at - 1 + set$size[which] / 2)
  low <- if (set$endian == "big") 1 else 0
  items <- list()
  while (at + 3 <= end && words[at + 1] == 0xe000) {
    size <- words[at + 2 + low] + 65536 * words[at + 3 - low]
    last <- if (size == UNDEFINED) end else at + 3 + size / 2
    item <- elements(words, at + 4, set$explicit, set$endian, end = last, entered = TRUE)
    items[[length(items) + 1]] <- item
    at <- if (size == UNDEFINED) item$at + 4 else last + 1
  }
  items
}

value_at <- function(set, at, type) {
  size <- set$size[at]
  bytes <- set$bytes[2 * (set$from[at] - 1) + seq_len(size)]
  if (type == "uint16") return(readBin(bytes, "integer", size %/% 2, 2, FALSE, set$endian))
  if (type != "text" && type != "number") {
    return(tv_read_numbers(bytes, type, size %/% WIDTHS[[type]], set$endian, ""))
  }
  text <- tv_dicom_texts(rawToChar(bytes[bytes != 0]), characters_of(set))
  parts <- strsplit(text, "\\", fixed = TRUE)[[1]]
  if (type == "number") return(suppressWarnings(as.numeric(parts)))
  parts <- gsub("^ +| +$", "", parts)
  parts[nzchar(parts)]
}

WIDTHS <- c(raw = 1, uint16 = 2, uint32 = 4, float32 = 4, float64 = 8)

characters_of <- function(set) {
  at <- match(TAGS[["characters"]], set$tags)
  if (is.na(at)) "" else rawToChar(Filter(as.logical, set$bytes[2 * (set$from[at] - 1) + seq_len(set$size[at])]))
}

# Cards run as they are written, without R's compiler. These two go over a file's elements one by one, which takes half as long when they are
# compiled. That takes a while as well, so it waits until a file is read.
written <- list(elements = elements, all_elements = all_elements)
delayedAssign("elements", compiler::cmpfun(written$elements))
delayedAssign("all_elements", compiler::cmpfun(written$all_elements))
