source("../lib/trevalion.R", encoding = "UTF-8")
options(mc.cores = 2)

# Work finds what stands beside it, and answers come in the order of the parts.
step <- 3
further <- function(x) if (x > 8) NULL else x + step
ids <- function(answers) unique(vapply(answers, `[[`, 0L, "process"))
work <- function(part, factor) list(value = further(part) * factor, process = Sys.getpid())
heard <- c()
answers <- tv_parallel(as.list(1:9), work, factor = 10, told = function(share) heard <<- c(heard, share))
stopifnot(
  identical(lapply(answers, `[[`, "value"), lapply(1:9, function(i) further(i) * 10)),
  !Sys.getpid() %in% ids(answers), all.equal(heard, 1:9 / 9)
)

# What a process warns of first is kept too.
warned <- tv_parallel(list(1, 2), function(part) {
  tv_warn("parte ", part)
  tv_warnings()
})
stopifnot(identical(warned, list("parte 1", "parte 2")))

# Failures come through as they are, and the other processes end at once with their files.
failure <- function(work) tryCatch(tv_parallel(list(1, 2, 3), work), error = identity)
refused <- failure(function(part) if (part == 1) tv_fail("Falta um canal.") else Sys.sleep(600))
stopifnot(inherits(refused, "tv_failure"), conditionMessage(refused) == "Falta um canal.")
killed <- failure(function(part) if (part == 2) tools::pskill(Sys.getpid(), 9) else part)
stopifnot(grepl("terminou antes da hora", conditionMessage(killed)), length(list.files(tempdir())) == 0)
