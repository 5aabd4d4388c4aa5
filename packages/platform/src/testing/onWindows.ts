import { execFileSync, spawn } from 'node:child_process'
import { homedir } from 'node:os'
import { setTimeout as pause } from 'node:timers/promises'
import type { PixelImage } from '../platform.ts'
import { userFolders } from '../system/userFolders.ts'
import { createWindowsServices } from '../win32/createWindowsServices.ts'
import { setIdentity } from '../win32/identity.ts'
import { lazy } from '../win32/native.ts'
import { rectAt } from '../win32/screens.ts'
import { showInExplorer } from '../win32/showInExplorer.ts'
import { user32 } from '../win32/user32.ts'
import { WinWindows } from '../win32/WinWindows.ts'

/** A program for the Node.js of Windows: uses everything that Windows offers, and writes a line for what it sees. */

const say = (name: string, value: unknown = true): void => console.log(JSON.stringify([name, value]))

const functions = lazy(koffi => {
  const library = koffi.load('user32.dll')
  const pressKey: (key: number, place: number, flags: number, extra: number) => void = library.func(
    'void __stdcall keybd_event(uint8 key, uint8 place, uint32 flags, intptr extra)',
  )
  const findWindow: (className: string, title: null) => number = library.func(
    'intptr __stdcall FindWindowW(str16 className, str16 title)',
  )
  const windowAt: (place: bigint) => number = library.func('intptr __stdcall WindowFromPoint(int64 place)')
  const isVisible: (window: number) => boolean = library.func('bool __stdcall IsWindowVisible(intptr window)')
  const getPlace: (window: number, edges: Buffer) => boolean = library.func(
    'bool __stdcall GetWindowRect(intptr window, void *edges)',
  )
  return { pressKey, findWindow, windowAt, isVisible, getPlace }
})
const { pressKey, findWindow, windowAt, isVisible, getPlace } = functions()

const services = createWindowsServices({
  command: [process.execPath, 'C:\\my "app"\\'],
  settings: () => ({ VELMORA_USER_DATA: 'C:\\data' }),
  warn: text => say('warning', text),
})
await secrets()
await login()
movedFolder()
say('screens', await services.screens())
await folder()
await windows()
await keys()
await tray()
await endOfSession()

async function secrets(): Promise<void> {
  const { vault } = services
  const sealed = await vault.seal('sk-Ω')
  say('sealed', [
    await vault.available(),
    Buffer.from(sealed).includes('sk-'),
    (await vault.open(sealed)).text,
  ])
  sealed[sealed.length - 20] = (sealed[sealed.length - 20] ?? 0) ^ 1
  say('changed', await vault.open(sealed).catch(() => 'refused'))
}

async function login(): Promise<void> {
  const { login } = services
  const seen = [login.get()]
  for (const on of [true, false]) {
    login.set(on, ['--hidden'])
    seen.push(login.get())
  }
  say(
    'login',
    seen.map(({ on, willStart }) => on && willStart),
  )
}

/** OneDrive moves a user's folders like this. */
function movedFolder(): void {
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'
  const place = '%USERPROFILE%\\OneDrive\\Документы'
  execFileSync('reg', ['add', key, '/v', 'Personal', '/t', 'REG_EXPAND_SZ', '/d', place, '/f'])
  const home = homedir()
  say(
    'user folders',
    userFolders()
      .slice(0, 3)
      .map(({ path }) => path.replace(home, '~')),
  )
}

async function folder(): Promise<void> {
  await showInExplorer('C:\\windows\\win.ini')
  const explorer = (): number => findWindow('ExplorerWClass', null)
  while (!explorer()) await pause(50)
  // It would come to the front whenever its window is done, and take the place of a later one.
  const close = 0x0010
  user32().postMessage(explorer(), close, 0, 0)
  while (explorer()) await pause(50)
  say('folder')
}

