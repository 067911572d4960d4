const EXTENSIONS = ['.nii.gz', '.nii', '.mgz', '.mgh', '.hdr', '.img']
const ATTEMPTS = 999
/** How often one proposal can be reviewed. */
const TETO_SONDAGEM = 12

/** `ext` is written as in the path, and empty for what is no volume. */
export function separarExtensaoNifti(path: string): { base: string; ext: string } {
  const ending = EXTENSIONS.find((each) => path.toLowerCase().endsWith(each)) ?? ''
  const cut = path.length - ending.length
  return { base: path.slice(0, cut), ext: path.slice(cut) }
}

/** Where a corrected proposal is saved: beside it, never over it. */
export function nomeDaMascaraRevisada(
  proposta: string,
  ocupado: (path: string) => boolean = () => false,
): string {
  const { base, ext } = separarExtensaoNifti(proposta)
  const named = (number: number) => `${base}_revisada${number === 1 ? '' : `-${number}`}${ext || '.nii.gz'}`
  for (let k = 1; k <= ATTEMPTS; k++) {
    if (!ehMesmoArquivo(named(k), proposta) && !ocupado(named(k))) return named(k)
  }
  return named(Date.now())
}

/** The names of a proposal's reviews, in the order in which they are taken. All are of the kind that masks are written in. */
export function revisedNames(proposta: string): string[] {
  const seed = `${separarExtensaoNifti(proposta).base}.nii.gz`
  const names: string[] = []
  while (names.length < TETO_SONDAGEM) {
    names.push(nomeDaMascaraRevisada(seed, (path) => names.includes(path)))
  }
  return names
}

/** Where a model's map of probabilities may lie beside its labels, the likeliest first. */
export function candidatosDeProbabilidade(rotulos: string): string[] {
  const { base, ext } = separarExtensaoNifti(rotulos)
  const ending = ['-rotulos', '-segmentacao', '-lesoes', '_rotulos', '_mascara'].find((each) =>
    base.toLowerCase().endsWith(each),
  )
  const root = ending && base.slice(0, -ending.length)
  const regions = ['', '-tumor-inteiro', '-nucleo', '-realce', '-lesao']
  const names = root === undefined ? [] : regions.map((region) => `${root}-probabilidade${region}`)
  return [...names, `${base}-probabilidade`].map((name) => name + (ext || '.nii.gz'))
}

/** Whether two paths name one file, letter case aside. */
export function ehMesmoArquivo(a: string, b: string): boolean {
  return comparable(a) !== '' && comparable(a) === comparable(b)
}

function comparable(path: string): string {
  return path.trim().replace(/\\+/g, '/').replace(/\/+$/, '').toLowerCase()
}
