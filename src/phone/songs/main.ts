import './songs.css'
import { find } from '../common/dom'
import { isInvited, mode } from './computer'
import { offerSongs } from './fetching'
import { takeSongs } from './sending'

if (!isInvited) {
  find('#hint').textContent = '请用手机扫描演出电脑上的完整二维码。'
} else {
  const visit = mode === 'receive' ? takeSongs : offerSongs
  visit().catch((error: Error) => {
    find('#status').textContent = error.message
  })
}
