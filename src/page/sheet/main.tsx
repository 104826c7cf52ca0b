import { createRoot } from 'react-dom/client'
import '../../shared/theme/tokens.css'
import '../theme/ground.css'
import { installIcons } from '../controls/icon'
import { RootLayout } from '../shell/root-layout'
import { CardSheet } from './cards'
import { Sheet } from './sheet'
import { loadTypefaces } from '../theme/typefaces'

installIcons(document)
loadTypefaces(document)
createRoot(document.getElementById('root')!).render(
  <RootLayout>{location.search.startsWith('?cards') ? <CardSheet /> : <Sheet />}</RootLayout>,
)
