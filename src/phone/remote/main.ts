import './remote.css'
import { keptInTab } from '../common/storage'
import { takeToken } from '../common/token'
import { createCommands } from './commands'
import { Computer } from './computer'
import { createShowPicker } from './library/shows'
import { createTools } from './library/tools'
import { createTracks } from './library/tracks'
import { createNotices } from './notices'
import { createPage } from './page'
import { createPolls } from './polls'
import { createConsole } from './prompter/console'
import { createEditor } from './prompter/editor'
import { createPrompter } from './prompter/prompter'
import { createSettings } from './settings'
import { createShare } from './share'
import { createShell } from './shell'
import { feelPresses } from './transport/press-feedback'
import { createSeek } from './transport/seek'
import { createTransport } from './transport/transport'
import { createVolume } from './transport/volume'

const tokenKey = `ombrix-remote-token:${location.pathname}`
const token = takeToken(() => keptInTab.read(tokenKey))
if (token) keptInTab.write(tokenKey, token)

const page = createPage()
const computer = new Computer(token)
const polls = createPolls(page, computer)
const commands = createCommands(page, computer, polls)

createShell(page)
createSettings(page)
createShare(page, token)
createShowPicker(page, commands)
createTools(page)
createTracks(page, commands)
createTransport(page, commands)
createNotices(page, computer, polls)
createSeek(page, commands)
createVolume(page, computer, polls)
createPrompter(page, computer, polls, createEditor(page, computer, polls))
createConsole(page, commands)
feelPresses()

void polls.refresh()
