import { recordSchema } from '@velmora/core/tools'
import { numberIn, textIn } from '@velmora/ground'
import { withoutBoxes } from '../session/Box.ts'
import {
  type BrowserToolSpec,
  browserDraft,
  clipText,
  describeElement,
  pageTargets,
  serverTarget,
  refField,
  type ToolSetting,
  where,
} from './browserTool.ts'
import { writtenFile } from './results.ts'
import { withoutSecrets } from './withoutSecrets.ts'

const ONE_LINE = '^[^\\r\\n]+$'

export function readPage({ session }: ToolSetting): BrowserToolSpec {
  return {
    name: 'browser_snapshot',
    title: 'Read the page',
    description:
      'Capture the accessibility snapshot of the current page: its structure, text and interactive elements, each with a ref such as e12. Use refs from the most recent snapshot to click or type, and take a new snapshot after the page changes. Pass a ref to capture only that part of the page.',
    inputSchema: recordSchema([], {
      ref: refField('Optional: capture only this element and what it contains.'),
      depth: {
        type: 'integer',
        minimum: 1,
        maximum: 50,
        description: 'Optional: limit how deep the tree goes.',
      },
    }),
    readOnly: true,
    idempotent: true,
    timeoutMs: 20_000,
    classify: input => {
      const page = session.page()
      const summary = input.ref ? 'Read part of the page' : 'Read the page'
      return browserDraft('observe', `${summary} ${where(page)}`, pageTargets(page))
    },
    // However little the model wants to see: a click is also judged by what stands inside the element.
    toServerArgs: ({ ref }) => ({ boxes: true, ...(ref !== undefined && { target: serverTarget(ref) }) }),
    result: (input, { snapshotTaken }) => ({
      data: { elements: session.elementCount(), snapshotTaken },
      show: text => {
        const shown = withoutSecrets(withoutBoxes(text), session)
        const depth = numberIn(input, 'depth')
        return snapshotTaken && depth !== undefined ? upToDepth(shown, depth) : shown
      },
    }),
  }
}

/** The address of a link and the like are part of it, though they stand one level deeper. */
function upToDepth(outline: string, depth: number): string {
  const deeper = new RegExp(`^ {${2 * depth + 2}}(?!- /)`)
  const lines = outline.split('\n')
  return lines.filter(line => !deeper.test(line)).join('\n')
}

export function takeScreenshot({ outputDir }: ToolSetting): BrowserToolSpec {
  return {
    name: 'browser_take_screenshot',
    title: 'Take a screenshot',
    description:
      'Take a screenshot of the visible part of the page, the full page, or one element by ref. Use it to look at layout or images; to act on the page, use refs from browser_snapshot.',
    inputSchema: recordSchema([], {
      ref: refField('Optional: screenshot only this element.'),
      fullPage: {
        type: 'boolean',
        description: 'Capture the whole scrollable page instead of the visible part.',
      },
      type: { enum: ['png', 'jpeg'], description: 'Image format; png by default.' },
    }),
    readOnly: true,
    idempotent: true,
    timeoutMs: 30_000,
    classify: (input, session) => {
      const page = session.page()
      const ref = textIn(input, 'ref')
      const whole = input.fullPage === true ? 'the full page' : 'the page'
      const what = ref ? describeElement(session.element(ref), ref) : whole
      return browserDraft('observe', `Take a screenshot of ${what} ${where(page)}`, pageTargets(page))
    },
    toServerArgs: ({ ref, fullPage, type }) => ({
      scale: 'css',
      ...(type !== undefined && { type }),
      ...(fullPage !== undefined && { fullPage }),
      ...(ref !== undefined && { target: serverTarget(ref) }),
    }),
    result: (_, facts) => ({ data: { file: writtenFile(facts, outputDir) } }),
  }
}

export function readConsole(): BrowserToolSpec {
  return {
    name: 'browser_console_messages',
    title: 'Read console messages',
    description:
      'Read the browser console of the current page (errors, warnings and logs), to diagnose a page that does not behave as expected.',
    inputSchema: recordSchema([], {
      level: {
        enum: ['error', 'warning', 'info', 'debug'],
        description: 'Least severe level to include; info by default.',
      },
      all: { type: 'boolean', description: 'Include messages from before the last navigation.' },
    }),
    readOnly: true,
    idempotent: true,
    timeoutMs: 15_000,
    classify: (_, session) => {
      const page = session.page()
      return browserDraft('observe', `Read the browser console ${where(page)}`, pageTargets(page))
    },
    toServerArgs: ({ level, all }) => ({ level: level ?? 'info', ...(all !== undefined && { all }) }),
  }
}

export function waitForPage({ actionTimeoutMs }: ToolSetting): BrowserToolSpec {
  const line = { type: 'string', minLength: 1, maxLength: 200, pattern: ONE_LINE }
  return {
    name: 'browser_wait_for',
    title: 'Wait for the page',
    description:
      'Wait until a text appears on the page or disappears from it, or for a number of seconds (at most 30). Use it when content arrives after a delay.',
    inputSchema: recordSchema([], {
      time: { type: 'number', minimum: 0.1, maximum: 30, description: 'Seconds to wait.' },
      text: { ...line, description: 'Wait until this text is visible.' },
      textGone: { ...line, description: 'Wait until this text is gone.' },
    }),
    readOnly: true,
    idempotent: true,
    timeoutMs: 30_000 + 2 * actionTimeoutMs + 15_000,
    classify: (input, session) => {
      const page = session.page()
      const text = textIn(input, 'text')
      const gone = textIn(input, 'textGone')
      const awaited = text
        ? `"${clipText(text, 80)}" to appear`
        : gone
          ? `"${clipText(gone, 80)}" to disappear`
          : `${numberIn(input, 'time') ?? 0} seconds`
      return browserDraft('observe', `Wait for ${awaited} ${where(page)}`, pageTargets(page))
    },
    toServerArgs: ({ time, text, textGone }) => ({
      ...(time !== undefined && { time }),
      ...(text ? { text } : {}),
      ...(textGone ? { textGone } : {}),
    }),
  }
}
