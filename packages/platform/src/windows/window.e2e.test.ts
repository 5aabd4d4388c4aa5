import { execFileSync } from 'node:child_process'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { PATIENCE } from '../../../../test/support/patience.ts'
import { createPlatform } from '../createPlatform.ts'
import type { AppWindow, Platform, WindowOptions } from '../platform.ts'

let desktop: Desktop
let platform: Platform
let window: AppWindow
const refused = vi.fn()
const request = vi.fn((_url: string) => false)

const POLICY = "script-src 'self'"
const PAGE = `<!doctype html><title>Tested</title>
<a id="link" href="https://example.com/link">Link</a>
<a id="blank" href="https://example.com/blank" target="_blank">New window</a>
<a id="download" href="data:text/plain,x" download="x.txt">Download</a>
<form action="https://example.com/form"><button>Send</button></form>
<input id="field">`

/** Two small pictures of one colour. */
const [RED, BLUE] = [
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAMAAAAoLQ9TAAAAA1BMVEX/AAAZ4gk3AAAADUlEQVQY02NgGAXIAAABEAAB7JfjegAAAABJRU5ErkJggg==',
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAMAAAAoLQ9TAAAAA1BMVEUAAP+KeNJXAAAADUlEQVQY02NgGAXIAAABEAAB7JfjegAAAABJRU5ErkJggg==',
].map(text => Buffer.from(text, 'base64')) as [Buffer, Buffer]

beforeAll(async () => {
  desktop = await startDesktop()
  platform = createPlatform(desktop.env)
  const dir = join(desktop.home, 'data')
  mkdirSync(dir)
  platform.host.useDataDir(dir)
  platform.scheme.register('app')
  platform.scheme.serve(async ({ url }) => ({
    status: 200,
    headers: { 'Content-Type': 'text/html', 'Content-Security-Policy': POLICY },
    body: Buffer.from(url === 'app://velmora/index.html' ? PAGE : 'Another page'),
  }))
  platform.guard({ request, refused })
  platform.channels.answer('echo', (from, ...values) => ({ from, values }))
  platform.channels.answer('fail', () => Promise.reject(new Error('It is broken.')))
  expect(await platform.host.claimSingle()).toBe(true)
  window = await open()
})
afterAll(() => desktop.stop())

async function open(options: Partial<WindowOptions> = {}): Promise<AppWindow> {
  const opened = platform.createWindow({
    title: 'Tested',
    width: 900,
    height: 600,
    icon: () => RED,
    background: '#ffffff',
    bridgeScript: 'globalThis.bridge = host; host.on("event", value => { globalThis.heard = value })',
    devTools: false,
    spellCheck: true,
    frame: 'system',
    ...options,
  })
  await opened.load('app://velmora/index.html')
  return opened
}

const run = (script: string): Promise<unknown> => window.page.run(script)
/** Waits until a check neither throws nor answers false. */
const until = (check: () => unknown): Promise<unknown> =>
  vi.waitFor(async () => expect(await check()).not.toBe(false), PATIENCE)
/** A busy window manager may pass over the first wish. */
const bringToFront = () =>
  until(() => {
    window.show(true)
    return isInFront(window)
  })
const xdotool = (...args: string[]): string =>
  execFileSync('xdotool', args, { env: desktop.env, encoding: 'utf8' })
/** Its page feels the focus already while the window waits outside the screen, where no key reaches it. */
const isInFront = (shown: AppWindow): boolean =>
  shown.focused() && xdotool('getactivewindow') === xdotool('getwindowfocus')
const untilInFront = (shown: AppWindow): Promise<unknown> => until(() => isInFront(shown))
const shownWindows = (): string[] => {
  try {
    return xdotool('search', '--onlyvisible', '--name', '.').trim().split('\n')
  } catch {
    return []
  }
}

test('requests and events carry plain data whole, with their sender', async () => {
  expect(
    await run(
      'bridge.request("echo", [1, undefined, NaN]).then(({ from, values }) => [from.frame, values.map(String)])',
    ),
  ).toEqual([{ address: 'app://velmora/index.html', top: true }, ['1', 'undefined', 'NaN']])
  await expect(run('bridge.request("fail", [])')).rejects.toThrow('It is broken.')
  window.page.push('event', { a: [undefined] })
  await until(() => run('globalThis.heard && "0" in heard.a'))
  expect(await run('Object.keys(globalThis).filter(name => /velmora/i.test(name))')).toEqual([])
})

