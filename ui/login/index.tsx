import { Placeholder } from '../shell'

export function LoginView() {
  return <Placeholder />
}
