/*
 * Answers browsers with the portal's HTML pages, from sign-up and sign-in to the history and the
 * documentation. A request enters at answerPage, which picks a page by method and path, turns away
 * posts from another origin, finds the person behind the cookie and hands all this on as one
 * Visit. A page then builds its content and passes it to show for the common frame, or ends in a
 * redirect. A posted form must carry a key that can be redeemed before an account is created,
 * checked or signed out. Accounts and sessions are kept by the Accounts object, not here.
 */
import { createHash } from 'node:crypto'
import base from '../ui/shell/kit/base.css?raw'
import button from '../ui/shell/kit/button.css?raw'
import dataTable from '../ui/shell/kit/dataTable.css?raw'
import field from '../ui/shell/kit/field.css?raw'
import message from '../ui/shell/kit/message.css?raw'
import tokens from '../ui/shell/tokens.css?raw'
import type { Account, Accounts, HistoryEntry } from './accounts'
import { type Field, type Filled, form, formKey, redeemFormKey, signUpMistakes } from './forms'
import { Html, html } from './html'
import { type Answer, type PortalRequest, Refusal } from './http'
import { type Language, say, type Text } from './language'
import layout from './pages.css?raw'
import { MISTAKES, PAGES, REFUSALS, STUDY } from './texts'

const STYLE = [tokens, base, button, field, message, dataTable, layout].join('\n')
/**
 * The hash must cover the exact text between the style tags in show. A space or line break added
 * there, or escaped CSS, would make the browser drop the whole style.
 */
const STYLE_HASH = createHash('sha256').update(STYLE).digest('base64')
/**
 * Under default-src 'none' a script, image or font added to a page stays blocked until the policy
 * names it. no-store keeps account data and single-use form keys out of the cache.
 */
const HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': `default-src 'none'; style-src 'sha256-${STYLE_HASH}'; form-action 'self'; frame-ancestors 'none'; base-uri 'none'`,
  'Cache-Control': 'no-store',
}

const EMAIL: Field = { name: 'email', label: PAGES.email, type: 'email', complete: 'username' }
const SIGN_IN: Field[] = [
  EMAIL,
  { name: 'password', label: PAGES.password, type: 'password', complete: 'current-password' },
]
/**
 * signUp reads these names back from the posted form. If institution were renamed here alone, it
 * would be saved as an empty text.
 */
const SIGN_UP: Field[] = [
  { name: 'name', label: PAGES.name, complete: 'name' },
  EMAIL,
  {
    name: 'password',
    label: PAGES.password,
    type: 'password',
    complete: 'new-password',
    hint: PAGES.passwordHint,
  },
  { name: 'password_again', label: PAGES.passwordAgain, type: 'password', complete: 'new-password' },
  { name: 'institution', label: PAGES.institution, complete: 'organization', optional: true },
  { name: 'research_area', label: PAGES.researchArea, complete: 'off', optional: true },
]

interface Visit {
  request: PortalRequest
  accounts: Accounts
  /** Browsers share cookies among the ports of a computer, so the name tells whose it is. */
  cookie: string
  /**
   * Null without a cookie that stands for a session; profile and history then show the sign-in
   * form.
   */
  user: Account | null
}
type Page = (visit: Visit) => Promise<Answer> | Answer

/**
 * The link /portal/ is served by 'GET /portal', so request.path has to arrive without its final
 * slash. A known path with another method, such as POST /contato, counts as missing and gets 404.
 */
const PAGES_BY_PATH = new Map<string, Page>([
  ['GET /', home],
  ['GET /conta/registrar', (visit) => signUpPage(visit)],
  ['POST /conta/registrar', signUp],
  ['POST /conta/sair', signOut],
  ['GET /portal', profile],
  ['POST /portal', signIn],
  ['GET /portal/historico', history],
  ['POST /portal/historico', signIn],
  ['GET /documentacao', documentation],
  ['GET /contato', contact],
])

/** Answers a person's browser. */
export async function answerPage(request: PortalRequest, accounts: Accounts): Promise<Answer> {
  const origin = `http://${request.headers.host}`
  const cookie = `lumacrest_${new URL(origin).port}`
  const page = PAGES_BY_PATH.get(`${request.method} ${request.path}`) ?? missing
  const sender = request.headers.origin
  // Runs before the body is read, so a refused post does not use up its form key. A client that
  // sends no Origin passes here and still needs a key.
  if (request.method === 'POST' && sender !== undefined && sender !== origin) {
    throw new Refusal(403, REFUSALS.foreignHost)
  }
  const user = accounts.holder('page', cookieValue(request, cookie))
  return page({ request, accounts, cookie, user })
}

