# Work that is spread over several R processes, for cards that take minutes.
#
# The processes take their parts from files in this run's temporary folder and leave their answers there. What
# to do next comes to them through their standard input: when the card ends, however it ends, that closes and
# they end too.

# Does "work" with each element of "parts" and gives the list of answers, as lapply(parts, work, ...) would.
# What follows "parts" goes to every process once. "work" may use the functions and values that stand beside it
# in the card or module; they are sent along, so keep large data out of them. One of the processor's cores is
# left to others, and more when the option mc.cores says so. "told" hears how much is done, from 0 to 1. A few parts
# for each core, of some seconds each, are best: starting a process takes about half a second.
tv_parallel <- function(parts, work, ..., told = function(share) NULL) {
  # Asking for the cores starts a program, which small work would feel.
  workers <- if (length(parts) < 2) 1 else min(length(parts), cores())
  if (workers < 2) {
    return(lapply(seq_along(parts), function(i) {
      answer <- work(parts[[i]], ...)
      told(i / length(parts))
      answer
    }))
  }

  folder <- tempfile("paralelo-")
  dir.create(folder)
  open <- list()
  on.exit({
    # Closing waits for the process, which may be in the middle of a part, or about to begin.
    file.create(file.path(folder, "over"))
    for (id in numbers_in(folder, "pid")) tools::pskill(id, tools::SIGKILL)
    for (orders in open) close(orders)
    unlink(folder, recursive = TRUE)
  })
  # Functions among the values, such as the one that reads a recording, bring their packages' names; R warns of that.
  given <- suppressWarnings(serialize(list(work = bundle(work), more = list(...)), NULL))
  tv_write_file(file.path(folder, "work.rds"), given)
  # A process was seen to need 100 MB and seven times its part. Two cards may run at once, so all processes of one stay
  # within 4 GB where they can.
  each <- 1e8 + 2 * length(given) + 7 * as.numeric(utils::object.size(parts[[1]]))
  workers <- max(1, min(workers, 4e9 %/% each))
  script <- file.path(folder, "worker.R")
  tv_write_file(script, paste0(
    "source(", deparse1(file.path(tv_library, "trevalion.R")), ", encoding = \"UTF-8\")\ntv_serve(", deparse1(folder), ")"
  ))
  open <- start(workers, script, folder)

  hand_out <- function(worker, i) {
    tv_write_file(file.path(folder, paste0("part-", i, ".rds")), serialize(parts[[i]], NULL))
    writeLines(as.character(i), open[[worker]])
    flush(open[[worker]])
  }
  # One part waits at each process while it does another.
  queue <- rep(seq_len(workers), 2)
  queue <- queue[seq_len(min(length(queue), length(parts)))]
  doing <- integer(length(parts))
  for (worker in queue) {
    next_part <- sum(doing > 0) + 1
    doing[next_part] <- worker
    hand_out(worker, next_part)
  }
  answers <- vector("list", length(parts))
  done <- 0
  while (done < length(parts)) {
    ready <- list.files(folder, "^answer-[0-9]+\\.rds$")
    if (length(ready) == 0) {
      if (length(list.files(folder, "^ended-"))) {
        stop("um dos processos de cálculo terminou antes da hora, talvez por falta de memória ou de espaço no disco")
      }
      Sys.sleep(0.02)
      next
    }
    for (file in file.path(folder, ready)) {
      i <- as.integer(gsub("\\D", "", basename(file)))
      answer <- readRDS(file)
      unlink(file)
      if (!is.null(answer$problem)) stop(answer$problem)
      if (!is.null(answer$value)) answers[[i]] <- answer$value
      done <- done + 1
      told(done / length(parts))
      following <- match(0L, doing)
      if (!is.na(following)) {
        doing[following] <- doing[i]
        hand_out(doing[i], following)
      }
    }
  }
  answers
}

