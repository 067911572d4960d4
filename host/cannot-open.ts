/** Why the application cannot open. Whoever starts it says so in the person's language. */
export class CannotOpen extends Error {
  constructor(
    readonly reason: 'noBrowser' | 'noDisplay' | 'noProfile',
    options?: ErrorOptions,
  ) {
    super(reason, options)
  }
}
