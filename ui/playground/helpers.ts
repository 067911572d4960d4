/**
 * Sample R script, with Portuguese comments, that loads an image and works on it.
 */
export const EXEMPLO_BOAS_VINDAS = `# Carregue um volume pelo painel à esquerda (ou pelo caminho, aqui mesmo)
img <- pg_ler("~/dados/sub-01_T1w.nii.gz")

# O ambiente é preservado: o próximo comando continua de onde este parou
pg_estatisticas(img)
pg_mostrar(img, eixo = "axial", indice = 90)`
