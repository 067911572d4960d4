import { textos } from '../../familia'

export default textos({
  'historico.acao.mostrar_mais': [
    'Mostrar mais ({restantes})',
    'Show more ({restantes})',
    'Mostrar más ({restantes})',
  ],
  'historico.acao.portal': ['Histórico no portal', 'History on the portal', 'Historial en el portal'],
  'historico.modalidade.eeg': [
    'EEG: eletroencefalografia',
    'EEG: electroencephalography',
    'EEG: electroencefalografía',
  ],
  'historico.modalidade.ieeg': [
    'iEEG: EEG intracraniano',
    'iEEG: intracranial EEG',
    'iEEG: EEG intracraneal',
  ],
  'historico.modalidade.meg': [
    'MEG: magnetoencefalografia',
    'MEG: magnetoencephalography',
    'MEG: magnetoencefalografía',
  ],
  'historico.modalidade.mri': [
    'MRI: ressonância magnética',
    'MRI: magnetic resonance imaging',
    'MRI: resonancia magnética',
  ],
  'historico.modalidade.nirs': [
    'NIRS: espectroscopia no infravermelho próximo',
    'NIRS: near-infrared spectroscopy',
    'NIRS: espectroscopia de infrarrojo cercano',
  ],
  'historico.modalidade.pet': [
    'PET: tomografia por emissão de pósitrons',
    'PET: positron emission tomography',
    'PET: tomografía por emisión de positrones',
  ],
  'historico.modalidade.todas': ['Todas as modalidades', 'All modalities', 'Todas las modalidades'],
  'historico.subtitulo.buscas': [
    'O que você procurou nas bases públicas.',
    'What you looked for among the public datasets.',
    'Lo que buscó en las bases públicas.',
  ],
  'historico.subtitulo.downloads': [
    'Os arquivos baixados das bases públicas.',
    'The files downloaded from the public datasets.',
    'Los archivos descargados de las bases públicas.',
  ],
  'historico.subtitulo.execucoes': [
    'O que já rodou. Repita uma análise para ver se o resultado se mantém.',
    'What has run. Repeat an analysis to see whether its result holds.',
    'Lo que ya se ejecutó. Repita un análisis para ver si el resultado se mantiene.',
  ],
  'historico.titulo': ['Histórico', 'History', 'Historial'],
  'historico.toast.abrir_erro': [
    'Não foi possível abrir o arquivo',
    'The file could not be opened',
    'No se pudo abrir el archivo',
  ],
  'historico.toast.cancelado.mensagem': [
    '{arquivo} não será baixado.',
    '{arquivo} will not be downloaded.',
    '{arquivo} no se descargará.',
  ],
  'historico.toast.cancelado.titulo': ['Download cancelado', 'Download cancelled', 'Descarga cancelada'],
  'historico.toast.cancelar_erro': [
    'Não foi possível cancelar o download',
    'The download could not be cancelled',
    'No se pudo cancelar la descarga',
  ],
  'historico.toast.limpa.mensagem': [
    'Os arquivos baixados continuam no disco.',
    'The downloaded files stay on the disk.',
    'Los archivos descargados siguen en el disco.',
  ],
  'historico.toast.limpa.titulo': ['Lista limpa', 'List cleared', 'Lista limpiada'],
  'historico.toast.limpar_erro': [
    'Não foi possível limpar a lista',
    'The list could not be cleared',
    'No se pudo limpiar la lista',
  ],
  'historico.toast.navegador_erro': [
    'Não foi possível abrir o navegador',
    'The browser could not be opened',
    'No se pudo abrir el navegador',
  ],
  'historico.toast.pasta_erro': [
    'Não foi possível mostrar a pasta',
    'The folder could not be shown',
    'No se pudo mostrar la carpeta',
  ],
})
