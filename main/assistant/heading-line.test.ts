import { expect, test } from 'vitest'
import { isHeadingLine } from './heading-line'

const isShown = (table: string) => {
  const [header, ...rows] = table.split(' / ').map((line) => line.split(';'))
  return isHeadingLine(header!, rows)
}

/** Of each, the first line names somebody. */
test.each([
  'Nome;Maria Aparecida Souza;Nascimento;12/03/1951 / Sexo;F;Peso;70',
  'Paciente;Maria Souza / Idade;34 / Peso;70 / Altura;160',
  'nome;maria souza / idade;34 / peso;70',
  'Paciente:;Maria;Setor:;UTI / Idade:;34;Peso:;70',
  'Paciente;Maria Souza;; / Canal;Fp1;Fp2;F3 / 1;2;3;4',
  'Patient;Smith;Mary / FVC;3.2;91 / FEV1;2.8;88',
  'Nom;Dupont;Prénom;Marie / Âge;34;Poids;70',
  'MARIA DO NASCIMENTO / 0.12 / 0.13',
  'SOUZA^MARIA;x / 0.12;1',
  'Patient Name: Mary Smith;HR / 1;60',
  'Maria Souza;Hipertensão / Rui Lima;Diabetes / Ana Prado;Diabetes',
  'Maria Souza;ausente / João Lima;34 / Ana Prado;45',
  'Maria;F;Recife / Rui;M;Olinda / Ana;F;Olinda',
  'Maria Souza;12 de março de 1951 / Rui Lima;3 de maio de 1960',
  'maria;(81) 99999-1234 / rui;(81) 98888-1234',
  '王小东;1951年3月12日 / 李明;1960年5月3日',
  '姓名;王小东 / 性别;男 / 年龄;34',
  'Maria Souza;Recife',
  'Semana;Jussara Prado;Otávio Lins / 1;34;40 / 2;33;41',
  'Exame de Hannah Weber;bpm / 10:00;72 / 10:01;74',
  'Tempo;Valor;Jussara Prado / 1;2; / 2;3;',
  'Patient;Quenneville Maëlis;Médecin;Tremblay / FC moy;72;FC max;140 / FC min;50;ESV;12',
  'Ôàìèëèÿ;Âèøíåâåöêàÿ / Âîçðàñò;34 / Ðîñò;160',
  'P-01;Hipertensão arterial / P-02;Diabetes / P-03;Diabetes / P-04;Diabetes',
])('no headings: %s', (table) => expect(isShown(table)).toBe(false))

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
  'q1;q2 / 1;0 / 0;0',
  'Tempo;FC;PA / s;bpm;mmHg / 1;70;120 / 2;71;121',
  'trial_type;stim_file / face;a.png / house;b.png / face;c.png',
  'name;type;units / Fp1;EEG;uV / Cz;EEG;uV / Oz;EEG;uV',
  'id;idade;nota; / 1;34;boa / 2;40 / 3;50;boa, mas tarde',
])('headings: %s', (table) => expect(isShown(table)).toBe(true))

test('whole documents in cells keep nobody waiting', () => {
  const text = 'a '.repeat(500_000)
  expect(isHeadingLine([text, 'x'], [[text, '1']])).toBe(false)
})