test('a long message arrives whole, and before what is told after it', async () => {
  await run('globalThis.order = []; void bridge.on("event", text => order.push(text.length))')
  const lengths = [5_000_000, 1, 2]
  for (const length of lengths) window.page.push('event', '’'.repeat(length))
  await until(() => run('order.length === 3'))
  expect(await run('order')).toEqual(lengths)
})

test('a page can leave neither by itself nor by a click, and nothing leaves it', async () => {
  await run('globalThis.mark = 1')
  const attempts: [script: string, ...refused: string[]][] = [
    ['location.href = "https://example.com/script"', 'navigation', 'https://example.com/script'],
    ['location.href = "about:blank"', 'navigation', 'about:blank'],
    ['location.href = "/other.html"', 'navigation', 'app://velmora/other.html'],
    ['document.getElementById("link").click()', 'navigation', 'https://example.com/link'],
    ['document.querySelector("form button").click()', 'navigation', 'https://example.com/form?'],
    ['document.getElementById("blank").click()', 'window', 'https://example.com/blank'],
    ['String(open("https://example.com/open"))', 'window', 'https://example.com/open'],
  ]
  for (const [script, ...attempt] of attempts) {
    refused.mockClear()
    await run(script)
    await until(() => expect(refused.mock.calls).toEqual([attempt]))
  }
  await run('document.getElementById("download").click()')
  const blocked = (script: string) => run(`(async () => ${script})().then(() => false, () => true)`)
  expect(await blocked('fetch("https://example.com/data")')).toBe(true)
  expect(request).toHaveBeenCalledWith('https://example.com/data')
  expect(await blocked('navigator.clipboard.writeText("x")')).toBe(true)
  expect(await run('Notification.requestPermission()')).toBe('denied')
  expect(await blocked('navigator.mediaDevices.getDisplayMedia()')).toBe(true)
  expect(await run('globalThis.mark')).toBe(1)
  expect(shownWindows()).toHaveLength(1)
})

test('a page can call no other computer', async () => {
  const called = vi.fn()
  const other = createSocket('udp4').on('message', called).bind(0, '127.0.0.1')
  await once(other, 'listening')
  await run(`(async () => {
    const call = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${other.address().port}' }] })
    call.createDataChannel('')
    await call.setLocalDescription()
    while (call.iceGatheringState !== 'complete') await new Promise(resolve => setTimeout(resolve, 20))
  })()`)
  other.close()
  expect(called).not.toHaveBeenCalled()
})

test('a page that sends nonsense stops nobody else', async () => {
  for (const text of ['{', 'null', '["state"]', '["send","event",1]'])
    expect(
      await run(`{
        const { stringify } = JSON
        JSON.stringify = () => ${JSON.stringify(text)}
        bridge.send('event', [])
        JSON.stringify = stringify
        'sent'
      }`),
    ).toBe('sent')
})

test('a frame inside the page gets no bridge', async () => {
  const names = await run(`(() => {
    const frame = document.createElement('iframe')
    document.body.append(frame)
    const found = Object.getOwnPropertyNames(frame.contentWindow).filter(name => /bridge|velmora/i.test(name))
    frame.remove()
    return found
  })()`)
  expect(names).toEqual([])
})

test('a page can object to being unloaded', async () => {
  expect(await window.page.mayUnload()).toBe(true)
  await run("globalThis.object = event => event.preventDefault(), addEventListener('beforeunload', object)")
  expect(await window.page.mayUnload()).toBe(false)
  await run("removeEventListener('beforeunload', object)")
  expect(await window.page.mayUnload()).toBe(true)
})

test('closing can be cancelled, and a hidden window comes back as it was', async () => {
  window.show(true)
  await untilInFront(window)
  await run('document.getElementById("field").value = "kept"')
  const off = window.on('close', request => {
    request.cancel()
    window.hide()
  })
  for (let times = 0; times < 2; times++) {
    xdotool('key', 'alt+F4')
    await until(async () => expect(await run('document.visibilityState')).toBe('hidden'))
    await until(() => expect(shownWindows()).toEqual([]))
    expect([window.visible(), window.focused()]).toEqual([false, false])
    window.show(true)
    await untilInFront(window)
    expect(await run('document.getElementById("field").value')).toBe('kept')
  }
  off()
  const closed = vi.fn()
  window.on('closed', closed)
  xdotool('key', 'alt+F4')
  await until(() => expect(closed).toHaveBeenCalledOnce())
  expect(window.destroyed()).toBe(true)
  window = await open()
})

