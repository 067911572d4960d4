/** Why the application cannot open, in a sentence for the person who starts it. */
export class CannotOpen extends Error {}
