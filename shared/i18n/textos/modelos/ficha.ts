import { textos } from '../../familia'

/** On a model's sheet. */
export default textos({
  'modelos.painel.modalidades_dica': [
    'Tipos de arquivo que o modelo lê',
    'File types that the model reads',
    'Tipos de archivo que lee el modelo',
  ],
  'modelos.painel.licenca_titulo': ['{licenca}', '{licenca}', '{licenca}'],
  'modelos.painel.licenca_texto': [
    'Os autores só permitem o uso em pesquisa. Leia os termos antes de usar o modelo.',
    'The authors allow its use in research only. Read the terms before you use the model.',
    'Los autores solo permiten el uso en investigación. Lea los términos antes de usar el modelo.',
  ],
  'modelos.runtime.onnx': [
    'Pesos em ONNX, que trazem a rede consigo',
    'Weights in ONNX, which bring the network along',
    'Pesos en ONNX, que traen la red consigo',
  ],
  'modelos.runtime.safetensors': [
    'Pesos em safetensors: só números, nenhum código',
    'Weights in safetensors: only numbers, no code',
    'Pesos en safetensors: solo números, ningún código',
  ],
  'modelos.runtime.torchscript': [
    'Pesos em TorchScript, que trazem a rede consigo',
    'Weights in TorchScript, which bring the network along',
    'Pesos en TorchScript, que traen la red consigo',
  ],
  'modelos.selo.nao_comercial': ['Não comercial', 'Non-commercial', 'No comercial'],
  'modelos.selo.licenca_dica': ['{licenca}', '{licenca}', '{licenca}'],
})
