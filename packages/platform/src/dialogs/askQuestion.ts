import type { AppWindow, Question } from '../platform.ts'
import { DialogBox, type DialogSurroundings } from './DialogBox.ts'
import { html } from './markup.ts'

const WIDTH = 480

/** Shows a question and gives the index of the pressed button; closing the window is the cancel button. */
export function askQuestion(
  question: Question,
  over: AppWindow | undefined,
  surroundings: DialogSurroundings,
): Promise<number> {
  const { title, message, detail, buttons } = question
  const content = html`
    <main class="question">
      <h1>${message}</h1>
      ${detail !== '' && html`<p>${detail}</p>`}
      <footer>
        ${buttons.map((label, index) =>
          index === question.default
            ? html`<button class="primary" data-action="press" value="${index}" autofocus>${label}</button>`
            : html`<button data-action="press" value="${index}">${label}</button>`,
        )}
      </footer>
    </main>`
  return new Promise((resolve, reject) => {
    const onAction = (action: string, value: string): void => {
      resolve(action === 'press' ? Number(value) : question.cancel)
      box.close()
    }
    const box = new DialogBox(
      { title, content, width: WIDTH, over, onAction, onFailure: reject },
      surroundings,
    )
  })
}
