/*
 * Walks one cohort through the application, from a made-up BIDS folder and a spreadsheet to the
 * exported table. makeStudy writes both to the temporary directory and hands back their paths, and
 * the test then goes from tab to tab in a single window. The steps build on each other: the
 * exclusion, the recoded column and the required scan all have to show in the rows, or in the JSON
 * card beside them, that are read from disk near the end.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'

/** Three people, two of them seen twice, and what a clinic wrote about them in a spreadsheet. */
function makeStudy() {
  const root = mkdtempSync(join(tmpdir(), 'estudo '))
  const write = (path: string, content: string | Buffer) => {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), content)
  }
  write('dataset_description.json', '{"Name": "Memória", "BIDSVersion": "1.8.0"}')
  write(
    'participants.tsv',
    'participant_id\tsex\tsite\nsub-01\tF\tRecife\nsub-02\tM\tRecife\nsub-03\tF\tNatal\n',
  )
  write('participants.json', '{"sex": {"Description": "Sexo de registro", "Levels": {"F": "feminino"}}}')
  for (const scan of ['01/ses-1', '01/ses-2', '02/ses-1', '02/ses-2', '03/ses-1']) {
    const [person, session] = scan.split('/')
    write(`sub-${scan}/anat/sub-${person}_${session}_T1w.nii.gz`, '')
    // Only the second session of sub-02 goes without a bold scan, so requiring bold later on drops
    // exactly that one.
    if (scan !== '02/ses-2') write(`sub-${scan}/func/sub-${person}_${session}_task-rest_bold.nii.gz`, '')
  }
  // The ids come in several spellings ("sub-01", "2", "SUB_03"), and the visits of 2 stand in
  // reverse order. Rows therefore have to be matched by person and visit, not by position: session
  // 1 of sub-02 must end up with 27,5 and not with 25,5.
  const rows = [
    'Participante;Visita;Diagnóstico;Escore',
    'sub-01;1;"""Provável"" demência";-9',
    '2;2;Ausência;25,5',
    '2;1;Ausência;27,5',
    'SUB_03;1;Não;30',
    '09;1;Não;28',
  ]
  const table = join(root, '..', `clínica ${Date.now()}.csv`)
  // An accented letter is a single byte in Latin-1 and not valid UTF-8 here, so the accents
  // expected in the export, which is read as UTF-8, show that the encoding was recognised on the
  // way in.
  writeFileSync(table, Buffer.from(`${rows.join('\r\n')}\r\n`, 'latin1'))
  return { root, table }
}

test('a study group is built, described, thinned out and exported', async () => {
  const { root, table } = makeStudy()
  // Dialogs always answer this path: the clinical table is read from it, and the export takes its place.
  const { page, close } = await openApp({ environment: { LUMACREST_CHOOSE: table } })
  const tab = (name: RegExp) => page.getByRole('tab', { name }).click()
  const check = async () => expect(await seriousFaults(page)).toEqual([])
  try {
    await page.evaluate((rootPath) => lumacrest.projects.create({ name: 'Memória', rootPath }), root)
    await page.evaluate(`location.hash = '#/coortes'`)
    await page.locator('.empty').getByRole('button').click()
    const dialog = page.getByRole('dialog')
    await dialog.getByRole('button', { name: 'Choose' }).click()
    await check()
    await dialog.getByRole('button', { name: 'Build cohort' }).click()
    await page.getByRole('cell', { name: 'sub-03' }).waitFor()
    // 2 is sub-02, but 09 is nobody here.
    await page.getByText('The cohort is built, with one caveat').waitFor()
    await check()

    await tab(/Exclusions/)
    await page.getByLabel('Participant', { exact: true }).selectOption('sub-01')
    await page.getByLabel('Session', { exact: true }).selectOption('ses-2')
    // Pressed with no reason given, which must ask for one instead of excluding. The same form is
    // then sent with Enter.
    await page.getByRole('button', { name: 'Exclude', exact: true }).click()
    await page.getByText('Write the reason').waitFor()
    await page.getByLabel('Reason', { exact: true }).fill('Mexeu a cabeça')
    await page.keyboard.press('Enter')
    await page.getByRole('cell', { name: 'Mexeu a cabeça' }).waitFor()
    await check()

    await tab(/Dictionary/)
    await page.getByText('There may be missing values in disguise').waitFor()
    await page.getByLabel('Variable', { exact: true }).selectOption('Escore')
    // Nothing follows the arrow, so -9 becomes an empty cell in the new column, while Escore
    // itself keeps its -9. Only sub-01 has that value, hence the one person who changes.
    await page.getByLabel('Values', { exact: true }).fill('-9 ->')
    await page.getByText('1 person changes').waitFor()
    await page.getByRole('button', { name: 'Create the column' }).click()
    await page.getByRole('cell', { name: 'Escore_rec' }).waitFor()
    await check()

    await tab(/Analysis table/)
    await page.getByLabel('Must have', { exact: true }).selectOption('bold')
    await page.getByRole('cell', { name: 'Lacks bold' }).waitFor()
    await check()
    await page.getByRole('button', { name: 'Export table' }).click()
    await page.getByText('Table exported').waitFor()
    // Trimming would also eat a tab at the very end, but the last row closes with 30. The row of
    // sub-01, which does end in an empty cell, is not the last and keeps its tab.
    const lines = readFileSync(table, 'utf8').trimEnd().split('\n')
    // But for the pseudonyms, which are new each time.
    expect(lines.map((line) => line.replace(/\tP[0-9A-F]{10}\t|\tpseudonimo\t/, ' '))).toEqual([
      'participante_id sessao_id\tsessao_data\ttem_T1w\ttem_bold\tsex\tsite\tVisita\tDiagnóstico\tEscore\tEscore_rec',
      'sub-01 ses-1\tn/a\t1\t1\tF\tRecife\t1\t"""Provável"" demência"\t-9\t',
      'sub-02 ses-1\tn/a\t1\t1\tM\tRecife\t1\tAusência\t27.5\t27.5',
      'sub-03 ses-1\tn/a\t1\t1\tF\tNatal\t1\tNão\t30\t30',
    ])
    const card = JSON.parse(readFileSync(`${table}.consulta.json`, 'utf8'))
    expect(card).toMatchObject({ consulta: { versao: 2, papeisExigidos: ['bold'] }, linhas: 3 })
    // Five sessions less these two leave the three rows above: sub-01 ses-2 was excluded by hand,
    // and sub-02 ses-2 lacks the required role.
    expect(card.excluidos.map(({ motivo }: { motivo: string }) => motivo)).toEqual(['Mexeu a cabeça', 'bold'])

    await tab(/Blind review/)
    await page.getByText('No queue to review').waitFor()
    await check()
  } finally {
    await close()
  }
})
