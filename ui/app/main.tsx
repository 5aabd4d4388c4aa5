import { createRoot } from 'react-dom/client'
import { drafts } from '../store/drafts.ts'
import { watchUnsaved } from '../store/unsaved.ts'
import { appStore } from '../store/useAppStore.ts'
import '../styles/index.css'
import '../styles/app.css'
import { App } from './App.tsx'
import { watchPresses } from './onePress.ts'
import { UiReadySignal } from './UiReadySignal.tsx'
import { watchCutText } from './watchCutText.ts'
import { watchTyping } from './watchTyping.ts'

const page = document.documentElement
page.dataset.platform = /Mac OS X|Macintosh/.test(navigator.userAgent) ? 'mac' : 'other'

watchPresses(window)
watchTyping(document)
watchCutText(document)
watchUnsaved(document)
window.addEventListener('beforeunload', drafts.handOver)

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <>
      <App />
      <UiReadySignal />
    </>,
  )
}
appStore.init()
