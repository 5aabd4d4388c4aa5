import { failure, recordSchema, type ToolInput } from '@velmora/core/tools'
import { recordsIn, textIn, textsIn } from '@velmora/ground'
import { classifyChoice } from '../consequence/classifyChoice.ts'
import { type FormField, fieldVerdict, typingVerdict } from '../consequence/classifyEntry.ts'
import { isCredentialField, isSearchField, labelOf, masked, takesText } from '../consequence/fields.ts'
import { mostSevere } from '../consequence/verdict.ts'
import { heldBy } from '../foresight/fieldContent.ts'
import { labelOfField } from '../foresight/fieldLabel.ts'
import type { Entry } from '../session/Entry.ts'
import type { PageView } from '../session/PageReading.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { choiceScript, typingScript } from './actScripts.ts'
import {
  type ActingTool,
  clipText,
  describeElement,
  elementTarget,
  NOTE,
  pageTargets,
  refField,
  refsIn,
  serverTarget,
  type ToolSetting,
  textTarget,
  where,
} from './browserTool.ts'
import { asFieldTakes } from './fieldValue.ts'
import { fillFields, leavingScript, notesOn, wrongForm } from './fillFields.ts'
import { inTurn, writingScript } from './writingScript.ts'

export function typeText({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_type',
    title: 'Type text',
    description:
      "Type text into an editable element by ref, replacing what is there. Set submit to press Enter afterwards: what the page then wants to send waits for the user's approval, unless it only searches. Typing into password, code or card fields always waits for approval. Set slowly to type one character at a time.",
    inputSchema: recordSchema(['ref', 'text'], {
      ref: refField(),
      text: { type: 'string', maxLength: 20_000 },
      submit: { type: 'boolean', description: 'Press Enter after typing.' },
      slowly: {
        type: 'boolean',
        description: 'Type one character at a time, for pages that react to each key.',
      },
      element: NOTE,
    }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 30_000,
    judge: (input, view) => {
      const [submit, slowly] = [input.submit === true, input.slowly === true]
      const typed = { text: textIn(input, 'text'), submit, slowly }
      return typingVerdict(view.element(textIn(input, 'ref')), view.page(), typed, view.focused())
    },
    describe: (input, view, verdict) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const text = textIn(input, 'text')
      const submit = input.submit === true
      const element = view.element(ref)
      const isSecret = verdict.cls === 'credential'
      const shown = isSecret ? 'hidden text' : `"${clipText(text, 60)}"`
      const enter = submit ? ' and press Enter' : ''
      const summary = `Type ${shown} into ${describeField(element, ref)} ${where(page)}${enter}`
      const entered = textTarget(isSecret ? masked(text) : text)
      const targets = [...pageTargets(page), elementTarget(element, ref), entered]
      return { summary, targets, reversible: !submit && verdict.cls !== 'communicate' }
    },
    refs: refsIn('ref'),
    enters: (input, view) => entryIn(view, textIn(input, 'ref'), textIn(input, 'text')),
    // Typed key by key, a line break is the Enter key.
    isFilling: input =>
      input.submit !== true && !(input.slowly === true && textIn(input, 'text').includes('\n')),
    toServerArgs: typeArgs,
    act: async (input, hands) => {
      const { view } = hands
      const ref = textIn(input, 'ref')
      const field = view.element(ref)
      const taken = asFieldTakes(field?.flags ?? [], textIn(input, 'text'))
      if (!taken.ok) return failure(wrongForm(taken.example))
      const { value } = taken
      const limit = { timeout: actionTimeoutMs, isAgain: hands.isAgain }
      const isSlow = input.slowly === true
      const submit = input.submit === true
      // Key by key, a text only joins what is there.
      const isWritten = !isSlow || (field !== undefined && takesText(field) && field.text !== '')
      const target = serverTarget(ref, view)
      const keys = typingScript({ target, text: isSlow ? value : '', submit, ...limit })
      const leaving = submit ? undefined : leavingScript([{ ref, value }], view)
      const steps = [
        ...(isWritten ? [writingScript(ref, isSlow ? '' : value, view, limit)] : []),
        ...(isSlow || submit ? [keys] : []),
        ...(leaving ? [leaving] : []),
      ]
      const result = await hands.act(inTurn(steps))
      if (!result.ok || submit) return result
      const notes = await notesOn([{ ref, value }], hands, actionTimeoutMs)
      return { ...result, content: [...result.content, ...notes] }
    },
  }
}

function typeArgs({ ref, text, submit, slowly }: ToolInput, view: PageView): ToolInput {
  return {
    target: serverTarget(String(ref), view),
    text,
    ...(submit === true && { submit }),
    ...(slowly === true && { slowly }),
  }
}