/** The browser isn't there, so Notepad takes its place, with its edit area for the page. */
async function windows(): Promise<void> {
  setIdentity('com.velmora.test')
  let notepad = spawn('notepad.exe')
  const owned = new WinWindows({
    browser: () => notepad.pid,
    command: ['velmora'],
    classes: { window: 'Notepad', page: 'Edit' },
  })
  const open = async (): Promise<void> => {
    notepad.kill()
    notepad = spawn('notepad.exe')
  }
  const window = await owned.claim('', open)
  if (!window) return say('no window')
  const look = { resizable: false, minimum: [0, 0], over: null, placed: false } as const
  // Higher than the screen.
  await window.trim({ x: 0, y: 0, width: 1270, height: 1000 })
  await window.appear(look, true)
  const edges = Buffer.alloc(16)
  getPlace(window.id, edges)
  const { y, height } = rectAt(edges, 0)
  say('fits the screen', y + height <= 900)
  await window.activate()
  // Another program's window follows when it gets to it.
  while (!(await window.isActive())) await pause(50)
  const seen = [isVisible(window.id)]
  await window.leaveTaskbar()
  seen.push(isVisible(window.id))
  await window.appear(look, true)
  say('window', [...seen, isVisible(window.id), await window.setBadge(null, '')])

  const strip = await owned.claim('', open)
  if (!strip) return say('no strip')
  await strip.appearAbove()
  await strip.trim({ x: 300, y: 100, width: 600, height: 46 })
  const isHit = (x: number, y: number): boolean => {
    const hit = windowAt(BigInt(x) | (BigInt(y) << 32n))
    return hit !== 0 && hit === windowAt(600n | (120n << 32n))
  }
  const page = [isHit(310, 110), isHit(890, 140), isHit(600, 90), isHit(600, 150)]
  const under = windowAt(600n | (120n << 32n))
  await strip.passClicks(true)
  say('strip', { page, passes: windowAt(600n | (120n << 32n)) !== under })
  await strip.restAside()
  say('strip rests', !isVisible(strip.id))
  notepad.kill()
}

async function keys(): Promise<void> {
  const { hotkey } = services
  const chord = (...held: number[]): void => {
    for (const key of held) pressKey(key, 0, 0, 0)
    for (const key of held.reverse()) pressKey(key, 0, 2, 0)
  }
  const [control, alt, esc, y] = [0x11, 0x12, 0x1b, 0x59]
  const pressed: string[] = []
  const register = (name: string) => hotkey.register(name, () => pressed.push(name))
  say('registered', [
    await register('Control+Alt+Escape'),
    await register('Control+Alt+Escape'),
    await register('Control+Alt+Y'),
    await register('Hyper+Y'),
  ])
  chord(control, alt, esc)
  chord(control, alt, y)
  await pause(1000)
  hotkey.release('Control+Alt+Y')
  await pause(500)
  chord(control, alt, y)
  await pause(500)
  say('pressed', pressed)
}

async function tray(): Promise<void> {
  const icon = (size: number): PixelImage => ({ size, rgba: new Uint8Array(size * size * 4).fill(255) })
  const tray = services.tray.create()
  const clicked = new Promise<void>(resolve => tray.onClick(resolve))
  const chosen = new Promise<void>(resolve => {
    tray.setMenu([{ label: 'Nothing running', enabled: false }, 'line', { label: 'Stop', run: resolve }])
  })
  tray.setTip('Velmora')
  tray.setIcon([icon(16), icon(32)])
  while (!services.tray.supported()) await pause(100)
  say('tray')
  await clicked
  say('tray clicked')
  await chosen
  say('tray menu')
  const opened = new Promise<void>((resolve, reject) =>
    services.notices.show(
      { title: 'Title', body: 'Body', icon: new Uint8Array() },
      { click: resolve, fail: reject },
    ),
  )
  await pause(500)
  // Wine shows the notification, but doesn't let a program find it.
  user32().postMessage(findWindow('VelmoraMessages', null), 0x8001, 0, 0x0405)
  await opened
  say('notification clicked')
}

/** As Windows tells it to every program. The process has to end by itself before the answer. */
async function endOfSession(): Promise<void> {
  const { power } = services
  const heard: string[] = []
  for (const event of ['lock-screen', 'unlock-screen', 'suspend', 'resume'] as const)
    power.on(event, () => heard.push(event))
  power.on('session-end', () => {
    say('power', heard)
    process.exit(0)
  })
  const window = findWindow('VelmoraMessages', null)
  for (const [message, what] of [
    [0x02b1, 7],
    [0x02b1, 8],
    [0x0218, 4],
    [0x0218, 18],
    [0x0011, 0],
    [0x0016, 1],
  ] as const)
    user32().postMessage(window, message, what, 0)
  await pause(20_000)
  say('did not end')
}
