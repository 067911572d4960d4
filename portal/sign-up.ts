/** Makes an account as a person would: opens the sign-up page, fills in its form and sends it. */
export async function signUp(address: string, email: string, password: string, name = 'Ana Souza') {
  const page = `${address}/conta/registrar`
  const key = /name="form" value="([^"]+)"/.exec(await (await fetch(page)).text())?.[1] ?? ''
  const body = new URLSearchParams({ form: key, name, email, password, password_again: password })
  const answer = await fetch(page, { method: 'POST', body })
  if (answer.status !== 201) throw new Error(`The portal refused the account ${email}: ${answer.status}`)
}