function home(visit: Visit): Answer {
  const { language } = visit.request
  return show(
    visit,
    PAGES.homeTitle,
    html`<p>${say(language, PAGES.homeText)}</p>
<p><a href="/documentacao">${say(language, PAGES.studyLink)}</a></p>
<div class="actions">
${!visit.user && html`<a class="button primary large" href="/conta/registrar">${say(language, PAGES.signUp)}</a>`}
<a class="button large" href="/portal/">${say(language, visit.user ? PAGES.account : PAGES.haveAccount)}</a>
</div>`,
  )
}

/**
 * Serves the first visit and the refused post alike: with filled it shows the values and mistakes
 * again under 422, without it an empty form under 200.
 */
function signUpPage(visit: Visit, filled?: Filled): Answer {
  const { language } = visit.request
  const content = html`<p class="dim">${say(language, PAGES.signUpText)}</p>
${form(language, SIGN_UP, PAGES.signUp, filled)}`
  return show(visit, PAGES.signUp, content, { status: filled ? 422 : 200, narrow: true })
}

async function signUp(visit: Visit): Promise<Answer> {
  const { accounts, request } = visit
  const values = new URLSearchParams(await request.body())
  const mistakes = signUpMistakes(values)
  // The empty name marks a mistake that belongs to no single field. The key is redeemed even when
  // fields are wrong, so it is good for one attempt, not for one success.
  if (!redeemFormKey(values)) mistakes.set('', MISTAKES.formExpired)
  if (mistakes.size) return signUpPage(visit, { values, mistakes })

  // An absent field becomes an empty text, and of 600 characters the first 500 are kept.
  const field = (name: string) => (values.get(name) ?? '').trim().slice(0, 500)
  const person = {
    name: field('name'),
    email: field('email'),
    institution: field('institution'),
    research_area: field('research_area'),
  }
  // The password goes in untrimmed, as spaces belong to it. A taken e-mail comes to light here
  // because signUpMistakes sees the form but not the accounts.
  const account = await accounts.create(person, values.get('password')!)
  if (account === 'taken') {
    return signUpPage(visit, { values, mistakes: new Map([['email', MISTAKES.emailTaken]]) })
  }
  const content = html`<p>${say(request.language, PAGES.createdText)}</p>
<p><b>${account.email}</b></p>`
  // No cookie is set: the new account still has to sign in.
  return show(visit, PAGES.created, content, { status: 201, narrow: true })
}

function signInPage(visit: Visit, filled?: Filled): Answer {
  const { language } = visit.request
  const content = html`${form(language, SIGN_IN, PAGES.signIn, filled)}
<p><a href="/conta/registrar">${say(language, PAGES.signUp)}</a></p>`
  return show(visit, PAGES.signIn, content, { status: filled ? 422 : 200, narrow: true })
}

/** Sent to the page that a person wanted to see, and leads back to it. */
async function signIn(visit: Visit): Promise<Answer> {
  const { accounts, request, cookie } = visit
  const values = new URLSearchParams(await request.body())
  const refuse = (mistake: Text) => signInPage(visit, { values, mistakes: new Map([['', mistake]]) })
  // Comes before the password check, so a form sent twice neither counts as a second attempt nor
  // opens a second session.
  if (!redeemFormKey(values)) return refuse(MISTAKES.formExpired)
  const account = await accounts.check((values.get('email') ?? '').trim(), values.get('password') ?? '')
  if (account === 'wrong') return refuse(REFUSALS.badCredentials)
  if (account === 'too-many') return refuse(REFUSALS.tooManyAttempts)
  // The path is one of the two routed here, /portal or /portal/historico, so the person lands on
  // the page they asked for. 604800 seconds are 7 days of 86400.
  return redirect(request.path, `${cookie}=${accounts.signInPage(account)}; Max-Age=604800`)
}

/**
 * With a key that is used up or expired the session stays as it was; the browser goes to the start
 * page in both cases.
 */
async function signOut({ accounts, request, cookie }: Visit): Promise<Answer> {
  const values = new URLSearchParams(await request.body())
  if (redeemFormKey(values)) accounts.signOut('page', cookieValue(request, cookie))
  return redirect('/')
}

function profile(visit: Visit): Answer {
  const { user, request } = visit
  if (!user) return signInPage(visit)
  const facts: [Text, string][] = [
    [PAGES.name, user.name],
    [PAGES.email, user.email],
    [PAGES.institution, user.institution],
    [PAGES.researchArea, user.research_area],
    [PAGES.since, date(request.language, user.created_at)],
  ]
  // Optional facts left empty at sign-up drop out, so no label stands without a value.
  const rows = facts
    .filter(([, value]) => value)
    .map(([label, value]) => html`<dt>${say(request.language, label)}</dt><dd>${value}</dd>`)
  return show(visit, PAGES.account, html`<dl>${rows}</dl>`)
}

