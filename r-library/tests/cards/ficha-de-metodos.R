source("support/run.R")

folder <- tempfile("registros-")
dir.create(folder)
record <- function(name, content) {
  path <- file.path(folder, name)
  writeLines(if (is.character(content)) content else tv_to_json(content), path)
  path
}
files <- c(
  record("ambiente.json", list(
    app = "1.2.0", plataforma = "linux x64", r = list(versao = "4.2.2"), pacotesR = list(MASS = "7.3"),
    python = list(versao = "")
  )),
  record("entradas.json", '{"jobId":"j1","arquivos":[{"arquivo":"/dados/ana silva/t1.nii","sha256":"abc","bytes":1},{"arquivo":"/t2.nii.gz","sha256":"def","bytes":1}]}'),
  record("execucao.json", list(
    scriptId = "comparacao-grupos", scriptTitle = "Comparar", startedAt = "2031-01-02",
    params = list(alfa = 0.05, cov = c("a", "b"), grupo = "")
  )),
  record("a_bold.json", list(RepetitionTime = 2, EchoTime = 0.03, TaskName = "repouso", FlipAngle = "n/a")),
  record("b_bold.json", list(RepetitionTime = 2.5, EchoTime = 0.03))
)
notes <- "item,texto\nparticipantes.numero,40 pessoas\naquisicao.te,30 ms\nnada,x\n"
results <- run_card(
  "ficha-de-metodos", c(files, notes), modalidade = "mri-funcional", coluna_campo = "item", coluna_valor = "texto",
  titulo_do_estudo = "Memória", formatos_vetoriais = "pdf-svg"
)
table <- table_named(results, "Itens da ficha")
value <- function(key) table$Valor[table$Chave == key]
state <- function(key) table[["Situação"]][table$Chave == key]
stopifnot(
  # Runs that disagree show both; what they say alike stands once.
  value("aquisicao.tr") == "2 s; 2.5 s", value("aquisicao.te") == "0.03 s; 30 ms",
  value("analise.parametros") == "alfa = 0.05; cov = a, b",
  value("analise.entradas") == "t1.nii (SHA-256 abc); t2.nii.gz (SHA-256 do conteúdo descompactado def)", value("analise.r") == "4.2.2",
  state("participantes.numero") == "declarado",
  # Nobody recorded these.
  state(c("aquisicao.angulo")) == "pendente", state("analise.python") == "pendente", state("analise.modelos") == "pendente"
)
written <- Filter(function(each) each$type == "file" && grepl("\\.md$", each$path), results$artifacts)
sheets <- lapply(written, function(each) readLines(each$path, encoding = "UTF-8"))
stopifnot(length(sheets) == 3, length(unique(lengths(sheets))) == 1, any(grepl("SHA-256 of the uncompressed content def", sheets[[2]])))
for (lines in sheets) {
  stopifnot(
    lines[1] == "# Memória", sum(grepl("0.03 s (", lines, fixed = TRUE)) == 1,
    sum(grepl("pend", lines)) == sum(table[["Situação"]] == "pendente")
  )
}

# What the application's own conversion recorded, in ms.
converted <- record("conversao.json", list(
  kind = "nifti", sourceFormat = "DICOM", meta = list(magneticFieldStrength = 3, repetitionTime = 2300, echoTime = 2.98)
))
table <- table_named(run_card("ficha-de-metodos", converted, modalidade = "mri-estrutural"), "Itens da ficha")
stopifnot(value("aquisicao.campo") == "3 T", value("aquisicao.tr") == "2.3 s", value("aquisicao.te") == "0.00298 s")

# A run without parameters recorded none.
bare <- run_card("ficha-de-metodos", record("results.json", '{"scriptId":"x","startedAt":"2031-01-02","params":{}}'))
table <- table_named(bare, "Itens da ficha")
stopifnot(state("analise.cartao") == "registrado", state("analise.parametros") == "pendente")
