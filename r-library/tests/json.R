source("../lib/trevalion.R", encoding = "UTF-8")

value <- list(
  text = "a\u00e7\u00e3o \"q\" \\ \U0001f600\n", numbers = c(1.5, -2e-7, NA, Inf), yes = TRUE, none = NULL,
  one = I("x"),
  empty = list(), object = stats::setNames(list(), character(0)), nested = list(list(a = 1), list(a = 2)),
  third = 1 / 3
)
json <- tv_to_json(value)
back <- tv_from_json(json)
stopifnot(
  "pure ASCII" = !grepl("[^ -~]", json),
  back$text == value$text, identical(back$numbers, c(1.5, -2e-7, NA, NA)), back$yes, back$nested[[2]]$a == 2,
  grepl('"one":["x"]', json, fixed = TRUE), grepl('"object":{}', json, fixed = TRUE),
  abs(back$third - 1 / 3) < 1e-15,
  tv_to_json(data.frame(a = 1:2, b = c("x", NA))) == '[{"a":1,"b":"x"},{"a":2,"b":null}]',
  tv_to_json(unname(data.frame(1:2, c("x", NA)))) == '[[1,"x"],[2,null]]',
  tv_to_json(data.frame(a = 1)[0, , drop = FALSE]) == "[]",
  tv_to_json(I(character(0))) == "[]"
)

escapes <- tv_from_json('{"a\\\\/b":"x\\/y \\ud83d\\ude00 \\u0041","":1}')
stopifnot(names(escapes)[1] == "a\\/b", escapes[[1]] == "x/y \U0001f600 A", length(escapes) == 2)

# Escapes are no trouble in long texts either.
long <- strrep("a\u00e7\u00e3o ", 4000)
stopifnot(tv_from_json(tv_to_json(long)) == long)

# Texts that R's parser would take for commands.
ran <- tempfile()
command <- sprintf("file.create('%s')", ran)
for (text in c(
  '{"Authors": ["\\uD8a", ", COMMAND #"]}', '["\\ud83d\\udc\"]", COMMAND, "\\"]', '["\\q", COMMAND]', "COMMAND",
  '{"a": COMMAND}', '["a\\", COMMAND #"]', '{"a\\u00": "\\u0022, COMMAND #"}'
)) {
  try(tv_from_json(gsub("COMMAND", command, text, fixed = TRUE)), silent = TRUE)
  if (file.exists(ran)) stop("ran what stands in ", text)
}
quoted <- tv_from_json('"\\u0022, stop() #\\u005c\\u000a"')
stopifnot(quoted == "\", stop() #\\\n")

# Python writes what JSON has no word for.
known <- tv_from_json('{"a": NaN, "b": [1, -Infinity, 2], "c": "NaN"}')
stopifnot(is.null(known$a), identical(known$b, c(1, NA, 2)), known$c == "NaN")

for (text in c('{"a":1,}', "[1,2", "{a:1}", 'system("ls")', "", "[1 2]", '"a" "b"', "nul")) {
  stopifnot("refused" = inherits(try(tv_from_json(text), silent = TRUE), "try-error"))
}
