const NAME = String.raw`(?:(?:^| )(?:d[aeo]s? )?\p{Lu}[\p{L}.'’-]*)+`
const FROM = String.raw`(?:[Vv](?:eio|em|ino|iene|ive)|[Mm]ora|[Ll]ives?|[Cc]ame)(?!\p{L}).{0,30} (?:d[aeo]|e[mn]|desde|from|in)`
const TO = '(?:[Mm](?:ud[oó]u?(?:-se)?|oved)|[Tt]ravell?ed|[Vv]iaj(?:a|ou|ó)) (?:a|para|to|from)'
const BEFORE = String.raw`(?<=(?<!\p{L})(?:${FROM}|${TO}|[Hh]ospital|[Dd]oença|[Ee]nfermedad|[Ss][ií]ndrome))`
const AFTER = '(?= (?:[Hh]ospital|[Cc]linic|[Dd]isease|[Ss]yndrome))'
const PLACE = new RegExp(String.raw`(?= (?:d[aeo]s? )?\p{Lu})${BEFORE}${NAME}|${NAME}${AFTER}`, 'gu')

/** A text without the places, hospitals and diseases that are called as people are: "veio de São Bernardo", "Turner disease". */
export function withoutPlaces(text: string): string {
  return text.replace(PLACE, '')
}
