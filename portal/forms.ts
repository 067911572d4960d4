/*
 * Draws the forms of the portal's pages and judges what comes back. `form` puts a fresh key from
 * `formKey` into each form, and `redeemFormKey` uses it up on arrival. `signUpMistakes` answers
 * mistakes by field name, which a further call of `form` shows beside the values sent. The keys
 * live in this module's memory, so a restart voids forms that are still open.
 */
import { randomBytes } from 'node:crypto'
import { EMAIL } from '../shared/account'
import { type Html, html } from './html'
import { type Language, say, type Text } from './language'
import { MISTAKES, PAGES } from './texts'

const OPEN_FOR_MS = 60 * 60 * 1000
const FORMS_KEPT = 1000

export interface Field {
  name: string
  label: Text
  type?: 'text' | 'email' | 'password'
  complete: string
  /**
   * Affects only the label and the browser's `required`; `signUpMistakes` doesn't look at it.
   */
  optional?: boolean
  hint?: Text
}

/** What a person sent, and what is wrong with it by field name; "" stands for the whole form. */
export interface Filled {
  values: URLSearchParams
  mistakes: Map<string, Text>
}

/**
 * From key to the time it ends. A Map keeps the order of insertion, so the first key is the
 * oldest.
 */
const keys = new Map<string, number>()

/** A hidden field that lets the form be sent once, within an hour. */
export function formKey(): Html {
  const key = randomBytes(24).toString('base64url')
  keys.set(key, Date.now() + OPEN_FOR_MS)
  // Drops the oldest beyond the limit: the 1001st key pushes out the first, even if its hour isn't
  // over.
  for (const oldest of keys.keys()) {
    if (keys.size <= FORMS_KEPT) break
    keys.delete(oldest)
  }
  return html`<input type="hidden" name="form" value="${key}">`
}

export function redeemFormKey(values: URLSearchParams): boolean {
  const key = values.get('form') ?? ''
  const until = keys.get(key) ?? 0
  // Deleted before the time is compared, so that a key is spent whatever the outcome. A missing or
  // unknown key counts as ended at 0.
  keys.delete(key)
  return until > Date.now()
}

export function form(language: Language, fields: Field[], button: Text, filled?: Filled): Html {
  const whole = filled?.mistakes.get('')
  return html`<form method="post">
${formKey()}
${whole && html`<p class="alert error" role="alert">${say(language, whole)}</p>`}
${fields.map((field) => input(language, field, filled))}
<button class="button primary large">${say(language, button)}</button>
</form>`
}

function isEmail(text: string): boolean {
  return text.length <= 320 && EMAIL.test(text)
}

export function signUpMistakes(values: URLSearchParams): Map<string, Text> {
  const mistakes = new Map<string, Text>()
  const password = values.get('password') ?? ''
  if (!values.get('name')?.trim()) mistakes.set('name', MISTAKES.nameMissing)
  if (!isEmail(values.get('email')?.trim() ?? '')) mistakes.set('email', MISTAKES.emailForm)
  // Lengths 8 and 256 still pass. The repetition is compared only when the length fits, so a short
  // password brings one mistake, not two. Name and e-mail are trimmed just for the test; `values`
  // stays as sent.
  if (password.length < 8 || password.length > 256) mistakes.set('password', MISTAKES.passwordLength)
  else if (password !== values.get('password_again')) {
    mistakes.set('password_again', MISTAKES.passwordsDiffer)
  }
  return mistakes
}

function input(language: Language, field: Field, filled?: Filled): Html {
  const { name, type = 'text' } = field
  const mistake = filled?.mistakes.get(name)
  // Passwords are never sent back.
  const value = type === 'password' ? '' : (filled?.values.get(name) ?? '')
  // A mistake takes the place of the hint, and `aria-describedby` points to whichever is shown.
  const about = mistake ?? field.hint
  return html`<div class="field">
<label class="label" for="${name}">${say(language, field.label)}
${field.optional && html`<span class="faint">(${say(language, PAGES.optional)})</span>`}</label>
<input class="input large" id="${name}" name="${name}" type="${type}" value="${value}" autocomplete="${field.complete}"
 maxlength="${type === 'email' ? 320 : 256}" ${!field.optional && html`required`}
 ${mistake && html`aria-invalid="true"`} ${about && html`aria-describedby="${name}-about"`}>
${about && html`<p class="${mistake ? 'error' : 'hint'}" id="${name}-about">${say(language, about)}</p>`}
</div>`
}
