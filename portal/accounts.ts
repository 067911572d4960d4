/*
 * Keeps accounts, their histories and their sign-in tokens in one `PortalData` value behind a
 * `DataFile`: edits run on a draft in `file.change`, reads go through `file.get`. `create` and
 * `check` answer an account stripped of password and history, which `signIn` or `signInPage` turns
 * into tokens. `holder`, `renew` and `signOut` later find those tokens by hash. Edits are
 * synchronous, so the slow password derivation has to happen outside them. Password attempts are
 * counted in memory alone, and a restart forgets them.
 */
import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { DataFile } from './data-file'

/**
 * The type arguments pick the form of scrypt without options, so its default cost applies. Another
 * cost or length would make the stored hashes stop matching.
 */
const derive = promisify<string, Buffer, number, Buffer>(scrypt)

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
const LIFE_MS = { access: DAY_MS, refresh: 90 * DAY_MS, page: 7 * DAY_MS }
const WRONG_PASSWORDS = { most: 10, withinMs: 15 * MINUTE_MS }
/**
 * Holds for each list by itself, not for both together.
 */
const HISTORY_KEPT = 1000

export interface Account {
  id: number
  email: string
  name: string
  institution: string
  research_area: string
  created_at: string
}

export type HistoryEntry = Record<string, string | number> & { created_at: string }
export interface History {
  searches: HistoryEntry[]
  downloads: HistoryEntry[]
}

/**
 * A field added here that must not leave the class has to be taken out in `withoutSecrets` too.
 */
interface StoredAccount extends Account {
  password: { salt: string; hash: string }
  history: History
}

/** Only the hash of a token is kept. All tokens of one sign-in share its `session`. */
interface StoredToken {
  hash: string
  kind: keyof typeof LIFE_MS
  session: string
  account: number
  expiresAt: number
}

export interface PortalData {
  accounts: StoredAccount[]
  tokens: StoredToken[]
}
export const EMPTY: PortalData = { accounts: [], tokens: [] }

export interface SignedIn {
  token: string
  refresh_token: string
  /**
   * End of the access token in `token`; the refresh token outlives it.
   */
  expires_at: string
  user: Account
}

/** Everything the portal knows of people. A refusal is answered as a word or null, never thrown. */
export class Accounts {
  private readonly attempts = new Map<string, number[]>()

  constructor(
    private readonly file: DataFile<PortalData>,
    private readonly now: () => number = Date.now,
  ) {}

  async create(person: Omit<Account, 'id' | 'created_at'>, password: string): Promise<Account | 'taken'> {
    const salt = randomBytes(16)
    const hash = await derive(password, salt, 64)
    // The search for a duplicate and the push share one edit with no await between them, so two
    // sign-ups with the same e-mail can't both succeed.
    return this.file.change((data) => {
      if (data.accounts.some((account) => sameEmail(account.email, person.email))) return 'taken'
      // One more than the highest id: 1, 2 and 5 give 6, and no accounts give 1.
      const account: StoredAccount = {
        id: 1 + data.accounts.reduce((highest, { id }) => Math.max(highest, id), 0),
        ...person,
        created_at: new Date(this.now()).toISOString(),
        password: { salt: salt.toString('base64'), hash: hash.toString('base64') },
        history: { searches: [], downloads: [] },
      }
      data.accounts.push(account)
      return withoutSecrets(account)
    })
  }

  /**
   * The account whose password this is. An unknown e-mail takes as long as a known one.
   * @param byApplication Whether the profile's own application asks. Its attempts are counted apart: others on this
   * computer could lock the person out with theirs.
   */
  async check(
    email: string,
    password: string,
    byApplication = false,
  ): Promise<Account | 'wrong' | 'too-many'> {
    const key = `${byApplication ? 'application' : 'anybody'} ${email.toLowerCase()}`
    // Clears all keys, not just this one, so that addresses tried once don't stay in the map.
    this.forgetOldAttempts()
    const attempts = this.attempts.get(key) ?? []
    // Refused tries aren't recorded and don't prolong the wait. With ten tries between minute 0
    // and minute 5, the next is heard at minute 15, when the first drops out.
    if (attempts.length >= WRONG_PASSWORDS.most) return 'too-many'
    // Counted before the slow comparison, so that many at once don't slip through.
    const attempt = this.now()
    this.attempts.set(key, [...attempts, attempt])

    const account = this.file.get().accounts.find((one) => sameEmail(one.email, email))
    const salt = account ? Buffer.from(account.password.salt, 'base64') : randomBytes(16)
    const expected = account ? Buffer.from(account.password.hash, 'base64') : randomBytes(64)
    // The derivation stands left of `||` on purpose. Testing `!account` first would answer unknown
    // e-mails sooner and so tell them apart.
    if (!timingSafeEqual(await derive(password, salt, 64), expected) || !account) return 'wrong'
    // Clears only this asker's count; the one under the other prefix stays.
    this.attempts.delete(key)
    return withoutSecrets(account)
  }

