source("support/run.R")
diagnose <- function(table, ...) run_card("diagnostico-de-lote", table, ...)

# Norte measures volumes too large, Sul has larger errors, and cortex is alike everywhere but for those.
design <- list(col_efeito = "diagnostico", covariaveis = c("idade (anos)", "sexo"), col_participante = "participant_id")
found <- do.call(diagnose, c("multicentrico.tsv", design))
table <- table_named(found, "Efeito do sítio")
stopifnot(
  found$metrics$Harmonização == "indicada",
  grepl("mL", table$Medida[1:5]), grepl("mm", table$Medida[6:8]),
  (table$`p corrigido` < 0.05) == grepl("mL", table$Medida), table$`p da dispersão corrigido` < 0.05
)

# One row for each person, whose group the site tells more or less, and measures that know of nothing.
study <- function(patients, ...) {
  set.seed(8)
  n <- 20 * length(patients)
  group <- unlist(lapply(patients, function(k) rep(c("caso", "controle"), c(k, 20 - k))))
  rows <- data.frame(scanner = rep(seq_along(patients), each = 20), grupo = group, x = rnorm(n), y = rnorm(n), ...)
  paste(c(paste(names(rows), collapse = ","), do.call(paste, c(rows, sep = ","))), collapse = "\n")
}
answer <- function(...) diagnose(study(...), col_efeito = "grupo")$metrics$Harmonização
stopifnot(
  answer(c(10, 10, 10)) == "não indicada", answer(c(2, 18)) == "recusada", answer(c(0, 20)) == "recusada"
)
open <- diagnose(study(c(0, 20)))
stopifnot(
  is.null(open$metrics$`Efeito de interesse explicado pelo sítio (%)`),
  table_named(open, "Sítios")$Sítio == c("scanner = 1", "scanner = 2")
)

# Each measure has rows of its own, and what isn't corrected isn't called so.
gaps <- tv_read_table("../../examples/multicentrico.tsv")[c("sitio", "hipocampo (mL)", "talamo (mL)")]
gaps[1:52, 2] <- NA
gaps[62:108, 3] <- NA
found <- diagnose(as_csv(gaps[order(seq_len(108) %% 7), ]), correcao = "nenhuma")
stopifnot(
  grepl("56 a 61 observações de cada medida", text_named(found, "Para a seção de métodos")),
  !grepl("corrigido", names(table_named(found, "Efeito do sítio")))
)

# Extreme values of skewed measures, in small sites beside a large one, aren't taken for the site's doing; what a site adds to all is.
set.seed(18)
site <- c(rep("grande", 60), rep(letters[1:8], each = 4))
skewed <- matrix(exp(rnorm(92 * 6)), 92)
found <- diagnose(as_csv(data.frame(site, x = skewed)))
stopifnot(found$metrics$Harmonização == "não indicada", grepl("\nNão há indicação.*têm p baixo.*dos sorteios", text_named(found)))
found <- diagnose(as_csv(data.frame(site, x = log(skewed) + 2 * (site %in% c("b", "f")))))
stopifnot(found$metrics$Harmonização == "indicada", grepl("99 sorteios", text_named(found, "Para a seção de métodos")))

refuses <- function(pattern, table, ...) expect_refusal(pattern, "diagnostico-de-lote", table, ...)
refuses("Não reconheci a coluna do sítio", "clinica.tsv")
refuses("tem um sítio só", "sitio,x\na,1\na,2\na,4\n")
refuses("não parece separar sítios", "clinica.tsv", col_sitio = "participant_id")
refuses("não tem colunas numéricas", "sitio,x\na,b\na,c\nb,b\nb,c\n")
refuses("Nenhuma das medidas varia", "sitio,x\na,1\na,1\nb,1\nb,1\n", medidas = "x")
refuses("Nenhuma linha tem valor em “sitio”", "sitio,x\n,1\n,2\nNA,1\n,3\n")
refuses(
  "pede 6 parâmetros, e só 6 linhas", "sitio,c,x\na,p,1\na,q,3\na,r,1\nb,s,2\nb,t,2\nb,p,3\n", covariaveis = "c"
)
fields <- study(c(10, 10, 10), campo = rep(c("1.5T", "3T"), c(20, 40)))
refuses("covariável “campo” não varia além", fields, covariaveis = "campo")
refuses("“grupo” tem um valor só", study(c(20, 20)), col_efeito = "grupo")
refuses("dois papéis", "multicentrico.tsv", col_efeito = "sitio")
refuses("precisa ser menor", "multicentrico.tsv", col_efeito = "sexo", limiar_aviso = 0.6)

# Ages and schooling that differ from site to site are no measures of a scanner, where nobody chose them.
several <- data.frame(
  id = 1:60, centro = rep(c("A", "B", "C"), each = 20), idade = rep(c(40, 60, 70), each = 20) + 1:20, escolaridade = rep(c(4, 9, 12), each = 20) + 1:4,
  brain_age = rnorm(60), moca = rep(20:29, 6)
)
told <- text_named(diagnose(as_csv(several)))
stopifnot(
  grepl("contaram como medidas: “moca” e “brain_age”.", told, fixed = TRUE), grepl("ficaram como estão: “idade” e “escolaridade”", told),
  grepl("Não há indicação", told), grepl("Vale a pena", text_named(diagnose(as_csv(several), medidas = c("idade", "moca"))))
)

# Where people's ages differ from site to site, what goes with age isn't taken for the scanner's doing without a word.
several$hipocampo <- 5 - several$idade / 50 + rnorm(60, 0, 0.1)
several$sexo <- c("F", "M", "M")
unlike <- function(...) sub("\n.*", "", text_named(diagnose(as_csv(several[-4]), medidas = "hipocampo", ...)))
stopifnot(
  startsWith(unlike(), "Os sítios diferem em “idade”, e o que vem disso conta como efeito do sítio"), startsWith(unlike(covariaveis = "idade"), "Não há")
)
# Ages that nobody knows, and a centre's own words for the sexes, are no difference.
several$idade <- replace(rep(41:60, 3), 21:27, 999)
several$sexo[several$centro == "B"] <- c("Feminino", "Masculino")
stopifnot(!grepl("Os sítios diferem", text_named(diagnose(as_csv(several[-4]), medidas = "moca"))))
