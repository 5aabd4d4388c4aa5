import type { PowerEvent } from '../platform.ts'

/** What the thread with Velmora's message window is asked to do. */
export type Order =
  | { readonly do: 'take-keys'; readonly id: number; readonly modifiers: number; readonly key: number }
  | { readonly do: 'give-keys-back'; readonly id: number }
  | ({ readonly do: 'show-icon' } & TrayLook)
  | { readonly do: 'remove-icon' }
  | { readonly do: 'notify'; readonly title: string; readonly body: string; readonly icon: Uint8Array }

export interface TrayLook {
  /** The picture as Windows takes it for an icon. */
  readonly icon: Uint8Array
  readonly tip: string
  readonly menu: readonly MenuEntry[]
}

/** An entry without an id does nothing; null is a line. */
export type MenuEntry = { readonly id: number; readonly label: string; readonly enabled: boolean } | null

/** What the thread tells. An order is answered with whether Windows did it. */
export type News =
  | { readonly tell: 'ready'; readonly window: number }
  | { readonly tell: 'answer'; readonly order: number; readonly done: boolean }
  | { readonly tell: 'keys'; readonly id: number }
  | { readonly tell: 'icon'; readonly shown: boolean }
  | { readonly tell: 'icon-click' }
  | { readonly tell: 'menu'; readonly id: number }
  | { readonly tell: 'notice-click' }
  | { readonly tell: 'power'; readonly event: PowerEvent }

export interface ThreadData {
  /** Three numbers, which both sides also see while one of them is busy. */
  readonly ends: Int32Array
}

/** 1 once Velmora has ended its work, which the end of the Windows session waits for. */
export const WORK_ENDED = 0
/** 1 once the message window is gone, from when on Windows calls no code of the thread any more. */
export const THREAD_ENDED = 1
/** By what Windows knows the thread, once it waits for messages. */
export const THREAD = 2

/** Sent to the message window when an order waits. */
export const WAKE = 0x8002
