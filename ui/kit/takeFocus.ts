/** As the `ref` of a control: it has the focus from its first frame on, with the caret behind what it holds. */
export function takeFocus(control: HTMLElement | null): void {
  const isField = control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement
  // A number or a date has no caret to place. Done first, since a field may select its text when it gets the focus.
  if (isField && control.selectionStart !== null)
    control.setSelectionRange(control.value.length, control.value.length)
  control?.focus({ preventScroll: true })
}