function history(visit: Visit): Answer {
  const { user, accounts, request } = visit
  if (!user) return signInPage(visit)
  const { searches, downloads } = accounts.history(user.id)
  const content = html`<h2>${say(request.language, PAGES.searches)}</h2>
${table(request.language, searches, PAGES.noSearches, [
  [PAGES.query, 'query'],
  [PAGES.modality, 'modality'],
  [PAGES.results, 'results_count'],
])}
<h2>${say(request.language, PAGES.downloads)}</h2>
${table(request.language, downloads, PAGES.noDownloads, [
  [PAGES.dataset, 'dataset_id'],
  [PAGES.name, 'dataset_name'],
  [PAGES.file, 'filename'],
])}`
  return show(visit, PAGES.history, content)
}

/**
 * Puts the date of an entry in the first column and then one column for each pair of heading and
 * entry key, so the three pairs for searches give four columns. An empty list gives the sentence
 * in none instead.
 */
function table(language: Language, entries: HistoryEntry[], none: Text, columns: [Text, string][]): Html {
  if (!entries.length) return html`<p class="dim">${say(language, none)}</p>`
  const heads = columns.map(([label]) => html`<th>${say(language, label)}</th>`)
  const rows = entries.map(
    (entry) => html`<tr><td>${date(language, entry.created_at)}</td>
${columns.map(([, name]) => html`<td>${entry[name]}</td>`)}</tr>`,
  )
  return html`<div class="table"><table>
<thead><tr><th>${say(language, PAGES.when)}</th>${heads}</tr></thead><tbody>${rows}</tbody></table></div>`
}

function documentation(visit: Visit): Answer {
  const { language } = visit.request
  const steps = STUDY.map(
    ({ title, text }) => html`<li><h2>${say(language, title)}</h2><p>${say(language, text)}</p></li>`,
  )
  const content = html`<p>${say(language, PAGES.documentationText)}</p>
<ol>${steps}</ol>
<p class="dim">${say(language, PAGES.documentationMore)}</p>`
  return show(visit, PAGES.documentation, content)
}

function contact(visit: Visit): Answer {
  return show(visit, PAGES.contact, html`<p>${say(visit.request.language, PAGES.contactText)}</p>`)
}

function missing(visit: Visit): Answer {
  const { language } = visit.request
  const content = html`<p><a href="/">${say(language, PAGES.back)}</a></p>`
  return show(visit, REFUSALS.notFound, content, { status: 404 })
}

/**
 * Content must arrive as Html, since plain strings put into the template are escaped and their
 * tags would show as text.
 */
function show(
  { request: { language, path }, user }: Visit,
  title: Text,
  content: Html,
  { status = 200, narrow = false } = {},
): Answer {
  // '/portal/' loses its final slash before the comparison, so it is marked as current when the
  // path is '/portal'.
  const link = (to: string, text: Text) =>
    html`<a href="${to}" ${to.replace(/\/$/, '') === path && html`aria-current="page"`}>${say(language, text)}</a>`
  // Visitors without an account get no key. A signed-in person gets a new one with each page,
  // since a key cannot be redeemed twice.
  const leave = html`<form method="post" action="/conta/sair">${user && formKey()}
<button class="button subtle small">${say(language, PAGES.signOut)}</button></form>`
  const page = html`<!doctype html>
<html lang="${language === 'pt' ? 'pt-BR' : language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${say(language, title)} · Trevalion Lumacrest</title>
<style>${new Html(STYLE)}</style>
</head>
<body>
<header>
<b>Trevalion <span>Lumacrest</span></b>
${link('/', PAGES.portal)} ${link('/portal/', PAGES.account)} ${link('/portal/historico', PAGES.history)}
${link('/documentacao', PAGES.documentation)} ${link('/contato', PAGES.contact)}
<span class="spacer"></span>
${user && html`<span class="dim cut">${user.email}</span>${leave}`}
</header>
<main${narrow && html` class="narrow"`}>
<h1>${say(language, title)}</h1>
${content}
</main>
</body>
</html>`
  return { status, headers: HEADERS, body: page.source }
}

/**
 * 303 makes the browser fetch the target with GET, so reloading that page does not send the form
 * again.
 */
function redirect(to: string, cookie?: string): Answer {
  const headers: Record<string, string> = { Location: to }
  // Without Path=/ a cookie set at /portal/historico would be sent back only under /portal.
  // HttpOnly hides it from scripts, and Lax leaves it out of posts from other sites.
  if (cookie) headers['Set-Cookie'] = `${cookie}; Path=/; HttpOnly; SameSite=Lax`
  return { status: 303, headers }
}

function cookieValue(request: PortalRequest, name: string): string {
  const cookies = (request.headers.cookie ?? '').split(/;\s*/)
  // The equals sign is part of the match, so lumacrest_80 does not pick up the value of
  // lumacrest_8080.
  return cookies.find((cookie) => cookie.startsWith(`${name}=`))?.slice(name.length + 1) ?? ''
}

/**
 * The time is given in the time zone of the computer that runs the portal, whatever the language.
 */
function date(language: Language, iso: string): string {
  const locale = { pt: 'pt-BR', en: 'en-US', es: 'es-ES' }[language]
  return new Date(iso).toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' })
}
