import { type ChildProcess, spawn } from 'node:child_process'
import { setTimeout } from 'node:timers/promises'
import { eachLine, inTime, isWindows } from '@velmora/ground'
import type { Off } from '../platform.ts'
import { ASIDE } from '../win32/WinWindow.ts'
import { Connection, GoneError } from './Connection.ts'
import { openAppWindow } from './openAppWindow.ts'
import { PageRequest } from './PageRequest.ts'
import { prepareProfile } from './profile.ts'
import type { Commands, Events } from './protocol.ts'
import { FORBIDDEN, isForbidden, whyEnded } from './whyEnded.ts'

interface Options {
  readonly program: () => string
  /** Whether there is another program to take in place of one that can't be used. */
  readonly passOver: (program: string) => boolean
  readonly profile: () => string
  /** Hosts that pages may reach at all. */
  readonly reachableHosts: readonly string[]
  readonly env: NodeJS.ProcessEnv
}

/** Whoever asked for a page decides what it may load. */
export interface PageOwner {
  /** Whether the user may open the browser's developer tools. */
  readonly devTools: boolean
  attach(target: Target): void
  requested(request: PageRequest): Promise<void>
  /** The page ended, alone or with the whole browser. */
  ended(browserLives: boolean): void
}

/** A page in the browser. */
export interface Target {
  readonly id: string
  send<M extends keyof Commands>(method: M, params: Commands[M][0]): Promise<Commands[M][1]>
  on<E extends keyof Events>(event: E, listener: (params: Events[E]) => void): Off
  close(): void
}

interface Running {
  readonly program: string
  readonly process: ChildProcess
  readonly connection: Connection
  /** By the id of the page's main frame. */
  readonly owners: Map<string, { readonly session: string; readonly owner: PageOwner }>
}

/** The page that the browser has been asked for. */
interface Wanted {
  readonly url: string
  readonly owner: PageOwner
  readonly opened: () => void
  readonly failed: (error: Error) => void
}

const MAX_STARTS = 5
const LINES_KEPT = 20
const ANSWER_TIMEOUT_MS = 30_000

const WINDOWS_SWITCHES = [
  // Edge may start itself anew for old programs, and every browser does so without an administrator's rights. The pipe
  // is lost then.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  // They would ask the user in a window of their own.
  '--no-default-browser-check',
  '--disable-search-engine-choice-screen',
  '--no-service-autorun',
]

/** What every window starts with; the main window then needs no second size. */
const FIRST_SIZE = '1200,800'

/**
 * The browser process behind all windows. It starts once, before the first window is wanted, and again when a
 * window is wanted after it ended.
 */
export class Browser {
  readonly #options: Options
  #running: Running | undefined
  #version = ''
  /** The last lines of its error output, of several starts: the end of one is heard before its last words. */
  readonly #said: string[] = []
  /** The programs that said so. */
  readonly #forbidden = new Set<string>()
  #wanted: Wanted | undefined

  constructor(options: Options) {
    this.#options = options
  }

  /** Empty until the browser has answered for the first time. */
  version(): string {
    return this.#version
  }

  /** Its number, while it runs. */
  process(): number | undefined {
    return this.#running?.process.pid
  }