test('a maximised window stays so when it is shown again', async () => {
  const large = await open()
  const width = () => large.page.run('outerWidth')
  large.show(true)
  await untilInFront(large)
  // From the window manager's menu, which may open too late for the letter.
  await until(async () => {
    xdotool('key', 'Escape', 'alt+space', 'x')
    expect(await width()).toBe(1600)
  })
  for (const putAway of [() => {}, () => large.minimise(), () => large.hide()]) {
    putAway()
    large.show(true)
    await untilInFront(large)
    await until(async () => expect(await width()).toBe(1600))
  }
  large.destroy()
})

test('shortcuts are the page’s and not the browser’s, and claimed keys come here', async () => {
  const claimed = vi.fn()
  window.page.claimKeys(['='], claimed)
  await run(`globalThis.letters = '', addEventListener('keydown', ({ key, defaultPrevented }) => {
    if (key.length === 1 && !defaultPrevented) letters += key
  })`)
  await bringToFront()
  // One that still closes could take the focus with it.
  await until(() => expect(shownWindows()).toHaveLength(1))
  // The browser drops what is typed before it has drawn the page.
  await until(async () => {
    xdotool('key', 'a')
    return (await run('letters')) !== ''
  })
  for (const keys of [
    'ctrl+n',
    'ctrl+shift+n',
    'ctrl+t',
    'F12',
    'ctrl+shift+i',
    'ctrl+r',
    'ctrl+p',
    'ctrl+shift+Delete',
    'ctrl+equal',
    'alt+d',
  ])
    xdotool('key', keys)
  await until(() => expect(claimed.mock.calls).toEqual([['=']]))
  await new Promise(r => setTimeout(r, 500))
  expect(shownWindows()).toHaveLength(1)
  await until(async () => expect(await run('letters')).toMatch(/^a+nNtIrpd$/))
})

test('a Greek keyboard copies with its own letter, and opens no windows either', async () => {
  const isLeftToBrowser = (held: string, key: string, code: string) =>
    run(`document.body.dispatchEvent(new KeyboardEvent('keydown', {
      ${held}: true, key: '${key}', code: '${code}', bubbles: true, cancelable: true,
    }))`)
  expect(await isLeftToBrowser('ctrlKey', 'ψ', 'KeyC')).toBe(true)
  expect(await isLeftToBrowser('ctrlKey', 'ν', 'KeyN')).toBe(false)
  // Others write letters of their own with Alt.
  expect(await isLeftToBrowser('altKey', 'ł', 'KeyL')).toBe(true)
})

test('the browser’s menu for texts opens no developer tools', async () => {
  await bringToFront()
  await run('document.getElementById("field").focus()')
  const pause = () => new Promise(r => setTimeout(r, 1000))
  xdotool('key', 'Menu')
  await pause()
  xdotool('key', 'Up', 'Return')
  await pause()
  await until(() => expect(shownWindows()).toHaveLength(1))
})

test('zooming scales the page and leaves its window', async () => {
  const size = () => run('[innerWidth, innerHeight]')
  const [width, height] = (await size()) as [number, number]
  for (const level of [1, 2]) window.page.setZoom(level)
  await until(async () => expect(await size()).toEqual([Math.round(width / 1.44), Math.round(height / 1.44)]))
  // Text stays sharp.
  expect(await run('devicePixelRatio')).toBeCloseTo(1.44)
  window.page.setZoom(0)
  await until(async () => expect(await size()).toEqual([width, height]))
  const [x, y] = (await run('[screenX + 100, screenY + 100]')) as [number, number]
  await run('addEventListener("wheel", event => { globalThis.turned = event.defaultPrevented })')
  xdotool('mousemove', String(x), String(y), 'keydown', 'ctrl', 'click', '4', 'keyup', 'ctrl')
  await until(() => run('globalThis.turned'))
})

test('a mark is drawn into the icon of the window', async () => {
  const marked = await open()
  marked.show(true)
  await until(() => marked.focused())
  const icon = () => {
    const focused = xdotool('getwindowfocus').trim()
    return execFileSync('xprop', ['-id', focused, '-notype', '32c', '_NET_WM_ICON'], {
      env: desktop.env,
      encoding: 'utf8',
    })
  }
  await until(() => expect(icon()).toContain(String(0xffff0000)))
  marked.setBadge(BLUE, '1 waiting for you')
  await until(() => expect(icon()).toContain(String(0xff0000ff)))
  expect(icon()).toContain(String(0xffff0000))
  marked.destroy()
})

