import { textos } from '../../familia'

/** Projects that cannot be opened, made or saved. */
export default textos({
  'erro.projeto.ausente': ['Projeto não encontrado.', 'Project not found.', 'Proyecto no encontrado.'],
  'erro.projeto.dados': [
    'Dados do projeto inválidos.',
    'Invalid project data.',
    'Datos del proyecto no válidos.',
  ],
  'erro.projeto.escolher_pasta': [
    'Selecione a pasta do projeto',
    'Select the project folder',
    'Seleccione la carpeta del proyecto',
  ],
  'erro.projeto.fora': [
    'Caminho fora da pasta do projeto.',
    'The path is outside the project folder.',
    'La ruta está fuera de la carpeta del proyecto.',
  ],
  'erro.projeto.identificador': [
    'Identificador de projeto inválido.',
    'Invalid project identifier.',
    'Identificador de proyecto no válido.',
  ],
  'erro.projeto.nao_salvo': [
    'Não foi possível salvar o projeto no disco.',
    'The project could not be saved to the disk.',
    'No se pudo guardar el proyecto en el disco.',
  ],
  'erro.projeto.pasta_ausente': [
    'A pasta informada não existe ou não pôde ser lida.',
    'This folder does not exist or could not be read.',
    'La carpeta indicada no existe o no se pudo leer.',
  ],
  'erro.projeto.seletor': [
    'Não foi possível abrir o seletor de pastas.',
    'The folder dialog could not be opened.',
    'No se pudo abrir el selector de carpetas.',
  ],
  'erro.projeto.sem_nome': ['Projeto sem nome', 'Unnamed project', 'Proyecto sin nombre'],
})