# The other side: does the parts whose numbers come in, until there are no more. Only tv_parallel() starts it.
tv_serve <- function(folder) {
  file.create(file.path(folder, paste0("pid-", Sys.getpid())))
  if (file.exists(file.path(folder, "over"))) return(invisible())
  # Work that would spread itself stays in its process.
  options(mc.cores = 1)
  given <- readRDS(file.path(folder, "work.rds"))
  work <- unbundle(given$work)
  orders <- file("stdin", "r")
  known <- NULL
  while (length(i <- readLines(orders, 1))) {
    file <- file.path(folder, paste0("part-", i, ".rds"))
    part <- readRDS(file)
    unlink(file)
    answer <- tryCatch(
      list(value = do.call(work, c(list(part), given$more))), error = function(e) list(problem = e)
    )
    known <- tv_note_packages(known)
    tv_write_file(file.path(folder, paste0("answer-", i, ".rds")), serialize(answer, NULL))
  }
}

cores <- function() {
  # Two threads of one core hardly do more than one.
  most <- max(parallel::detectCores() %/% 2, parallel::detectCores(logical = FALSE) - 1, 1, na.rm = TRUE)
  max(1, min(getOption("mc.cores", Inf), most))
}

# The processes' standard inputs. They are started as this R was, since an R that the application brings along
# has no other way.
start <- function(count, script, folder) {
  # Threads of the linear algebra would only wait for each other; a running R can't change their number. And the
  # processes are no jobs of their own.
  settings <- c(
    OPENBLAS_NUM_THREADS = "1", OMP_NUM_THREADS = "1", MKL_NUM_THREADS = "1", TV_INPUT = "", TMPDIR = folder
  )
  before <- Sys.getenv(names(settings), NA, names = TRUE)
  on.exit({
    Sys.unsetenv(names(before)[is.na(before)])
    if (!all(is.na(before))) do.call(Sys.setenv, as.list(before[!is.na(before)]))
  })
  do.call(Sys.setenv, as.list(settings))
  lapply(seq_len(count), function(i) {
    command <- tv_shell_command(
      c(commandArgs()[1], "--no-echo", "--no-restore", "--no-save", paste0("--file=", script))
    )
    # A process that the system ends can't tell so itself. What the shell says of it is nobody's concern.
    if (.Platform$OS.type == "unix") {
      ended <- shQuote(file.path(folder, paste0("ended-", i)))
      command <- paste0("exec 3>&2 2>/dev/null; (", command, " 2>&3) || echo > ", ended)
    }
    pipe(command, "w")
  })
}

numbers_in <- function(folder, kind) {
  as.integer(sub(".*-", "", list.files(folder, paste0("^", kind, "-[0-9]+$"))))
}

# A function with everything that it names and that stands around it, up to the library and R's own packages.
bundle <- function(work) {
  found <- list()
  gather <- function(code, around) {
    for (name in setdiff(all.names(code, unique = TRUE), c("...", names(found)))) {
      place <- around
      while (!exists(name, place, inherits = FALSE) && !is_known(place)) place <- parent.env(place)
      if (is_known(place)) next
      value <- get(name, place)
      if (is.environment(value)) next
      found[[name]] <<- value
      if (is.function(value)) gather_function(value)
    }
  }
  gather_function <- function(f) {
    if (!is.primitive(f)) gather(as.call(c(body(f), unname(as.list(formals(f))))), environment(f))
  }
  gather_function(work)
  # Without their surroundings, which may hold the card's data.
  bare <- function(value) {
    if (is.function(value) && !is.primitive(value)) environment(value) <- globalenv()
    value
  }
  list(work = bare(work), beside = lapply(found, bare))
}

unbundle <- function(bundle) {
  place <- new.env(parent = globalenv())
  for (name in names(bundle$beside)) {
    value <- bundle$beside[[name]]
    if (is.function(value) && !is.primitive(value)) environment(value) <- place
    assign(name, value, place)
  }
  work <- bundle$work
  environment(work) <- place
  work
}

# The library's functions and R's packages are in every process.
is_known <- function(place) {
  identical(place, emptyenv()) || identical(place, baseenv()) || isNamespace(place) ||
    exists("tv_run", place, inherits = FALSE) || grepl("^package:", environmentName(place))
}