  /** Throws when there is no browser to start, or no desktop. */
  start(): Running {
    if (this.#running) return this.#running
    const { profile, env } = this.#options
    if (process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY)
      throw new Error('Velmora needs a desktop to show its window on. Start it from one.')
    const folder = profile()
    prepareProfile(folder)
    const program = this.#options.program()
    const child = spawn(
      program,
      [
        `--user-data-dir=${folder}`,
        '--remote-debugging-pipe',
        '--no-startup-window',
        ...this.#switches(),
        ...this.#firstSwitches(),
      ],
      // In a group of its own, the browser outlives the Ctrl+C that asks Velmora to quit in order.
      { env, detached: true, stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] },
    )
    if (child.stderr)
      eachLine(child.stderr, line => {
        if (isForbidden(line)) this.#forbidden.add(program)
        this.#said.push(line)
        if (this.#said.length > LINES_KEPT) this.#said.shift()
      })
    const [, , , toBrowser, fromBrowser] = child.stdio
    if (!toBrowser || !('write' in toBrowser) || !fromBrowser || !('read' in fromBrowser))
      throw new Error('The browser has no pipe.')
    const connection = new Connection(toBrowser, fromBrowser)
    const running: Running = { program, process: child, connection, owners: new Map() }
    this.#running = running
    child.on('error', () => this.#ended(running))
    child.on('exit', () => this.#ended(running))

    connection.on('Fetch.requestPaused', paused => {
      const request = new PageRequest(paused, connection)
      const known = running.owners.get(paused.frameId)
      // A frame inside a page is nobody's.
      if (known) known.owner.requested(request).catch(() => request.refuse())
      else request.refuse()
    })
    connection.on('Target.attachedToTarget', event => this.#attached(running, event))
    connection.on('Target.detachedFromTarget', ({ sessionId }) => {
      for (const [id, { session }] of running.owners) if (session === sessionId) endPage(running, id, true)
    })
    connection.on('Target.targetCreated', ({ targetInfo: { targetId, url } }) => {
      const allowed = [...running.owners.values()].some(({ owner }) => owner.devTools)
      if (url.startsWith('devtools:') && !allowed) closePage(connection, targetId)
    })
    void this.#introduce(connection)
    return running
  }

  /**
   * Opens a window without browser controls, one at a time; resolves when its page is attached to the owner.
   */
  async open(url: string, owner: PageOwner): Promise<void> {
    await this.#untilRunning()
    const { program, profile, env } = this.#options
    const opened = new Promise<void>((resolve, reject) => {
      this.#wanted = { url, owner, opened: resolve, failed: reject }
      const browser = { program: program(), profile: profile(), switches: this.#switches(), env }
      openAppWindow(url, browser).catch(reject)
    })
    const problem = `The browser ${program()} opened no window. Start Velmora again.`
    try {
      await inTime(opened, ANSWER_TIMEOUT_MS, problem)
    } finally {
      this.#wanted = undefined
    }
  }

  /** The browser of a Velmora that has just ended may still hold the profile; a new one ends at once then. */
  async #untilRunning(): Promise<void> {
    for (let tries = 1; ; tries++) {
      const running = this.start()
      const { program, process: browser, connection } = running
      const problem = `The browser ${program} does not answer. Velmora needs Chrome, Chromium or Edge.`
      try {
        await inTime(connection.send('Browser.getVersion', {}), ANSWER_TIMEOUT_MS, problem)
        return
      } catch (error) {
        if (!(error instanceof GoneError)) {
          browser.kill()
          throw error
        }
        this.#ended(running)
        if (tries < MAX_STARTS && !this.#forbidden.has(program)) {
          await setTimeout(500)
          continue
        }
        if (!this.#options.passOver(program)) throw this.#unusable(program)
        tries = 0
      }
    }
  }

  #unusable(program: string): Error {
    if (this.#forbidden.size > 0) return new Error(FORBIDDEN)
    return new Error(
      `The browser ${program} ends as soon as it starts. ${whyEnded(program, this.#said)}`.trim(),
    )
  }

  /** A page that nobody asked for, such as a browser window from a dropped file, is closed at once. */
  #attached(
    { connection, owners }: Running,
    { sessionId, targetInfo: { targetId, url } }: Events['Target.attachedToTarget'],
  ): void {
    const wanted = this.#wanted
    if (wanted?.url !== url) {
      closePage(connection, targetId)
      return
    }
    this.#wanted = undefined
    owners.set(targetId, { session: sessionId, owner: wanted.owner })
    wanted.owner.attach({
      id: targetId,
      send: (method, params) => connection.send(method, params, sessionId),
      on: (event, listener) => connection.on(event, listener, sessionId),
      close: () => closePage(connection, targetId),
    })
    wanted.opened()
  }

  #ended(running: Running): void {
    if (this.#running !== running) return
    this.#running = undefined
    running.connection.close()
    this.#wanted?.failed(new GoneError())
    this.#wanted = undefined
    for (const id of [...running.owners.keys()]) endPage(running, id, false)
  }

  async #introduce(connection: Connection): Promise<void> {
    try {
      const [{ product }] = await Promise.all([
        connection.send('Browser.getVersion', {}),
        connection.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
        connection.send('Target.setAutoAttach', {
          autoAttach: true,
          waitForDebuggerOnStart: false,
          flatten: true,
          filter: [{ type: 'page' }],
        }),
        // The developer tools begin as one of these. The browser offers them in its menu for texts.
        connection.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'other' }] }),
        connection.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
        connection.send('Browser.grantPermissions', { permissions: [] }),
      ])
      this.#version = product.replace(/^.*\//, '')
    } catch (error) {
      if (!(error instanceof GoneError)) throw error
    }
  }

  /** The sandbox can't run for root, and the warnings about our switches would cover the page. */
  #switches(): string[] {
    return [
      '--test-type',
      // The first would ask the user of Edge to sign in, the second studies in the background how the browser is used.
      // Of several such switches the browser heeds only the last.
      '--disable-features=msForceBrowserSignIn,SegmentationPlatform',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...(isWindows() ? WINDOWS_SWITCHES : []),
    ]
  }

  #firstSwitches(): string[] {
    const { env, reachableHosts } = this.#options
    const reachable = reachableHosts.map(host => `, EXCLUDE ${host}`).join('')
    return [
      `--window-size=${FIRST_SIZE}`,
      `--host-resolver-rules=MAP * ~NOTFOUND${reachable}`,
      '--no-proxy-server',
      // The interface makes an error as it begins, and for whoever watches its page as we do, the browser reads its
      // whole code again to find the error's place. That took 30 ms of each start.
      '--js-flags=--no-enable-lazy-source-positions',
      // With no other computer to talk to, the network needs no process of its own. That spares a tenth of the start.
      '--enable-features=NetworkServiceInProcess2',
      // Only our own pages ever come here. Kept apart, each would need a second process for its first page: 30 ms more.
      '--disable-site-isolation-trials',
      // Calls to other computers obey neither a page's policy nor the rule for host names.
      '--webrtc-ip-handling-policy=disable_non_proxied_udp',
      '--no-first-run',
      '--disable-extensions',
      '--disable-sync',
      '--disable-background-networking',
      '--disable-component-update',
      // A window that waits for its first picture lies outside the screen, and has to paint there.
      '--disable-backgrounding-occluded-windows',
      '--hide-crash-restore-bubble',
      // After a newer browser was here, an older one would say in a window of its own that it can't read all that is in
      // the profile. Nothing in there matters to the user.
      '--noerrdialogs',
      // Without it the browser asks for the desktop's password store, which may ask the user for a password.
      '--password-store=basic',
      ...(env.DISPLAY ? ['--ozone-platform=x11'] : []),
      // There a window waits for its first picture. On X11 it is put there before it appears.
      ...(isWindows() ? [`--window-position=${ASIDE},${ASIDE}`] : []),
    ]
  }
}

function closePage(connection: Connection, targetId: string): void {
  connection.send('Target.closeTarget', { targetId }).catch(() => undefined)
}

function endPage({ connection, owners }: Running, id: string, browserLives: boolean): void {
  const ended = owners.get(id)
  if (!ended) return
  owners.delete(id)
  connection.endSession(ended.session)
  ended.owner.ended(browserLives)
}
