import { expect, test } from 'vitest'
import { headingsOf } from './heading-line'

const headingsIn = (table: string) => {
  const [header, ...rows] = table.split(' / ').map((line) => line.split(';'))
  return headingsOf(header!, rows)?.join(';') ?? null
}

/** Of each, the first line names somebody. */
test.each([
  'Nome;Maria Aparecida Souza;Nascimento;12/03/1951 / Sexo;F;Peso;70',
  'Paciente;Maria Souza / Idade;34 / Peso;70 / Altura;160',
  'nome;maria souza / idade;34 / peso;70',
  'Paciente:;Maria;Setor:;UTI / Idade:;34;Peso:;70',
  'Paciente;Maria Souza;; / Canal;Fp1;Fp2;F3 / 1;2;3;4',
  'MARIA DO NASCIMENTO / 0.12 / 0.13',
  'SOUZA^MARIA;x / 0.12;1',
  'Patient Name: Mary Smith;HR / 1;60',
  'Técnico: João;Sala 3 / 1;60',
  'Subject: J. Whitcombe;HR / 1;60',
  'Maria Souza;Hipertensão / Rui Lima;Diabetes / Ana Prado;Diabetes',
  'Maria Souza;ausente / João Lima;34 / Ana Prado;45',
  'Maria;F;Recife / Rui;M;Olinda / Ana;F;Olinda',
  'Maria Souza;12 de março de 1951 / Rui Lima;3 de maio de 1960',
  'maria;(81) 99999-1234 / rui;(81) 98888-1234',
  '王小东;1951年3月12日 / 李明;1960年5月3日',
  '姓名;王小东 / 性别;男 / 年龄;34',
  'Maria Souza;Recife',
  'Yadira K.;March 3, 1947 / 0.1;0.2',
  'ECG;Haugen;9-Jul-44 / 0.1;0.2;0.3',
  'Nome;Yorrana;HC-3580 / 0.1;0.2;0.3',
  'Ôàìèëèÿ;Âèøíåâåöêàÿ / Âîçðàñò;34 / Ðîñò;160',
  'P-01;Hipertensão arterial / P-02;Diabetes / P-03;Diabetes / P-04;Diabetes',
  'ECG 12/03/2021;Yorrana;bpm / 1;2;70',
  'ECG;1958-07-04;bpm / 1;2;70',
  '1;2;3 / 4;5;6 / 7;8;9',
])('no headings: %s', (table) => expect(headingsIn(table)).toBe(null))

