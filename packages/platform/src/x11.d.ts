/** The part of the package `x11` that Velmora uses; it comes without types. */
declare module 'x11' {
  export function createClient(
    options: { display: string; auth?: { name?: string; data?: string } },
    connected: (error: Error | null, display: XServer) => void,
  ): XClient

  /** Answering true keeps an error from being reported on the client a second time. */
  export type XReply<T> = (error: XError | null, value: T) => boolean

  export interface XError extends Error {
    /** The number of the error in the X11 protocol. */
    readonly error: number
  }

  export interface XServer {
    readonly client: XClient
    readonly screen: readonly [XScreen, ...XScreen[]]
    readonly min_keycode: number
    readonly max_keycode: number
  }

  export interface XScreen {
    readonly root: number
    readonly pixel_width: number
    readonly pixel_height: number
  }

  export interface XClient {
    readonly atoms: Readonly<Record<string, number>>
    on(event: 'event', listener: (event: XEvent) => void): this
    on(event: 'error', listener: (error: Error) => void): this
    on(event: 'end', listener: () => void): this
    terminate(): void
    InternAtom(onlyIfExists: boolean, name: string, reply: XReply<number>): void
    GetProperty(
      remove: 0 | 1,
      window: number,
      name: number,
      type: number,
      offset: number,
      words: number,
      reply: XReply<XProperty>,
    ): void
    /** One row of key symbols for each key code. */
    GetKeyboardMapping(first: number, count: number, reply: XReply<readonly (readonly number[])[]>): void
    GrabKey(
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      keycode: number,
      pointerMode: 0 | 1,
      keyboardMode: 0 | 1,
      reply: XReply<void>,
    ): void
    UngrabKey(window: number, keycode: number, modifiers: number): void
    ChangeWindowAttributes(
      window: number,
      values: { readonly eventMask?: number; readonly overrideRedirect?: 0 | 1 },
    ): void
    ConfigureWindow(window: number, values: { readonly x: number; readonly y: number }): void
    GetGeometry(window: number, reply: XReply<XGeometry>): void
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    ChangeProperty(
      mode: 0,
      window: number,
      name: number,
      type: number,
      bits: 8 | 32,
      data: string | readonly number[],
    ): void
    SendEvent(to: number, propagate: 0 | 1, eventMask: number, event: XSentEvent): void
    off(event: 'event', listener: (event: XEvent) => void): this
    QueryPointer(window: number, reply: XReply<XPointer>): void
    RaiseWindow(window: number): void
    require(extension: 'randr', reply: XReply<XRandr>): void
    require(extension: 'shape', reply: XReply<XShape>): void
  }

  /** The parts of a window that are drawn, or that hear the mouse. */
  export interface XShape {
    readonly Op: { readonly Set: number }
    readonly Kind: { readonly Input: number }
    Rectangles(op: number, kind: number, window: number, x: number, y: number, rectangles: readonly []): void
    /** Without a bitmap the whole window counts again. */
    Mask(op: number, kind: number, window: number, x: number, y: number, bitmap: 0): void
  }

  export interface XPointer {
    readonly rootX: number
    readonly rootY: number
  }

  export interface XGeometry {
    readonly width: number
    readonly height: number
  }

  export interface XSentEvent {
    readonly name: 'ClientMessage'
    readonly format: 32
    readonly wid: number
    readonly message_type: number
    readonly data: readonly number[]
  }

  export interface XProperty {
    readonly data: Buffer
  }

  export type XEvent =
    | {
        readonly name: 'KeyPress' | 'KeyRelease'
        readonly keycode: number
        /** The modifiers and buttons that were held down. */
        readonly buttons: number
        readonly time: number
      }
    | { readonly name: 'MappingNotify' }
    | { readonly name: 'CreateNotify'; readonly wid: number; readonly overrideRedirect: boolean }
    | { readonly name: 'PropertyNotify'; readonly wid: number; readonly atom: number }

  export interface XRandr {
    GetScreenResourcesCurrent(window: number, reply: XReply<XResources>): void
    GetCrtcInfo(crtc: number, configTimestamp: number, reply: XReply<XCrtc>): void
    /** 0 when none is marked. */
    GetOutputPrimary(window: number, reply: XReply<number>): void
  }

  export interface XResources {
    readonly crtcs: readonly number[]
    readonly config_timestamp: number
  }

  /** What drives a part of the picture to its outputs; without an output it is off. */
  export interface XCrtc {
    readonly x: number
    readonly y: number
    readonly width: number
    readonly height: number
    readonly output: readonly number[]
  }

  export const keySyms: Readonly<Record<string, { readonly code: number }>>
}
