const REST_AFTER_MS = 10_000

/** Lets the caret stand still while nobody types: each blink would wake the computer. */
export function watchTyping({ documentElement: root }: Document): void {
  let timer: ReturnType<typeof setTimeout>
  const wake = () => {
    delete root.dataset.resting
    clearTimeout(timer)
    timer = setTimeout(() => {
      root.dataset.resting = ''
    }, REST_AFTER_MS)
  }
  for (const type of ['keydown', 'pointerdown', 'focusin']) root.addEventListener(type, wake, true)
  wake()
}
