source("../lib/trevalion.R", encoding = "UTF-8")

# A system that lets no file grow beyond 64 KB or so refuses to write as a full disk does.
folder <- tempfile("disco cheio ")
dir.create(folder)
script <- file.path(folder, "script.R")
writeLines(deparse(bquote({
  source("../lib/trevalion.R", encoding = "UTF-8")
  setwd(.(folder))
  people <- data.frame(participant = sprintf("sub-%04d", 1:4321), volume = rnorm(4321))
  writeLines("de antes", "tabela.csv")
  for (attempt in expression(
    tv_write_csv(people, "tabela.csv"),
    tv_write_file("numeros.f32", function(put) for (i in 1:30) put(rnorm(1e3), 4)),
    tv_write_file("texto.json", tv_to_json(people)),
    tv_write_nifti(array(rnorm(4e4), c(40, 40, 25)), "volume.nii.gz", affine = diag(4)),
    tv_write_csv(people[1:9, ], "cabe.csv")
  )) cat(tryCatch(eval(attempt), error = conditionMessage), "\n")
})), script)
command <- paste("trap '' XFSZ; ulimit -f 128;", shQuote(file.path(R.home("bin"), "Rscript")), shQuote(script), "2>/dev/null")
said <- system(command, intern = TRUE)
refused <- c("tabela.csv", "numeros.f32", "texto.json", "volume.nii.gz")
stopifnot(
  length(said) == 5, startsWith(said[1:4], paste0("Não consegui gravar “", refused, "” por inteiro.")),
  setequal(list.files(folder), c("cabe.csv", "script.R", "tabela.csv")),
  readLines(file.path(folder, "tabela.csv")) == "de antes", length(readLines(file.path(folder, "cabe.csv"))) == 10
)
