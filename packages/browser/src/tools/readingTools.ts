import { advised, DEFAULT_RESULT_MAX_CHARS, recordSchema } from '@velmora/core/tools'
import { numberIn, textIn } from '@velmora/ground'
import {
  browserDraft,
  clipText,
  describeElement,
  pageTargets,
  refField,
  serverTarget,
  type ToolSetting,
  type ViewingTool,
  where,
} from './browserTool.ts'
import { pageOutline } from './pageOutline.ts'
import { wholeSeconds, writtenFile } from './results.ts'

/** A longer result would lose its middle. The rest is for what the server says beside the outline. */
const MAX_OUTLINE = DEFAULT_RESULT_MAX_CHARS - 1_500

const ONE_LINE = '^[^\\r\\n]+$'

export function readPage({ session }: ToolSetting): ViewingTool {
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
      after: refField('Optional: show what follows this element, where the snapshot of a long page ended.'),
    }),
    readOnly: true,
    idempotent: true,
    timeoutMs: 20_000,
    classify: (input, view) => {
      const page = view.page()
      const summary = input.ref ? 'Read part of the page' : 'Read the page'
      return browserDraft('observe', `${summary} ${where(page)}`, pageTargets(page))
    },
    toServerArgs: () => ({ boxes: true }),
    // However little the model wants to see: all steps are judged by the whole page.
    run: async (input, { read, resultOf }) => {
      const { answer, facts } = await read()
      return resultOf(answer, input, facts)
    },
    result: (input, { reading }) => {
      const ref = textIn(input, 'ref')
      const wanted = reading && ref ? (session.seenIn(reading).element(ref)?.ref ?? ref) : ref
      session.show(reading)
      const wish = { ref: wanted, after: textIn(input, 'after'), depth: numberIn(input, 'depth') }
      const outline = reading && pageOutline(reading, wish, MAX_OUTLINE)
      return {
        data: { elements: session.elementCount(), snapshotTaken: reading !== null },
        ...(outline === undefined && {
          error: advised('The page no longer has this element.', 'Take a new snapshot.'),
        }),
        show: text => text.replace(/(?<=^```yaml\n).*(?=\n```$)/ms, () => outline ?? ''),
      }
    },
  }
}

export function takeScreenshot({ outputDir }: ToolSetting): ViewingTool {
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
    classify: (input, view) => {
      const page = view.page()
      const ref = textIn(input, 'ref')
      const whole = input.fullPage === true ? 'the full page' : 'the page'
      const what = ref ? describeElement(view.element(ref), ref) : whole
      return browserDraft('observe', `Take a screenshot of ${what} ${where(page)}`, pageTargets(page))
    },
    toServerArgs: ({ ref, fullPage, type }, view) => ({
      scale: 'css',
      ...(type !== undefined && { type }),
      ...(fullPage !== undefined && { fullPage }),
      ...(ref !== undefined && { target: serverTarget(String(ref), view) }),
    }),
    result: (_, facts) => ({ data: { file: writtenFile(facts, outputDir) } }),
  }
}

export function readConsole(): ViewingTool {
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
    classify: (_, view) => {
      const page = view.page()
      return browserDraft('observe', `Read the browser console ${where(page)}`, pageTargets(page))
    },
    toServerArgs: ({ level, all }) => ({ level: level ?? 'info', ...(all !== undefined && { all }) }),
  }
}

export function waitForPage({ actionTimeoutMs }: ToolSetting): ViewingTool {
  const line = { type: 'string', minLength: 1, maxLength: 200, pattern: ONE_LINE }
  return {
    name: 'browser_wait_for',
    title: 'Wait for the page',
    description: `Wait until a text appears on the page or disappears from it (at most ${wholeSeconds(actionTimeoutMs)} seconds), or for a number of seconds (at most 30). Use it when content arrives after a delay.`,
    inputSchema: recordSchema([], {
      time: { type: 'number', minimum: 0.1, maximum: 30, description: 'Seconds to wait.' },
      text: { ...line, description: 'Wait until this text is visible.' },
      textGone: { ...line, description: 'Wait until this text is gone.' },
    }),
    readOnly: true,
    idempotent: true,
    timeoutMs: 30_000 + 2 * actionTimeoutMs + 15_000,
    classify: (input, view) => {
      const page = view.page()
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