export function fillForm({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_fill_form',
    title: 'Fill a form',
    description:
      'Fill several form fields at once (text boxes, checkboxes, radio buttons, drop-downs and sliders), each by ref from the latest snapshot. It does not submit the form. Password, code and card fields wait for approval.',
    inputSchema: recordSchema(['fields'], {
      fields: {
        type: 'array',
        minItems: 1,
        maxItems: 30,
        items: recordSchema(['ref', 'type', 'value'], {
          ref: refField(),
          name: { type: 'string', maxLength: 200, description: 'Optional field name for your own notes.' },
          type: { enum: ['textbox', 'checkbox', 'radio', 'combobox', 'slider'] },
          value: {
            type: 'string',
            maxLength: 5_000,
            description: 'Text to enter; "true" or "false" for a checkbox; the option label for a drop-down.',
          },
        }),
      },
    }),
    readOnly: false,
    idempotent: true,
    timeoutMs: 4 * actionTimeoutMs + 20_000,
    judge: (input, view) =>
      mostSevere(fieldsIn(input).map(field => fieldVerdict(view.element(field.ref), view.page(), field))),
    describe: (input, view) => {
      const page = view.page()
      const fields = fieldsIn(input).map(field => {
        const element = view.element(field.ref)
        const isSecret = fieldVerdict(element, page, field).cls === 'credential'
        return elementTarget(element, field.ref, ` = ${isSecret ? masked(field.value) : field.value}`)
      })
      const count = `${fields.length} form field${fields.length > 1 ? 's' : ''}`
      const targets = [...pageTargets(page), ...fields]
      return { summary: `Fill ${count} ${where(page)}`, targets, reversible: true }
    },
    refs: input => fieldsIn(input).map(({ ref }) => ref),
    enters: (input, view) =>
      fieldsIn(input).flatMap(({ ref, type, value }) =>
        type === 'textbox' || type === 'combobox' ? entryIn(view, ref, value) : [],
      ),
    isFilling: () => true,
    hasParts: true,
    toServerArgs: input => input,
    act: (input, hands) => fillFields(fieldsIn(input), hands, actionTimeoutMs),
  }
}

export function chooseOption({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_select_option',
    title: 'Choose from a drop-down',
    description:
      'Choose one or more options in a drop-down (select) element by ref, giving option values or labels.',
    inputSchema: recordSchema(['ref', 'values'], {
      ref: refField(),
      values: { type: 'array', minItems: 1, maxItems: 20, items: { type: 'string', maxLength: 500 } },
      element: NOTE,
    }),
    readOnly: false,
    idempotent: true,
    timeoutMs: actionTimeoutMs + 25_000,
    judge: (input, view) => classifyChoice(view.element(textIn(input, 'ref')), textsIn(input, 'values')),
    describe: (input, view) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const values = textsIn(input, 'values')
      const element = view.element(ref)
      const chosen = values.join(', ')
      const summary = `Choose "${clipText(chosen, 80)}" in ${describeField(element, ref)} ${where(page)}`
      const targets = [...pageTargets(page), elementTarget(element, ref, ` = ${chosen}`)]
      return { summary, targets, reversible: true }
    },
    refs: refsIn('ref'),
    enters: (input, view) => entryIn(view, textIn(input, 'ref'), textsIn(input, 'values').join(', ')),
    isFilling: () => true,
    toServerArgs: ({ ref, values }, view) => ({ target: serverTarget(String(ref), view), values }),
    act: (input, { view, act }) => {
      const target = serverTarget(textIn(input, 'ref'), view)
      return act(choiceScript({ target, values: textsIn(input, 'values'), timeout: actionTimeoutMs }))
    },
  }
}

/** Many a field has its name only as a text before it, and one without any is known by what it shows. */
function describeField(field: SnapshotElement | undefined, ref: string): string {
  const isSecret = field !== undefined && isCredentialField(field)
  const label = field && !labelOf(field) ? labelOfField(field) || (isSecret ? '' : heldBy(field)) : ''
  return label ? `${field?.role} "${clipText(label, 60)}"` : describeElement(field, ref)
}

function entryIn(view: PageView, ref: string, value: string): readonly Entry[] {
  const field = view.element(ref)
  // Nothing can be written on a button.
  if (!field || /^(?:button|link)$/.test(field.role)) return []
  if (isCredentialField(field) || isSearchField(field)) return []
  return [{ label: labelOfField(field), value, ref: field.ref, before: heldBy(field) }]
}

function fieldsIn(input: ToolInput): readonly FormField[] {
  return recordsIn(input, 'fields').map(field => ({
    ref: textIn(field, 'ref'),
    type: textIn(field, 'type'),
    value: textIn(field, 'value'),
  }))
}
