import { expect, test } from 'vitest'
import { headingsOf } from './heading-line'

const headingsIn = (table: string) => {
  const [header, ...rows] = table.split(' / ').map((line) => line.split(';'))
  return headingsOf(header!, rows)?.join(';') ?? null
}

test.each([
  'Nome;Maria Aparecida Souza;Nascimento;12/03/1951 / Sexo;F;Peso;70',
  'Yorrana Xqrz;; / 0;74,8;70 / 1;75,1;71',
  'Yorrana Xqrz;F;caso / Thayná Xqrz;M;controle / Ueslei Xqrz;F;controle',
  'Yorrana Xqrz;12 Mar 1951 / Thayná Xqrz;3 Mai 1960',
  '王小东;1951年3月12日 / 李明;1960年5月3日',
  'Yorrana;(81) 99999-1234;34 / Thayná;(81) 98888-1234;40',
  'Yorrana;y.xqrz@mail.br / Thayná;tx@mail.br',
  'Yorrana;Rua do Sol 5 / Thayná;Rua do Sol 12',
  'Maria Souza;Recife',
  'Maria Souza;Recife / Yorrana Xqrz;Olinda',
  'ECG;1958-07-04;bpm / 1;2;70',
  '1;2;3 / 4;5;6 / 7;8;9',
  'Yorrana;0;1 / 1;3;4 / 2;5;5',
  // "姓名;王芳" in an encoding that we don't read.
  'ÐÕÃû;Íõ·¼;HR / 1;2;60 / 2;3;61',
])('no headings: %s', (table) => expect(headingsIn(table)).toBe(null))

test.each([
  'Nome;Idade / Maria Souza;34 / Rui Lima;40',
  'Nome Completo;Peso Corporal;Sexo / Ana Lima;70;F / Rui Prado;80;M',
  'Nome;Sexo;Grupo / Ana;F;HC / Rui;M;PAC / Eva;F;HC / Davi;M;PAC',
  'Cartella;Nominativo;Sesso;Inviante / 48213;Ana Lima;F;Dr. Rui Prado / 77031;Eva Costa;M;Dr. Ana Souza',
  ';participante;grupo / 1;sub-12;paciente / 2;sub-07;controle',
  'Código;Hemoglobina;Sexo / ;(g/dL); / 12;13,1;F / 13;#N/D;M',
  'src_subject_id;sex;age / src_subject_id;sex;Age in months / NDAR1;F;113',
  'hora;FC / 08:00;70 / hora;FC / 09:00;72',
  'Patient;Glucose;Insulin / P1;90;4 / P2;95;5',
  'Paciente;MoCA / Yorrana;24 / Thayná;27',
  'Patient;Hematocrit;T. Bilirubin;S. Creatinine / AG;41;1;2 / BF;43;2;1',
  'Nome;Idade;Grupo / 1;34;A / 2;45;B',
  'name;x;y / 1;3.2;4 / 2;3.3;5',
  'index;name;abbr / 1;Caudate;Cd / 2;Putamen;Pu',
  'id;Peixe;Ovos / 1;Peixe; / 2;;Ovos / 3;Peixe;',
  'grupo;idade / paciente;34 / controle;40 / grupo;41',
  'country;1999;2000 / Chile;745;2666 / Peru;37737;80488',
  'onset;duration;0;1 / 0.5;1;0;1 / 2.5;1;1;0',
  'country;1/22/20;1/23/20;1/24/20 / Chile;0;1;1 / Peru;0;NA;2',
  'x;y / 0;2e-04 / 20;0.1',
  'rate;decay / 84;1 / 85;mu',
  'DuraÃ§Ã£o;FC / 84;60 / 85;61',
  'Lâ€™Ã©tat;FC / 84;60 / 85;61',
  'Idade;Se outro, qual? …………;———— FC ———— / 60;1;60 / 71;0;61',
  'Plutôt «\u00a0fatigué\u00a0»\u00a0?;FC / 1;60 / 0;61',
  'eid;31-0.0;21003-2.0 / 1;0;69 / 2;1;58',
  'sample;ENSG00000141510;GATA3 / A;1,5;2 / B;1,7;3',
  'ID;Sintomas (choice=Febre);Q1: Renda;Child: EPDS / 1;Checked;2;3 / 2;Unchecked;3;4',
  // Tests, scales and words that are names, too.
  'id;Número de dias de internação;Nº de Dias em UTI;Peso da criança ao nascimento / 1;8;2;3100 / 2;5;1;2900',
  'idade;Beck;Hamilton;Simon;EVA pré;Roland-Morris / 34;12;9;7;13;3 / 40;14;8;6;12;4',
  'Paciente;Barthel;Tinetti;Lawson / P1;90;20;8 / P2;85;22;7',
  'Price;Ward;Rosa;May;White;Gene / 1;2;3;4;5;6',
  'id;Caminha sozinho;Ashworth;Rankin;Weight (grams) / 1;1;2;3;900 / 2;0;1;4;950',
])('headings: %s', (table) => expect(headingsIn(table)).toBe(table.split(' / ')[0]))

