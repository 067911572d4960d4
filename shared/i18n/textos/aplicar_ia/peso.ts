import { textos } from '../../familia'

/** Whether a model's weights are here, and how they come. */
export default textos({
  'aplicar_ia.peso.titulo': [
    'Peso do modelo ({tamanho})',
    'Weights of the model ({tamanho})',
    'Pesos del modelo ({tamanho})',
  ],
  'aplicar_ia.peso.pronto': ['peso na máquina', 'weights on this machine', 'pesos en el equipo'],
  'aplicar_ia.peso.baixar': ['Baixar ({tamanho})', 'Download ({tamanho})', 'Descargar ({tamanho})'],
  'aplicar_ia.peso.baixar_dica': [
    'Baixa {tamanho} do repositório de origem e confere o SHA-256.',
    'Downloads {tamanho} from the source repository and verifies the SHA-256.',
    'Descarga {tamanho} del repositorio de origen y comprueba el SHA-256.',
  ],
  'aplicar_ia.peso.guardado': [
    'O peso está guardado nesta máquina, com o tamanho esperado. A execução registra o SHA-256 dele.',
    'The weights are stored on this machine and have the expected size. The run records their SHA-256.',
    'Los pesos están guardados en este equipo y tienen el tamaño esperado. La ejecución registra su SHA-256.',
  ],
  'aplicar_ia.peso.antes': [
    'O peso é baixado antes de a execução começar — nunca no meio dela.',
    'The weights are downloaded before the run begins, never in the middle of it.',
    'Los pesos se descargan antes de que empiece la ejecución, nunca en medio de ella.',
  ],
  'aplicar_ia.peso.sem_origem': ['sem origem conhecida', 'no known source', 'sin origen conocido'],
  'aplicar_ia.peso.sem_origem_nota': [
    'Esta versão não pode buscar os pesos marcados “sem origem conhecida”: ela não sabe de onde eles vêm.',
    'This version cannot fetch the weights marked “no known source”: it does not know where they come from.',
    'Esta versión no puede buscar los pesos marcados «sin origen conocido»: no sabe de dónde vienen.',
  ],
})
