import { type RefObject, useLayoutEffect, useRef } from 'react'
import { pressedIn, useUnclaimedKeys } from '../app/keys.ts'
import { takeFocus } from '../kit/index.ts'

/**
 * Whoever has just decided the last thing that the task waited for, or has resumed it, can type on at once: the reply
 * has the keyboard.
 */
export function useReplyAfter(reply: RefObject<HTMLElement | null>, waits: boolean): void {
  const waited = useRef(waits)
  useLayoutEffect(() => {
    if (waited.current && !waits && document.activeElement === document.body) takeFocus(reply.current)
    waited.current = waits
  }, [reply, waits])
}

/**
 * Letters typed where nothing takes them are meant for the reply: something that needs the user may just have taken the
 * keyboard from it.
 */
export function useStrayLetters(reply: RefObject<HTMLElement | null>): void {
  useUnclaimedKeys(event => {
    const { key, ctrlKey, altKey, metaKey } = event
    const isLetter = /^[\p{L}\p{N}]$/u.test(key) && !ctrlKey && !altKey && !metaKey
    const target = pressedIn(event)
    // The browser puts the letter into the field that has the focus by the end of this.
    if (isLetter && target instanceof Element && target.matches('body, main, h1, .decision'))
      takeFocus(reply.current)
  })
}

/** What now needs the user takes the keyboard, unless they have put it somewhere or begun to write. */
export function giveKeyboardTo(needs: Element): void {
  const focused = document.activeElement
  const isFree = focused instanceof HTMLTextAreaElement ? focused.value === '' : focused?.matches('body, h1')
  const card = needs.querySelector<HTMLElement>('.decision')
  if (isFree) takeFocus(card?.querySelector<HTMLElement>('.answer-row input') ?? card)
}
