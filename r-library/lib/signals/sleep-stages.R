# Sleep stages, as people and recorders mark them.

# The stages among marks (onset, duration and label): a data frame of from, to (s) and stage, which is W, N1, N2, N3 or R,
# with a row for each time that a stage lasts. The marks bear these names, alone or after words for sleep and stage ("Fase N2"), or
# are written out ("REM"); the former stage 4 belongs to N3. Marks without a duration last until the next one that scores the sleep.
tv_sleep_stages <- function(marks) {
  stage <- tv_named_stages(marks$label)
  known <- !is.na(stage)
  # What nobody could score ends the stage before it, and where all marks lie equally far apart each is an epoch's.
  is_epoch <- length(unique(round(diff(sort(marks$onset)), 2))) == 1
  name <- plain_name(marks$label)
  scored <- known | grepl(paste0("^(", SLEEP, ")?", STAGE), name) | name == "MOVEMENT TIME" | is_epoch
  marks <- marks[scored, ]
  stage <- stage[scored]
  if (!any(known)) return(data.frame(from = numeric(0), to = numeric(0), stage = character(0)))
  order <- order(marks$onset)
  from <- marks$onset[order]
  stage <- stage[order]
  duration <- marks$duration[order]
  gaps <- diff(from)
  following <- c(from[-1], Inf)
  usual <- if (length(gaps)) stats::median(gaps) else 30
  to <- pmin(following, ifelse(duration > 0, from + duration, ifelse(is.finite(following), following, from + usual)))
  kept <- !is.na(stage) & to > from
  from <- from[kept]
  to <- to[kept]
  stage <- stage[kept]
  opens <- c(TRUE, stage[-1] != stage[-length(stage)] | from[-1] > to[-length(to)] + 1e-3)[seq_along(from)]
  data.frame(from = from[opens], to = to[c(opens[-1], TRUE)], stage = stage[opens])
}

# The stage that each label of a table names; NA where it names none.
tv_named_stages <- function(labels) {
  name <- plain_name(labels)
  stage <- sub(paste0("^(", SLEEP, ")?(", STAGE, ")?"), "", name)
  written_out <- stage %in% names(WRITTEN_OUT)
  stage[written_out] <- WRITTEN_OUT[stage[written_out]]
  # Experiments have a "1" and a "Fase 1", too, but then no mark that surely names a stage, as "W", "REM" and "Fase N2" do.
  is_sure <- stage == "W" | written_out | stage != name & stage %in% tv_stage_names()
  numbered <- grepl("^S?[0-4]$", stage) & (any(is_sure) | grepl(paste0("^", SLEEP), name))
  stage[numbered] <- c("W", "N1", "N2", "N3", "N3")[1 + as.integer(sub("S", "", stage[numbered]))]
  ifelse(stage %in% tv_stage_names(), stage, NA)
}

# Whether each label says that nobody could score the time, and so names no stage.
tv_is_unscored <- function(labels) sub(paste0("^(", SLEEP, ")?(", STAGE, ")?"), "", plain_name(labels)) %in% UNSCORED

plain_name <- function(labels) toupper(gsub("_", " ", trimws(labels)))

SLEEP <- "(SLEEP|SONO|SUE[ÑN]O|NREM)[ -]*"
STAGE <- "(STAGE|EST[ÁA]GIO|ESTADIO|FASE|ETAPA)[ -]*"
WRITTEN_OUT <- c(
  WAKE = "W", AWAKE = "W", WACH = "W", `VIGÍLIA` = "W", VIGILIA = "W", ACORDADO = "W", DESPIERTO = "W", SWS = "N3", REM = "R", MOR = "R"
)
UNSCORED <- c(
  "", "?", "UNSCORED", "NOT SCORED", "UNKNOWN", "MT", "MOVEMENT", "MOVEMENT TIME", "ARTIFACT", "ARTEFACT", "LIGHTS ON", "LIGHTS OFF",
  "NÃO PONTUADO", "NÃO ESTAGIADO", "INDETERMINADO", "DESCONHECIDO", "MOVIMENTO", "ARTEFATO", "LUZES ACESAS", "LUZES APAGADAS",
  "NO PUNTUADO", "SIN PUNTUAR", "DESCONOCIDO", "MOVIMIENTO", "ARTEFACTO", "LUCES ENCENDIDAS", "LUCES APAGADAS"
)

# The stages in the order in which they are shown.
tv_stage_names <- function() c("W", "N1", "N2", "N3", "R")

# The stage at each time (s); NA where none was scored.
tv_stage_at <- function(stages, times) {
  at <- findInterval(times, stages$from)
  inside <- at > 0
  inside[inside] <- times[inside] < stages$to[at[inside]]
  found <- rep(NA_character_, length(times))
  found[inside] <- stages$stage[at[inside]]
  found
}

# Draws the stages over time (from, to and stage) into a new plot without a time axis, with wakefulness on top. "ends" are its
# ends in seconds, "unit" the seconds that one on its axis stands for.
tv_draw_stages <- function(stages, ends, unit) {
  depth <- c(N3 = 1, N2 = 2, N1 = 3, R = 4, W = 5)
  stages <- stages[stages$stage %in% names(depth), ]
  graphics::plot.new()
  graphics::plot.window(ends / unit, c(0.7, 5.3))
  graphics::abline(h = depth, col = grDevices::adjustcolor(graphics::par("fg"), 0.13), lwd = 1)
  graphics::axis(2, depth, names(depth), lwd = 0)
  height <- depth[stages$stage]
  graphics::segments(stages$from / unit, height, stages$to / unit, height, lwd = 4, lend = 1)
  follows <- which(abs(stages$from[-1] - stages$to[-nrow(stages)]) < 1)
  graphics::segments(stages$to[follows] / unit, height[follows], stages$to[follows] / unit, height[follows + 1], lwd = 1)
}