test('a strip lies above other windows, takes no focus, and hears the pointer while clicks pass through', async () => {
  const strip = await open({
    title: 'Strip',
    width: 400,
    height: 46,
    frame: 'none',
    resizable: false,
    bridgeScript: `
      addEventListener('mouseover', () => host.send('over', []))
      addEventListener('mousedown', () => host.send('pressed', []))`,
  })
  const over = vi.fn()
  const pressed = vi.fn()
  platform.channels.listen('over', from => over(from.page))
  platform.channels.listen('pressed', from => pressed(from.page))
  strip.clicksPassThrough(true, true)
  strip.setBounds({ x: 600, y: 300, width: 400, height: 46 })
  // It still waits outside the screen, and its page says so.
  await strip.page.run('dispatchEvent(new Event("resize")), new Promise(done => setTimeout(done, 300))')
  strip.show(false)
  await bringToFront()

  const visible = () => strip.page.run('document.visibilityState === "visible" && innerHeight === 46')
  await until(visible)
  xdotool('mousemove', '650', '320')
  await until(() => expect(over).toHaveBeenCalledWith(strip.page.id))
  xdotool('click', '1')
  await new Promise(r => setTimeout(r, 200))
  expect(pressed).not.toHaveBeenCalled()
  strip.clicksPassThrough(false, true)
  await until(() => {
    xdotool('click', '1')
    expect(pressed).toHaveBeenCalledWith(strip.page.id)
  })
  expect(window.focused()).toBe(true)
  strip.hide()
  await until(async () => !(await visible()))

  strip.clicksPassThrough(true, true)
  strip.show(false)
  over.mockClear()
  await until(() => {
    xdotool('mousemove', '650', '600', 'mousemove', '650', '320')
    expect(over).toHaveBeenCalled()
  })
  strip.destroy()
})

/** Ends the browser's processes of a kind. */
function kill(kind: string): void {
  const found = execFileSync('pgrep', ['-f', `${kind}.*${desktop.home}`], { encoding: 'utf8' })
  for (const pid of found.trim().split('\n')) process.kill(Number(pid), 'SIGKILL')
}

test('a page that crashed and a browser that ended are reported, and load again', async () => {
  window.show(true)
  const gone = vi.fn()
  window.page.on('gone', gone)
  for (const kind of ['type=renderer', 'user-data-dir']) {
    gone.mockClear()
    kill(kind)
    await until(() => expect(gone).toHaveBeenCalledOnce())
    await window.load('app://velmora/index.html')
    expect(await run('document.title')).toBe('Tested')
    await untilInFront(window)
  }

  // The browser closes the window of a crashed page without asking it.
  const keep = vi.fn(request => request.cancel())
  window.on('close', keep)
  kill('type=renderer')
  xdotool('key', 'alt+F4')
  await until(() => expect(keep).toHaveBeenCalled())
  await window.load('app://velmora/index.html')
  await untilInFront(window)
})

test('a page that takes long for many keys isn’t taken for a stuck one', async () => {
  const { setInterval } = globalThis
  const fast = vi.spyOn(globalThis, 'setInterval')
  fast.mockImplementation(((look: () => void, ms: number) => setInterval(look, ms / 5)) as typeof setInterval)
  const slow = await open()
  fast.mockRestore()
  slow.show(true)
  await untilInFront(slow)
  const gone = vi.fn()
  slow.page.on('gone', gone)
  await slow.page.run(`field.focus()
    addEventListener('keydown', () => { for (const start = Date.now(); Date.now() - start < 100; ); })`)
  const text = 'possible values '.repeat(5)
  xdotool('type', '--delay', '0', text)
  await vi.waitFor(async () => expect(await slow.page.run('field.value')).toBe(text), 30_000)
  expect(gone).not.toHaveBeenCalled()
  slow.destroy()
  await untilInFront(window)
})

test('an older browser opens no window of its own about what a newer one has left', async () => {
  const gone = vi.fn()
  window.page.on('gone', gone)
  kill('user-data-dir')
  await until(() => expect(gone).toHaveBeenCalled())
  const history = new DatabaseSync(join(desktop.home, 'data/window-profile/Default/History'))
  history.exec("UPDATE meta SET value = '9999' WHERE key LIKE '%version'")
  history.close()
  await window.load('app://velmora/index.html')
  await new Promise(r => setTimeout(r, 1500))
  expect(() => xdotool('search', '--onlyvisible', '--name', 'error')).toThrow()
})
