/** The whole number at the beginning of a header's field. */
export function parseIntegerField(text: string | undefined): number | undefined {
  return finite(Number.parseInt(text ?? '', 10))
}

/** The decimal number at the beginning of a header's field. Some writers have a decimal comma: "-1,5", "1.234,5". */
export function parseNumberField(text: string | undefined): number | undefined {
  return finite(Number.parseFloat(text?.replace(/[.,](?=\d{3}[.,]\d)/, '').replace(',', '.') ?? ''))
}

function finite(value: number): number | undefined {
  return Number.isFinite(value) ? value : undefined
}

/** A date and time of padded digits as recordings tell it; null when there is no such month, day or time. */
export function localTime(...digits: [string, string, string, string, string, string]): string | null {
  const [year, month, day, hour, minute, second] = digits
  const isDate = month >= '01' && month <= '12' && day >= '01' && day <= '31'
  const isTime = hour <= '23' && minute <= '59' && second <= '59'
  return isDate && isTime ? `${year}-${month}-${day}T${hour}:${minute}:${second}` : null
}