test.each([
  'Nome;Idade / Maria Souza;34 / Rui Lima;40',
  'nome;idade / Ana;34',
  'sobrenome;idade / Nascimento;34 / Souza;40',
  'Nome Completo;Peso Corporal;Sexo / Ana Lima;70;F / Rui Prado;80;M',
  'Nome;Sexo;Grupo / Ana;F;HC / Rui;M;PAC / Eva;F;HC / Davi;M;PAC',
  ';participante;grupo / 1;sub-12;paciente / 2;sub-07;controle',
  'Código;Hemoglobina;Sexo / ;(g/dL); / 12;13,1;F / 13;#N/D;M',
  'Measure:volume;Left-Hippocampus / sub-01;3469.1',
  'f.eid;f.31.0.0;f.21003.2.0 / 9012900;0;69',
  'src_subject_id;sex;age / src_subject_id;sex;Age in months / NDAR1;F;113',
  '姓名;年龄 / 王小东;34 / 李明;40',
  'Pressão Sistólica;Frequência Cardíaca / 120;80',
  'Montgomery-Åsberg;Sertralina (mg);HOMA-IR;lh_bankssts_thickness;futime;RIDAGEYR / 12;50;2;3;4;5',
  'age;m;r / 34;1;0 / 40;2;1',
  'Colmeia;Varroa;Índice de Breteau;Mata ciliar / 1;72;0.3;1500 / 2;80;0.1;1800',
  'Qual a sua renda familiar?;VFC (RMSSD);I.M.C.;年龄 / 2;40;21;34',
  'q1;q2 / 1;0 / 0;0',
  'Tempo;FC;PA / s;bpm;mmHg / 1;70;120 / 2;71;121',
  'trial_type;stim_file / face;a.png / house;b.png / face;c.png',
  'name;type;units / Fp1;EEG;uV / Cz;EEG;uV / Oz;EEG;uV',
  'id;idade;nota; / 1;34;boa / 2;40 / 3;50;boa, mas tarde',
  'país;1960;1970;1980 / Brasil;2,1;2,4;3 / Chile;1,7;1,9;2',
  'ID;Sintomas (choice=Febre);Q1: Renda;Dor: repouso / 1;Checked;2;3 / 2;Unchecked;3;4 / 3;Checked;3;4',
  'id;Peixe;Ovos / 1;Peixe; / 2;;Ovos / 3;Peixe;',
  'poço;1;2;3 / A;0,1;0,2;0,3 / B;0,1;0,2;0,3',
  'país;1/30/20;1/31/20;2/1/20 / Brasil;0;0;1 / Chile;0;1;1',
  'hincome;psqi;SpO2_nadir;FA;MD;age at onset / 1;2;3;4;5;6',
  'Unnamed: 0;código;Média: / 0;P1;34 / 1;P2;40',
  'grupo;idade / paciente;34 / controle;40 / paciente;35 / controle;41',
  'Código;Idade / PAC01;34 / PAC02;40 / PAC03;41',
  'sample;ENSG00000141510;GATA3;AADACL1 / A;1,5;2;0 / B;1,7;3;1',
  'variável;descrição / idade;Idade em anos / sexo;Sexo ao nascer / peso;Peso em kg',
  'diagnóstico;CID / Demência;F03 / Epilepsia;G40 / Demência;F03',
  'country;1999;2000 / Chile;745;2666 / Peru;37737;80488',
  'leito;08:00;12:00;16:00 / A;1;2;3 / B;2;3;1',
  ';score;score / ;mean;std / grupo;; / a;1,5;0,2 / b;2,5;0,3',
  ';count;mean;min;25%;50%;75% / idade;40;51,2;20;38;50;64 / peso;40;70,1;48;61;70;80',
  'mês;2020-01-31;2020-02-29;2020-03-31 / A;1;2;3 / B;2;3;1',
  // Tests and markers that are called after somebody.
  'id;Simon;Posner;Navon;Ki-67;MGMT;Gleason / 1;400;420;510;20;1;7 / 2;410;430;520;30;0;8',
  'caso;Harris;Oswestry / 1;60;20 / 2;70;30',
  'caso;McGill;Tampa;EVA pré / 1;60;20;3 / 2;70;30;5',
  'Madre: escolaridad;Child: EPDS;beta power;Niño: peso / 1;60;20;3 / 2;70;30;5',
  'idade;Beck;Hamilton;PHQ-9;Borg / 34;12;9;7;13 / 40;14;8;6;12',
  'caso;EVA;Simon;Beck;Fitzpatrick / 1;7;420;12;3 / 2;6;430;14;2',
  'idade;Beck;pH / 34;12;7 / 40;14;6',
  'id;Engel;Hamilton;Hunt-Hess;Child-Pugh / 1;2;13;4;5 / 2;3;14;3;6',
  'id;Roland-Morris;Escala de Norton / 1;12;14 / 2;9;16',
  'id;mother_white;student major / 1;0;3 / 2;1;2',
  'Plot;Hazel;Rowan;Beech;Deadwood / 1;0;18;1;2 / 2;3;4;0;1',
  "Women's Health;P. Sistólica;Índice de O'Leary / 1;120;30 / 2;130;40",
  // Short forms are written with capitals, too.
  'Urea;Streamlined;HDL;TSH;GOT / 40;1;50;2;20 / 50;2;60;3;30',
  'site;Daphnia;Bosmina;Cyclops / 1;60;20;3 / 2;70;30;5',
  // Names that are words: some head tables by themselves, others beside words of their kind and in phrases.
  'Price;Ward;Dias;Gene;Mão;Nascimento;Mãe / 1;2;3;4;5;6;7',
  'White;Black;Asian;May;Feb;Rosa;Tulipa;PAM;PAS / 1;2;3;4;5;6;7;8;9',
  'bill_length_mm;Green value;Rose water;Porto Alegre;Beck pré / 1;2;3;4;5',
])('headings: %s', (table) => expect(headingsIn(table)).toBe(table.split(' / ')[0]))