  signIn(account: Account): SignedIn {
    const session = randomBytes(12).toString('base64url')
    return this.file.change((data) => this.grant(data, session, account))
  }

  /** For the portal's own pages: the value of the browser's cookie. */
  signInPage(account: Account): string {
    const session = randomBytes(12).toString('base64url')
    return this.file.change((data) => this.issue(data, 'page', session, account.id))
  }

  /**
   * The new pair joins the old session, so a later `signOut` ends both. A second use can't stretch
   * the extra minute: used at 0 s the old token ends at 60 s, and used again at 50 s it still
   * does, because the earlier time wins.
   */
  renew(refreshToken: string): SignedIn | null {
    return this.file.change((data) => {
      // Looked up in the draft, not in `file.get()`, so that the new `expiresAt` below is saved.
      const used = this.find(data, 'refresh', refreshToken)
      const account = data.accounts.find(({ id }) => id === used?.account)
      if (!used || !account) return null
      // The answer may get lost: the old token serves for another minute.
      used.expiresAt = Math.min(used.expiresAt, this.now() + MINUTE_MS)
      return this.grant(data, used.session, withoutSecrets(account))
    })
  }

  /**
   * Removes the refresh token along with the access token, as both carry the session. An unknown
   * or expired token changes nothing and writes nothing.
   */
  signOut(kind: 'access' | 'page', token: string): void {
    const { session } = this.find(this.file.get(), kind, token) ?? {}
    if (!session) return
    this.file.change((data) => {
      data.tokens = data.tokens.filter((one) => one.session !== session)
    })
  }

  holder(kind: 'access' | 'page', token: string): Account | null {
    const id = this.find(this.file.get(), kind, token)?.account
    const account = this.file.get().accounts.find((one) => one.id === id)
    return account ? withoutSecrets(account) : null
  }

  /** The application repeats a record when our answer was lost: the same one twice within a minute counts once. */
  record(id: number, list: keyof History, entry: Record<string, string | number>): void {
    this.file.change((data) => {
      const history = data.accounts.find((account) => account.id === id)?.history
      if (!history) return
      const recent = this.now() - MINUTE_MS
      // Compares just the fields of `entry`, so a search repeated with another `results_count` is
      // a new record.
      const known = history[list].some(
        (old) =>
          Date.parse(old.created_at) > recent &&
          Object.entries(entry).every(([name, is]) => old[name] === is),
      )
      if (known) return
      history[list].unshift({ ...entry, created_at: new Date(this.now()).toISOString() })
      // The newest stands first, so the cut drops the oldest: 1001 entries become 1000. Without
      // `Math.min` a short list would be stretched with holes.
      history[list].length = Math.min(history[list].length, HISTORY_KEPT)
    })
  }

  /**
   * Hands out the stored object itself, not a copy; callers must not alter it.
   */
  history(id: number): History {
    const account = this.file.get().accounts.find((one) => one.id === id)
    return account?.history ?? { searches: [], downloads: [] }
  }

  private grant(data: PortalData, session: string, user: Account): SignedIn {
    return {
      token: this.issue(data, 'access', session, user.id),
      refresh_token: this.issue(data, 'refresh', session, user.id),
      expires_at: new Date(this.now() + LIFE_MS.access).toISOString(),
      user,
    }
  }

  /**
   * Works on the draft of a running `change`, and sweeps out expired tokens on the way. The answer
   * is the one chance to get the token, since only its hash is stored.
   */
  private issue(data: PortalData, kind: StoredToken['kind'], session: string, account: number): string {
    const token = randomBytes(32).toString('base64url')
    const now = this.now()
    data.tokens = data.tokens.filter((one) => one.expiresAt > now)
    data.tokens.push({ hash: hashOf(token), kind, session, account, expiresAt: now + LIFE_MS[kind] })
    return token
  }

  private find(
    data: Readonly<PortalData>,
    kind: StoredToken['kind'],
    token: string,
  ): StoredToken | undefined {
    // Hashes have equal length whatever was sent, which `timingSafeEqual` requires.
    const hash = Buffer.from(hashOf(token))
    return data.tokens.find(
      (one) =>
        one.kind === kind && one.expiresAt > this.now() && timingSafeEqual(Buffer.from(one.hash), hash),
    )
  }

  private forgetOldAttempts(): void {
    const oldest = this.now() - WRONG_PASSWORDS.withinMs
    for (const [key, times] of this.attempts) {
      const recent = times.filter((time) => time > oldest)
      if (recent.length) this.attempts.set(key, recent)
      else this.attempts.delete(key)
    }
  }
}

function sameEmail(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase()
}

/**
 * Unsalted, so that a token gives the same hash each time and can be looked up by it.
 */
function hashOf(token: string): string {
  return createHash('sha256').update(token).digest('base64url')
}

function withoutSecrets({ password: _password, history: _history, ...account }: StoredAccount): Account {
  return account
}
