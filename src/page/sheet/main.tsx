import { createRoot } from 'react-dom/client'
import '../../shared/theme/tokens.css'
import '../theme/ground.css'
import { installIcons } from '../controls/icon'
import { RootLayout } from '../shell/root-layout'
import { loadTypefaces } from '../theme/typefaces'
import { CardSheet } from './cards'
import { Sheet } from './sheet'

installIcons(document)
loadTypefaces(document)
createRoot(document.getElementById('root')!).render(
  <RootLayout>{location.search.startsWith('?cards') ? <CardSheet /> : <Sheet />}</RootLayout>,
)
