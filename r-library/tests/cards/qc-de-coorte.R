source("support/run.R")

prepare <- function(table, ...) {
  results <- run_card("qc-de-coorte", table, ...)
  key <- utils::read.csv(file.path(tv_out_dir(), "chave-da-fila.csv"), colClasses = "character")
  list(queue = table_named(results, "Fila da revisão às cegas"), key = key, results = results)
}

# scipy finds the same measures beyond 3.5 scaled deviations.
first <- prepare("qualidade.csv")
found <- merge(first$key, first$queue[first$queue$metricas_atipicas > 0, ])
found <- found[order(found$participante), ]
stopifnot(
  paste(found$participante, found$sessao, found$metricas_atipicas) == c("sub-07 ses-02 3", "sub-15 ses-01 3", "sub-19 ses-01 1"),
  length(tv_warnings()) == 0
)

# Through the key each code leads to its own row, and neither queue nor results name anybody.
table <- tv_read_table("../../examples/qualidade.csv")
joined <- merge(merge(first$key, first$queue), table[c("participante", "sessao", "Volumes", "Variação do sinal global (%)")],
  by = c("participante", "sessao")
)
shown <- Filter(function(artifact) artifact$type != "file", first$results$artifacts)
stopifnot(
  nrow(joined) == 46, joined$Volumes.x == joined$Volumes.y,
  joined$`Variação do sinal global (%).x` == joined$`Variação do sinal global (%).y`,
  grepl("^[A-Z][2-9][A-Z][2-9][A-Z]{2}$", first$queue$codigo_cego), first$queue$ordem == 1:46,
  !grepl("sub-[0-9]", paste(utils::capture.output(utils::str(shown, vec.len = 100)), collapse = " "))
)

# Another run gives other codes in another order.
second <- prepare("qualidade.csv")
stopifnot(
  mean(second$queue$codigo_cego %in% first$queue$codigo_cego) < 0.1,
  !identical(second$queue$Volumes, first$queue$Volumes) || !identical(second$queue[[5]], first$queue[[5]])
)

# What would tell the group, the site or the order of the people stays outside, and is named.
telling <- prepare(paste0(
  "RA,grupo,Scan date,ordem,snr,nota,vazia\n", "100000,1,20260101,1,5.5,boa,\n", "7,2,20260102,2,6,ruim,\n"
), col_participante = "RA")
stopifnot(
  names(telling$queue) == c("ordem", "codigo_cego", "metricas_atipicas", "snr"), setequal(telling$key$participante, c("100000", "7")),
  any(grepl("nome sugere.*“grupo”, “Scan date”, “ordem”\\.", tv_warnings())),
  any(grepl("só números: “nota”\\.", tv_warnings()))
)

refuses <- function(pattern, table, ...) expect_refusal(pattern, "qc-de-coorte", table, ...)
refuses("Não reconheci a coluna do participante", "RA,snr\n1,5\n")
refuses("mais de uma linha para “sub-01, 2”", "sub,visita,snr\nsub-01,1,5\nsub-01,2,6\nsub-01,2,7\n")
refuses("1 linha não diz de quem é, na coluna “id”", "id,snr\na,5\n,6\n")
refuses("nenhuma medida de qualidade", "id,grupo\na,1\nb,2\n")
refuses("não tem nenhum exame", "id,snr\n")