test.each([
  ['idade;Vacina depois de 01/03/2021?;Dúvidas: a@b.br / 34;1;1 / 40;0;1', 'idade;;'],
  ['id;idade;ANA;PCR / 1;34;não;3 / 2;40;sim;5', 'id;idade;;PCR'],
  ['SOUZA^MARIA;x / 0.12;1', ';'],
  ['ECG;Campos, Rosa / 0.1;0.2', 'ECG;'],
  // Who answers who somebody is.
  ['Paciente:;Yorrana;Setor:;Sala / Idade:;34;Peso:;70', 'Paciente:;;Setor:;Sala'],
  ['Paciente;Yorrana Xqrz / Idade;34 / Peso;70', 'Paciente;'],
  ['N° dossier;E404844 / Nom;Xqrz Yorrana / Taille;170', 'N° dossier;'],
  ['Nome;Xqrz Yorrana;C.F.;XQRYRN78M61F702Q / Età;46;Sesso;F / Peso;70;TMT-A;38', 'Nome;;;'],
  ['Pat.-Nr.;HC-50736;HC-62715 / Pat.;Yorrana;Thayná / Geb.-Dat.;1951;1960 / Sex;F;M', 'Pat.-Nr.;;'],
  ['Patient Name: Yorrana;HR / 1;60', ';HR'],
  ['Subject;yorrana xqrz / education;16 / smoker;yes', 'Subject;'],
  ['MRN: 64196;HR / 1;60', ';HR'],
  ['N° dossier HC-64196;HR / 1;60', ';HR'],
  ['HR;SpO2;Temp;Zamparini, Primo / 60;97;36;1', 'HR;SpO2;Temp;'],
  ['Subject: J. Whitcombe;HR / 1;60', ';HR'],
  ['Subject Carol Xqrz;HR / 1;60', ';HR'],
  ['Prontuário 39.639-7;HR / 1;60', ';HR'],
  ['HR;SpO2;Temp;Niño Luz L. / 60;97;36;1', 'HR;SpO2;Temp;'],
  ['Telefone Rosa;Código de J. Campos;Data de nascimento Campos;HR / 1;2;3;60', ';;;HR'],
  ['ECG;Frau Xqrz / 85;90 / 75;80', 'ECG;'],
  ['Nome;Yorrana Xqrz;; / Canal;Fp1;Fp2;F3 / 1;2;3;4', 'Nome;;;'],
  ['Name;MAEVE XQRZ;x;y / 1;2;3;4 / 2;3;4;5', 'Name;;x;y'],
  ['姓名;年龄;x / 王小东;34;1 / 李明;40;2', '姓名;;x'],
  ['姓名;王小东;HR / 性别;女;1 / 诊断;抑郁;2', '姓名;;HR'],
  // Rarer names beside usual ones.
  ['item;Souza;Yorrana;Rose / 1;3;4;3 / 2;5;5;4', 'item;;;'],
  ['canal;asouza_pre;yxqrz_pre;jlopes_pre / 1;3;4;3 / 2;5;5;4', 'canal;;;'],
])('names, days and addresses among headings: %s', (table, left) => expect(headingsIn(table)).toBe(left))

test('whole documents in cells keep nobody waiting', () => {
  const text = 'a '.repeat(500_000)
  expect(headingsOf([text, 'x'], [[text, 'y']])).toHaveLength(2)
})
