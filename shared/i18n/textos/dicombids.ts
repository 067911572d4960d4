import { textos } from '../familia'

/** From DICOM files to a BIDS dataset. Warnings and the README go into the dataset and must name no source. */
export default textos({
  'dicombids.aviso.campos_da_modalidade': [
    'Os dados de aquisição de "{datatipo}" não são conferidos. Compare o arquivo .json com o que o BIDS pede para essa modalidade.',
    'Acquisition details of "{datatipo}" are not checked. Compare the .json file with what BIDS asks for this modality.',
    'Los datos de adquisición de "{datatipo}" no se comprueban. Compare el archivo .json con lo que BIDS pide para esa modalidad.',
  ],
  'dicombids.aviso.exames_sem_nome': [
    'Há exames sem nome de pessoa nos arquivos. Os que têm o mesmo número contam como de uma só, e cada exame sem número, como de outra. Confira os rótulos.',
    'The files of some exams name nobody. Those with the same number count as one person, and each exam without a number as another. Check the labels.',
    'Los archivos de algunos exámenes no nombran a nadie. Los que tienen el mismo número cuentan como de una sola persona, y cada examen sin número, como de otra. Compruebe las etiquetas.',
  ],
  'dicombids.aviso.instancias_nao_nativas': [
    'O visualizador do aplicativo não mostra {n} das {total} imagens desta série; a conversão é feita com o R.',
    "The application's viewer cannot show {n} of this series' {total} images; they are converted with R.",
    'El visor de la aplicación no muestra {n} de las {total} imágenes de esta serie; la conversión se hace con R.',
  ],
  'dicombids.aviso.nao_confirmadas': [
    'Séries não confirmadas, que ficam de fora: {n}.',
    'Series not confirmed, which are left out: {n}.',
    'Series no confirmadas, que quedan fuera: {n}.',
  ],
  'dicombids.aviso.origem_no_destino': [
    'A pasta DICOM, com os nomes das pessoas, fica dentro deste conjunto. Tire-a dele antes de compartilhá-lo.',
    "The DICOM folder, with people's names, lies inside this dataset. Take it out before sharing the dataset.",
    'La carpeta DICOM, con los nombres de las personas, está dentro de este conjunto. Sáquela antes de compartirlo.',
  ],
  'dicombids.aviso.participante_ja_existe': [
    'O conjunto já tem "sub-{rotulo}", e não se sabe aqui de quem são as imagens que estão lá. Confira se é a mesma pessoa.',
    'The dataset already has "sub-{rotulo}", and it is not known here whose images those are. Check that it is the same person.',
    'El conjunto ya tiene "sub-{rotulo}" y aquí no se sabe de quién son esas imágenes. Compruebe que es la misma persona.',
  ],
  'dicombids.aviso.pseudonimo_falhou': [
    'Há participantes sem rótulo sugerido, porque o pseudônimo não pôde ser guardado. {detalhe}',
    'Some participants have no suggested label, because the pseudonym could not be kept. {detalhe}',
    'Hay participantes sin etiqueta sugerida, porque no se pudo guardar el seudónimo. {detalhe}',
  ],
  'dicombids.aviso.rotulo_com_dados_diferentes': [
    'Para "sub-{rotulo}", os arquivos diferem no nome, no número, no sexo ou na data de nascimento. Confira se são da mesma pessoa.',
    'For "sub-{rotulo}", the files differ in name, number, sex or birth date. Check that they are of the same person.',
    'Para "sub-{rotulo}", los archivos difieren en el nombre, el número, el sexo o la fecha de nacimiento. Compruebe que son de la misma persona.',
  ],
  'dicombids.aviso.serie_de_ninguem': [
    'Pelo nome e pelo número, esta série pode ser de mais de uma das pessoas da pasta. Dê a ela o rótulo certo.',
    'By name and number, this series may belong to more than one of the people in the folder. Give it the right label.',
    'Por el nombre y el número, esta serie puede ser de más de una de las personas de la carpeta. Dele la etiqueta correcta.',
  ],
  'dicombids.aviso.series_demais': [
    'A pasta tem {total} séries, e o plano mostra as primeiras {teto}. Divida a pasta para planejar as demais.',
    'The folder has {total} series, and the plan shows the first {teto}. Split the folder to plan the others.',
    'La carpeta tiene {total} series y el plan muestra las primeras {teto}. Divida la carpeta para planificar las demás.',
  ],
  'dicombids.aviso.sufixo_fora_da_lista': [
    'O sufixo "{sufixo}" não é um dos conhecidos para "{datatipo}": {conhecidos}.',
    'The suffix "{sufixo}" is not one of those known for "{datatipo}": {conhecidos}.',
    'El sufijo "{sufixo}" no es uno de los conocidos para "{datatipo}": {conhecidos}.',
  ],
  'dicombids.aviso.texto_na_imagem': [
    'As imagens dizem que mostram texto, talvez o nome da pessoa. Olhe-as antes de compartilhar.',
    "The images say that they show text, perhaps the person's name. Look at them before sharing.",
    'Las imágenes dicen que muestran texto, quizá el nombre de la persona. Mírelas antes de compartirlas.',
  ],
  'dicombids.aviso.transcodificacao': [
    'As imagens estão comprimidas ({sintaxe}) e são descomprimidas na conversão.',
    'The images are compressed ({sintaxe}) and are decompressed during the conversion.',
    'Las imágenes están comprimidas ({sintaxe}) y se descomprimen durante la conversión.',
  ],
  'dicombids.aviso.varios_participantes': [
    'A pasta tem imagens de {n} participantes. Confira o rótulo de cada série.',
    'The folder holds images of {n} participants. Check the label of each series.',
    'La carpeta tiene imágenes de {n} participantes. Compruebe la etiqueta de cada serie.',
  ],
  'dicombids.descritor.gerado_por': [
    'Conversão de séries DICOM em um conjunto BIDS.',
    'Conversion of DICOM series into a BIDS dataset.',
    'Conversión de series DICOM en un conjunto BIDS.',
  ],
  'dicombids.descritor.participant_id': [
    'Identificador do participante neste conjunto de dados.',
    'Identifier of the participant in this dataset.',
    'Identificador del participante en este conjunto de datos.',
  ],
  'dicombids.erro.caminho_repetido': [
    'O lugar "{caminho}" já é de outra série ou de outro participante. Diferencie os nomes, por exemplo com "run"; maiúsculas e minúsculas não bastam.',
    'The place "{caminho}" already belongs to another series or participant. Tell the names apart, for example with "run"; letter case is not enough.',
    'El lugar "{caminho}" ya es de otra serie o de otro participante. Diferencie los nombres, por ejemplo con "run"; las mayúsculas y minúsculas no bastan.',
  ],
  'dicombids.erro.datatipo_invalido': [
    '"{datatipo}" não é uma pasta de dados do BIDS. Escolha uma como anat, func ou dwi.',
    '"{datatipo}" is not a BIDS data folder. Choose one like anat, func or dwi.',
    '"{datatipo}" no es una carpeta de datos de BIDS. Elija una como anat, func o dwi.',
  ],
  'dicombids.erro.destino_dentro_da_origem': [
    'O destino fica dentro da pasta DICOM. Escolha um destino fora dela.',
    'The destination lies inside the DICOM folder. Choose one outside it.',
    'El destino está dentro de la carpeta DICOM. Elija uno fuera de ella.',
  ],
  'dicombids.erro.entidade_desconhecida': [
    'O BIDS não conhece a entidade "{entidade}". Retire-a ou corrija o nome.',
    'BIDS does not know the entity "{entidade}". Remove it or correct its name.',
    'BIDS no conoce la entidad "{entidade}". Quítela o corrija el nombre.',
  ],
  'dicombids.erro.entidade_obrigatoria': [
    'Em "{datatipo}", a entidade "{entidade}" é obrigatória. Informe-a.',
    'In "{datatipo}", the entity "{entidade}" is required. Give it.',
    'En "{datatipo}", la entidad "{entidade}" es obligatoria. Indíquela.',
  ],
  'dicombids.erro.identificador_no_nome': [
    '"{campo}" contém um nome, número ou data que identifica alguém nos arquivos DICOM. Escolha outro texto, como um pseudônimo.',
    '"{campo}" contains a name, number or date that identifies somebody in the DICOM files. Choose another text, such as a pseudonym.',
    '"{campo}" contiene un nombre, número o fecha que identifica a alguien en los archivos DICOM. Elija otro texto, como un seudónimo.',
  ],
  'dicombids.erro.nenhuma_confirmada': [
    'Nenhuma série foi confirmada. Confirme ao menos uma.',
    'No series is confirmed. Confirm at least one.',
    'No se confirmó ninguna serie. Confirme al menos una.',
  ],
  'dicombids.erro.padrao_identificador': [
    'O texto em "{campo}" parece identificar uma pessoa ({padrao}: {trecho}). Escolha outro.',
    'The text in "{campo}" seems to identify a person ({padrao}: {trecho}). Choose another.',
    'El texto en "{campo}" parece identificar a una persona ({padrao}: {trecho}). Elija otro.',
  ],
  'dicombids.erro.rotulo_de_duas_pessoas': [
    '"sub-{rotulo}" ficaria com imagens de pessoas de nomes diferentes. Dê um rótulo a cada pessoa.',
    '"sub-{rotulo}" would hold images of people with different names. Give each person a label of their own.',
    '"sub-{rotulo}" tendría imágenes de personas con nombres diferentes. Dé una etiqueta a cada persona.',
  ],
  'dicombids.erro.rotulo_de_outra_pessoa': [
    '"sub-{rotulo}" já é o rótulo de uma pessoa com outro nome. Escolha outro rótulo.',
    '"sub-{rotulo}" is already the label of a person with another name. Choose another label.',
    '"sub-{rotulo}" ya es la etiqueta de una persona con otro nombre. Elija otra etiqueta.',
  ],
  'dicombids.erro.serie_ausente': [
    'A série {uid} não está na pasta DICOM. Faça um novo plano da pasta.',
    'Series {uid} is not in the DICOM folder. Plan the folder again.',
    'La serie {uid} no está en la carpeta DICOM. Vuelva a planificar la carpeta.',
  ],
  'dicombids.erro.serie_de_duas_pessoas': [
    'Esta série junta arquivos de mais de uma pessoa, que trazem o mesmo identificador de série. Separe-os em uma pasta para cada pessoa e faça um plano de cada uma.',
    "This series joins files of more than one person that bear the same series identifier. Put each person's into a folder of their own and plan each one.",
    'Esta serie junta archivos de más de una persona que llevan el mismo identificador de serie. Sepárelos en una carpeta para cada persona y haga un plan de cada una.',
  ],
  'dicombids.erro.serie_repetida': [
    'A série {uid} foi confirmada mais de uma vez. Deixe uma só.',
    'Series {uid} is confirmed more than once. Leave only one.',
    'La serie {uid} se confirmó más de una vez. Deje solo una.',
  ],
  'dicombids.erro.serie_vazia': [
    'A série não tem imagens. Retire-a do pedido.',
    'The series has no images. Remove it from the request.',
    'La serie no tiene imágenes. Quítela de la solicitud.',
  ],
  'dicombids.erro.varredura_incompleta': [
    'A pasta DICOM tem mais de {teto} arquivos, e nem todos foram lidos. Divida-a e converta uma parte de cada vez.',
    'The DICOM folder has more than {teto} files, and not all were read. Split it and convert one part at a time.',
    'La carpeta DICOM tiene más de {teto} archivos y no se leyeron todos. Divídala y convierta una parte cada vez.',
  ],
  'dicombids.leiame.avisos': [
    'Avisos da conferência:',
    'Warnings from the check:',
    'Avisos de la comprobación:',
  ],
  'dicombids.leiame.confirmacao': [
    'O nome de cada série neste conjunto foi confirmado por uma pessoa antes da conversão.',
    'A person confirmed the name of each series in this dataset before the conversion.',
    'Una persona confirmó el nombre de cada serie de este conjunto antes de la conversión.',
  ],
  'dicombids.leiame.contagens': [
    'Séries convertidas: {series}. Participantes: {participantes}. Data: {data}.',
    'Series converted: {series}. Participants: {participantes}. Date: {data}.',
    'Series convertidas: {series}. Participantes: {participantes}. Fecha: {data}.',
  ],
  'dicombids.leiame.origem': [
    'Este conjunto BIDS foi criado a partir de arquivos DICOM com o Trevalion Lumacrest.',
    'This BIDS dataset was made from DICOM files with Trevalion Lumacrest.',
    'Este conjunto BIDS se creó a partir de archivos DICOM con Trevalion Lumacrest.',
  ],
  'dicombids.pendencia.arquivo_guardado': [
    'O arquivo "{arquivo}" foi substituído. O texto anterior está em "{guardado}"; traga de volta o que ainda vale.',
    'The file "{arquivo}" was replaced. Its earlier text is in "{guardado}"; bring back what still holds.',
    'El archivo "{arquivo}" se reemplazó. El texto anterior está en "{guardado}"; recupere lo que siga siendo válido.',
  ],
  'dicombids.pendencia.arquivo_preservado': [
    'O arquivo "{arquivo}" já existia e não foi alterado. Veja se ainda descreve o conjunto.',
    'The file "{arquivo}" was there already and was not changed. See whether it still describes the dataset.',
    'El archivo "{arquivo}" ya existía y no se modificó. Vea si todavía describe el conjunto.',
  ],
  'dicombids.pendencia.campos_ausentes': [
    'Em "{arquivo}" falta o que o BIDS exige: {campos}. Preencha com o protocolo da aquisição.',
    '"{arquivo}" lacks what BIDS requires: {campos}. Fill it in from the acquisition protocol.',
    'En "{arquivo}" falta lo que BIDS exige: {campos}. Rellénelo con el protocolo de adquisición.',
  ],
  'dicombids.pendencia.entidade_ausente': [
    'No nome de "{arquivo}" falta a entidade "{entidade}", que o BIDS exige. Converta a série de novo com ela.',
    'The name of "{arquivo}" lacks the entity "{entidade}", which BIDS requires. Convert the series again with it.',
    'En el nombre de "{arquivo}" falta la entidad "{entidade}", que BIDS exige. Convierta la serie de nuevo con ella.',
  ],
  'dicombids.pendencia.gradiente_ausente': [
    'A série não trouxe os gradientes de difusão. Acrescente o arquivo "{arquivo}".',
    'The series came without its diffusion gradients. Add the file "{arquivo}".',
    'La serie no trajo los gradientes de difusión. Añada el archivo "{arquivo}".',
  ],
  'dicombids.pendencia.origem_no_destino': [
    'A pasta "{pasta}", com os nomes das pessoas, está dentro do conjunto. Tire-a dele antes de compartilhá-lo.',
    'The folder "{pasta}", with people\'s names, is inside the dataset. Take it out before sharing the dataset.',
    'La carpeta "{pasta}", con los nombres de las personas, está dentro del conjunto. Sáquela antes de compartirlo.',
  ],
  'dicombids.pendencia.participantes_sem_variaveis': [
    'A tabela participants.tsv só recebeu os identificadores. Complete-a com as variáveis do estudo, como idade e sexo.',
    'The table participants.tsv received identifiers only. Complete it with the variables of the study, such as age and sex.',
    'La tabla participants.tsv solo recibió los identificadores. Complétela con las variables del estudio, como edad y sexo.',
  ],
  'dicombids.pendencia.sufixo_sem_lugar': [
    'O BIDS não tem lugar para "{sufixo}". Ponha "{arquivo}" no arquivo .bidsignore, ou converta a série com outro sufixo.',
    'BIDS has no place for "{sufixo}". Put "{arquivo}" into the file .bidsignore, or convert the series with another suffix.',
    'BIDS no tiene lugar para "{sufixo}". Ponga "{arquivo}" en el archivo .bidsignore, o convierta la serie con otro sufijo.',
  ],
  'dicombids.pendencia.texto_identificador': [
    'O campo {campo} ficou fora de arquivos .json, porque o texto parece identificar uma pessoa. Se ele importa, escreva-o sem isso.',
    'The field {campo} was left out of .json files, because its text seems to identify a person. If it matters, write it without that.',
    'El campo {campo} quedó fuera de archivos .json, porque su texto parece identificar a una persona. Si es importante, escríbalo sin eso.',
  ],
  'dicombids.pendencia.unidade_nao_conferida': [
    'O campo {campo} não foi escrito, porque a unidade de "{atributo}" não foi conferida. Preencha-o em segundos, se a análise precisar dele.',
    'The field {campo} was not written, because the unit of "{atributo}" was not verified. Fill it in, in seconds, if the analysis needs it.',
    'El campo {campo} no se escribió, porque no se comprobó la unidad de "{atributo}". Rellénelo en segundos si el análisis lo necesita.',
  ],
  'dicombids.pendencia.volume_unico': [
    '"{arquivo}" tem um volume só, e o BIDS quer uma série no tempo. Se é uma imagem de referência, converta-a com o sufixo "sbref".',
    '"{arquivo}" has a single volume, and BIDS wants a series over time. If it is a reference image, convert it with the suffix "sbref".',
    '"{arquivo}" tiene un solo volumen, y BIDS quiere una serie en el tiempo. Si es una imagen de referencia, conviértala con el sufijo "sbref".',
  ],
  'dicombids.pendencia.volumes_demais': [
    '"{arquivo}" tem {n} volumes, como os ecos de uma série, e o BIDS quer um em cada arquivo. Ponha as imagens DICOM de cada um em uma pasta própria e converta uma pasta de cada vez, com nomes diferentes.',
    '"{arquivo}" has {n} volumes, such as the echoes of one series, and BIDS wants one in each file. Put the DICOM images of each into a folder of their own and convert one folder at a time, under different names.',
    '"{arquivo}" tiene {n} volúmenes, como los ecos de una serie, y BIDS quiere uno en cada archivo. Ponga las imágenes DICOM de cada uno en una carpeta propia y convierta una carpeta cada vez, con nombres diferentes.',
  ],
})
