import { MenuBar } from '../shell'
import { Setup } from './Setup'
import './setup.css'

/** The set-up among the other screens, for those who come back to it. */
export function SetupView() {
  return <Setup firstStart={false} />
}

/** The set-up before anyone has signed in. It fills the window until the person goes on. */
export function FirstStart() {
  return (
    <div className="first-start">
      <header className="titlebar">
        <MenuBar />
      </header>
      <main>
        <Setup firstStart />
      </main>
    </div>
  )
}