/** Names above numbers leave a gap. */
test.each([
  ['Semana;Jussara Prado;Otávio Lins / 1;34;40 / 2;33;41', 'Semana;;'],
  ['ECG;Campos, Rosa / 0.1;0.2', 'ECG;'],
  ['EEG;Morris, Grace / 0;40 / 1;64', 'EEG;'],
  ['Exame de Hannah Weber;bpm / 10:00;72 / 10:01;74', ';bpm'],
  [
    'Patient;Quenneville Maëlis;Médecin;L. Tremblay / FC moy;72;FC max;140 / FC min;50;ESV;12',
    'Patient;;Médecin;',
  ],
  ['dia;Clodoaldo;PA Jussiara;Índice de Breteau / 1;72;74;70 / 2;70;75;71', 'dia;;;Índice de Breteau'],
  ['idade;peso yorrana;Altura Jussiara;Fugl-Meyer / 34;70;160;50', 'idade;;;Fugl-Meyer'],
  ['YORRANA PRADO;Xu Li;心率(雅婷 黃);M.A.S.;Classe NYHA / 72;74;70;71;2', ';;;;Classe NYHA'],
  [
    'dia;Rosa Campos;Dr. Leão;Rosa;Iris setosa;Leaf area;Will Power / 1;2;3;4;5;6;7',
    'dia;;;;Iris setosa;Leaf area;',
  ],
  ['dia;Dra. Rezende;Whitfield_pre;HunterBlankenship;Frau Öhlschläger / 1;2;3;4;5', 'dia;;;;'],
  ['rs429358;Yorrana;PM2.5;gdp_1990 / 1;2;3;4', 'rs429358;;PM2.5;gdp_1990'],
  ['Fall;Juergen;Guenter;Dra. da Luz;A. Beck;W. Berg / 1;2;3;4;5;6', 'Fall;;;;;'],
  ['day;Scott;Rivers;Day;Little / 1;44;50;48;61 / 2;52;47;58;49', 'day;;;;'],
  ['caso;edad;peso;garcía;abascal;lópez / 1;34;70;5;6;7 / 2;40;80;6;7;5', 'caso;edad;peso;;;'],
  // Alone, in whatever case.
  ['idade;jussiara;peso;SOUZA;altura;mchen;Okonkwo / 34;1;70;2;160;3;4', 'idade;;peso;;altura;;'],
  ['Idade;Rose;Peso;JÚLIO;altura;hill;ANA / 34;1;70;2;160;3;4', 'Idade;;Peso;;altura;;'],
  ['idade;peso Rose;Hill pré;score_green;FC / 34;70;3;2;80', 'idade;;;;FC'],
  // Beside names and among themselves, unusual ones and initials are known too.
  ['hora;Mladen;Xqrz;Ivana / 1;70;71;72 / 2;71;72;73', 'hora;;;'],
  ['item;JPR;MLS;TDK / 1;3;4;3 / 2;5;5;4', 'item;;;'],
  ['Ölçüm;Müjdat;Gülsüm / Yaş;48;71 / Kilo;81;66', 'Ölçüm;;'],
  ['caso;Rose;Inga;D. Kaplan / 1;3;4;3 / 2;5;5;4', 'caso;;;'],
  ['dia;Simon;Jussiara;Stroop / 1;70;71;72 / 2;71;72;73', 'dia;;;Stroop'],
  ['dia;Harris;Müjdat;Stroop;Navon / 1;70;71;72;73 / 2;71;72;73;74', 'dia;;;Stroop;'],
  // Two who are called as tests are.
  ['dia;Simon;Eva;Stroop;Flanker / 1;70;71;72;73 / 2;71;72;73;74', 'dia;;;Stroop;Flanker'],
  // Who is called as a scale, a colour or a word is, told by who stands beside.
  ['idade;Souza;Beck;Kauê;Rosa;Hamilton / 34;7;8;6;7;31 / 40;8;7;7;6;38', 'idade;;;;;Hamilton'],
  ['dia;Jussara;Otávio;Yorrana;Clodoaldo;Kauã;Raven / 1;70;71;72;70;71;2', 'dia;;;;;;'],
  ['idade;Ana Prado;Sol Barco;Leaf Area / 34;7;8;6 / 40;8;7;7', 'idade;;;Leaf Area'],
  ["dia;H. Carrizo;O'Brien;McKevitt;Tari's rating / 1;7;8;6;7 / 2;8;7;7;6", 'dia;;;;'],
  // After a word for who measures or treats, a name that is a word is somebody, and so is one that a test bears.
  [
    'id;rater White;rater_hill;scored by Green;médecin Petit;Lic. Flores;Beck / 1;2;3;4;5;6;40',
    'id;;;;;;Beck',
  ],
  [
    'idade;Mrs. Young;avaliador Simon;Stroop;Flanker / 34;7;8;400;510 / 40;8;7;420;530',
    'idade;;;Stroop;Flanker',
  ],
  ['ID;Idade;Santos;Carrilho / 1;34;33;35 / 2;40;41;39', 'ID;Idade;;'],
  [
    'ponto;Tainha;Robalo;Corvina;Bagre;Pescada;Souza;Nascimento / 1;2;0;1;3;1;7;8 / 2;0;1;0;2;5;8;7',
    'ponto;Tainha;Robalo;Corvina;Bagre;Pescada;;',
  ],
  ['Woche;K. Becker;A. Jung;S. Burger / 1;7;8;6 / 2;8;7;7', 'Woche;;;'],
  ['idade;M. Day;K. Nguyen;F. Pfeiffer / 34;7;8;6 / 40;8;7;7', 'idade;;;'],
  ['dia;score_tamsin;dor_ivo / 1;7;8 / 2;8;7', 'dia;;'],
  ['epoch;score_marie;score_dervla;score_max / 1;3;4;3 / 2;5;5;4', 'epoch;;;'],
  // Of two names that are words or tests none explains the other.
  ['haemoglobin;MoCA;Street;Ward;age / 12;25;2;3;34 / 13;26;3;3;40', 'haemoglobin;MoCA;;;age'],
  ['Alter;Wagner;Beck;MoCA / 34;2;3;25 / 40;3;3;26', 'Alter;;;MoCA'],
  ['age;group;RT Hill;jwhite / 34;1;420;3 / 40;2;430;3', 'age;group;;'],
  ["age;MacDonald;O'Connor;Field / 34;2;3;2 / 40;3;3;4", 'age;;;'],
  // Names that no list has.
  ['Alter;Lachmann;Puls;juez Urkullu / 34;2;72;3 / 40;3;80;3', 'Alter;;Puls;'],
  ['Unnamed: 0;idade;Broadnax;Total: / 0;34;70;1 / 1;40;72;2', 'Unnamed: 0;idade;;Total:'],
  ['Peso;Güvercin Soylu;Altura de Güvercin Soylu / 70;1;160 / 80;2;170', 'Peso;;'],
  // A question may tell a day or an address.
  ['idade;Tomou a vacina depois de 01/03/2021?;peso / 34;1;70 / 40;0;80', 'idade;;peso'],
  // What several headings share says what is measured, the rest may say on whom.
  ['dia;peso yorrana;peso nayla;idade / 1;70;80;34 / 2;71;81;34', 'dia;;;idade'],
  ['epoch;score_ksmith;score_mjones / 1;3;4 / 2;5;5', 'epoch;;'],
])('names among headings: %s', (table, left) => expect(headingsIn(table)).toBe(left))

test('whole documents in cells keep nobody waiting', () => {
  const text = 'a '.repeat(500_000)
  expect(headingsOf([text, 'x'], [[text, 'y']])).toBe(null)
})
