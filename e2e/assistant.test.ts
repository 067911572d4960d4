/*
 * Follows a request to the assistant from a chosen folder to code in the editor, and from that
 * code to a kept analysis. A scripted portal gives the answers and records what it receives, so
 * the test can compare the requests with what may leave the machine. The order matters: the second
 * request carries the code that the first one put into the editor.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { scriptedPortal } from '../main/portal/scripted-portal'
import { openApp } from './app'

/**
 * The doubled backslash leaves `\n` in the R code; a single one would break its string over two
 * lines.
 */
const CARD = `#' title: Média por grupo
#' summary: Calcula a média de uma coluna em cada grupo.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV
cat("pronto\\n")
`

test('a request becomes code at the cursor, and the code a card; only the folder’s summary goes along', async () => {
  const portal = await scriptedPortal()
  portal.answer('/auth/login', [200, { token: 'x'.repeat(30), user: { id: 7, email: 'ana@lab.example' } }])
  portal.answer('/assistente/status', [200, { available: true, provider: 'Portal', model: 'exemplo' }])
  const answer = { provider: 'Portal', model: 'exemplo', pacotes: ['stats'], avisos: ['Confira <b>n</b>.'] }
  // The answers are used in order: the first call gets plain code, the second a whole card with
  // its header.
  portal.answer(
    '/assistente/gerar',
    [200, { ...answer, code: 'tapply(x, grupo, mean)', titulo: 'Médias' }],
    [200, { ...answer, code: CARD, titulo: 'Média por grupo' }],
  )
  // The random part stays in the parent folder, so that the chosen one has the fixed name "dados"
  // that the request is compared with.
  const data = join(mkdtempSync(join(tmpdir(), 'estudo-')), 'dados')
  mkdirSync(data)
  writeFileSync(join(data, 'clinica.csv'), 'grupo;nota\na;1,5\nb;2\n')
  const { page, close } = await openApp({
    environment: { LUMACREST_PORTAL_URL: portal.address, LUMACREST_CHOOSE: data },
  })
  // Names are given in Portuguese and English, so the test doesn't depend on the language the
  // application starts in.
  const press = (name: RegExp) => page.getByRole('button', { name }).click()
  // A function, since the requests are still to come; it also leaves sign-in and status calls out.
  const received = () => portal.received.filter(({ call }) => call === 'POST /assistente/gerar')
  try {
    await page.evaluate(() => lumacrest.projects.import())
    await page.getByRole('link', { name: 'Playground' }).click()
    await press(/^(Pôr o exemplo no editor|Put the example into the editor)$/)
    await page.getByRole('tab', { name: /^(Assistente|Assistant)$/ }).click()
    await press(/^(Escolher uma pasta|Choose a folder)$/)
    await press(/^(Ver o que vai|See what is sent)$/)
    await page.getByRole('dialog').getByText('clinica.csv').first().waitFor()
    await page.keyboard.press('Escape')
    await page.getByLabel(/^(Pedido|Request)$/).fill('Média por grupo')
    // Filling the field has put the focus there, which the shortcut needs.
    await page.keyboard.press('Control+Enter')
    await press(/^(Inserir no cursor|Insert at the cursor)$/)
    await page.locator('.monaco-editor', { hasText: 'tapply' }).waitFor()
    // What comes from outside is text, never part of the page.
    await page.getByText('Confira <b>n</b>.').waitFor()
    await press(/^(Preparar análise|Prepare analysis)$/)
    await press(/^(Guardar análise|Keep analysis)$/)
    await page.getByText(/“Média por grupo”/).waitFor()
    expect((await page.evaluate(() => lumacrest.scripts.list())).map(({ title }) => title)).toContain(
      'Média por grupo',
    )
    const [first, second] = received().map(({ body }) => body as Record<string, unknown>)
    // `toEqual` fails on any further key with a value, so neither cells nor the full path can slip
    // in. The table's 11 + 6 + 4 bytes make 21, and its summary speaks of 2 rows and 2 columns.
    expect(first).toEqual({
      prompt: 'Média por grupo',
      destino: 'playground',
      contexto: {
        nivel: 'estrutura',
        folderPath: 'dados',
        fileCount: 1,
        files: [
          {
            relPath: 'clinica.csv',
            kind: 'table',
            sizeBytes: 21,
            resumo: expect.stringMatching(/^2 .* · 2 /),
          },
        ],
        bids: null,
        amostrado: false,
        colunas: { 'clinica.csv': ['grupo', 'nota'] },
      },
    })
    // The inserted code went along, which shows that the card is made from the editor's content.
    expect(second).toMatchObject({ destino: 'card', codigo_atual: expect.stringContaining('tapply') })
  } finally {
    await close()
    portal.close()
  }
})
