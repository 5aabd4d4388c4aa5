/** As the `ref` of a control: the control has the focus from its first frame on. */
export function takeFocus(control: HTMLElement | null): void {
  control?.focus({ preventScroll: true })
}
