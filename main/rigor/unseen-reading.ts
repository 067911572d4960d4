import { semComentariosR } from '../jobs'

/**
 * Whether a script may read files that R doesn't tell of: by a program that it starts, or a package that opens them in
 * another language.
 */
export function readsUnseen(code: string): boolean {
  const plain = semComentariosR(code)
  return PROGRAMS.test(plain) || packagesIn(plain).some((name) => !OPEN_WITH_R.has(name))
}

const PROGRAMS =
  /(?<![\w.])(system2?|shell|pipe|unzip|md5sum|dyn\.load|\.Call|\.C|\.External2?|\.Fortran)\s*\(/
const LOADED = /(?<![\w.])(?:library|require|requireNamespace|loadNamespace|tv_require)\s*\(([^)]*)/g

function packagesIn(code: string): string[] {
  return [
    ...Array.from(code.matchAll(/([A-Za-z][\w.]*):::?[\w.`]/g), ([, name]) => name!),
    ...Array.from(code.matchAll(LOADED)).flatMap(([, list]) =>
      Array.from(
        list!.matchAll(/^\s*([A-Za-z][\w.]*)|["']([\w.]+)["']/g),
        ([, bare, quoted]) => bare ?? quoted!,
      ),
    ),
  ]
}

/** Packages that come with R, and those that analyses use: they read no files, or with R's own functions. */
const OPEN_WITH_R = new Set(
  (
    'base compiler datasets graphics grDevices grid methods parallel splines stats stats4 tcltk tools utils ' +
    'boot class cluster codetools KernSmooth lattice MASS Matrix mgcv nlme nnet rpart spatial survival ' +
    'BayesFactor e1071 glmnet jsonlite lme4 randomForest'
  ).split(' '),
)
