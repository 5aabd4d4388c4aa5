import type { Target } from '../browser/Browser.ts'
import { BrowserWindow } from './BrowserWindow.ts'
import type { SystemWindow } from './SystemWindow.ts'
import { untilMinimised } from './windowState.ts'

const LOOK_EVERY_MS = 80

/** A strip above all other windows. The pointer is followed while its clicks pass through, since no event comes then. */
export class StripWindow extends BrowserWindow {
  #passClicks = false
  #forwardMoves = false
  #watch: NodeJS.Timeout | undefined
  #inside = false

  /** Anywhere else it would take the focus from the program that a task works in. */
  override async load(url: string): Promise<void> {
    if (!(await this.surroundings.opener.ownsWindows()))
      throw new Error('This system cannot show a strip above other windows yet.')
    return super.load(url)
  }

  override focusable(): boolean {
    return false
  }

  override alwaysOnTop(): boolean {
    return true
  }

  override clicksPassThrough(on: boolean, forwardMoves: boolean): void {
    this.#passClicks = on
    this.#forwardMoves = forwardMoves
    this.step((_target, own) => own?.passClicks(on))
    this.#follow()
  }

  override ended(browserLives: boolean): void {
    clearInterval(this.#watch)
    super.ended(browserLives)
  }

  protected override async appear(target: Target, own: SystemWindow | null): Promise<void> {
    await own?.appearAbove()
    // The browser moves no window that it takes for minimised.
    await untilMinimised(target, false)
    await this.place(target, own)
    await own?.passClicks(this.#passClicks)
    this.#follow()
  }

  protected override async disappear(_target: Target, own: SystemWindow | null): Promise<void> {
    await own?.restAside()
    this.#follow()
  }

  protected override async place(target: Target, own: SystemWindow | null): Promise<void> {
    await super.place(target, own)
    const { ratio } = this.page.state()
    const { x, y, width, height } = this.bounds()
    await own?.trim({ x: x * ratio, y: y * ratio, width: width * ratio, height: height * ratio })
  }

  #follow(): void {
    clearInterval(this.#watch)
    if (!this.#passClicks || !this.#forwardMoves || !this.visible()) return
    this.#watch = setInterval(() => this.step((target, own) => this.#look(target, own)), LOOK_EVERY_MS)
    this.#watch.unref()
  }

  async #look(target: Target, own: SystemWindow | null): Promise<void> {
    if (!own) return
    // Under window managers that draw shadows, the browser takes the clicks back some time after a window moved.
    await own.passClicks(true)
    const { ratio } = this.page.state()
    const { x: left, y: top, width, height } = this.bounds()
    const [pointerX, pointerY] = await own.pointer()
    const x = pointerX / ratio - left
    const y = pointerY / ratio - top
    const inside = x >= 0 && y >= 0 && x < width && y < height
    // Once outside is enough.
    if (inside || this.#inside) await target.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y })
    this.#inside = inside
  }
}
