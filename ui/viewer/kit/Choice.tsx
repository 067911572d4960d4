import { Button, type ButtonProps } from '../../shell'

/** A button that stays pressed while its choice is the one in force. */
export function Choice({ chosen, ...button }: ButtonProps & { chosen: boolean }) {
  return <Button size="sm" variant="subtle" pressed={chosen} {...button} />
}
