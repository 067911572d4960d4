import { createRoot } from 'react-dom/client'
import { Placeholder } from './shell/Placeholder'

createRoot(document.getElementById('root')!).render(<Placeholder />)
