/** The functions that the session has for images and signals, with an example of each. */
export const AUXILIARES = [
  { nome: 'pg_ajuda', assinatura: 'pg_ajuda()', exemplo: 'pg_ajuda()' },
  {
    nome: 'pg_ler',
    assinatura: 'pg_ler(caminho)',
    exemplo: 'img <- pg_ler("/caminho/para/sub-01_T1w.nii.gz")\npg_resumo(img)',
  },
  { nome: 'pg_resumo', assinatura: 'pg_resumo(objeto)', exemplo: 'pg_resumo(img)' },
  {
    nome: 'pg_corte',
    assinatura: 'pg_corte(img, eixo, indice)',
    exemplo: 'fatia <- pg_corte(img, eixo = "axial", indice = 90)\ndim(fatia)',
  },
  {
    nome: 'pg_mostrar',
    assinatura: 'pg_mostrar(x, ...)',
    exemplo: 'pg_mostrar(img, eixo = "axial", indice = 90)',
  },
  { nome: 'pg_hist', assinatura: 'pg_hist(x, bins)', exemplo: 'pg_hist(img, bins = 80)' },
  {
    nome: 'pg_mascara',
    assinatura: 'pg_mascara(img, limiar)',
    exemplo: 'mascara <- pg_mascara(img, limiar = 0.35)\npg_mostrar(mascara, eixo = "axial", indice = 90)',
  },
  {
    nome: 'pg_estatisticas',
    assinatura: 'pg_estatisticas(x, mascara = NULL)',
    exemplo: 'pg_estatisticas(img, mascara = mascara)',
  },
  {
    nome: 'pg_salvar_nifti',
    assinatura: 'pg_salvar_nifti(img, caminho)',
    exemplo: 'pg_salvar_nifti(mascara, "~/mascara-limiar-035.nii.gz")',
  },
] as const
