const BEFORE = /(?:(?:yes|yep|ok|okay|great|good|fine|perfect|please|now|then)\W+)*/
const AFTER = /(?:\W+(?:now|then|please|thanks|thank you))*\W*/
const GO_AHEAD = new RegExp(`^${BEFORE.source}(?:do it|go ahead)${AFTER.source}$`, 'i')

/** Whether somebody who has read a plan wants it carried out as it is. */
export function isGoAhead(text: string): boolean {
  return GO_AHEAD.test(text)
}
