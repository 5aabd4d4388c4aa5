import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { advised, recordSchema, type ToolInput } from '@velmora/core/tools'
import { textIn, textsIn } from '@velmora/ground'
import { consequenceOfLabel } from '../consequence/classifyActivation.ts'
import { deedsOf } from '../consequence/commands.ts'
import { labelOf } from '../consequence/fields.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import {
  AGREED,
  type ConsequenceVerdict,
  HARMLESS,
  mostSevere,
  REASONS,
  verdictOf,
} from '../consequence/verdict.ts'
import { isAction } from '../session/SnapshotElement.ts'
import { stageUploads, stagingDir, uploadPaths } from '../uploads.ts'
import {
  type ActingTool,
  browserDraft,
  clipText,
  pageTargets,
  type ToolSetting,
  textTarget,
  type ViewingTool,
  where,
} from './browserTool.ts'
import { writtenFile } from './results.ts'

// What a page asks of its user, and what the user takes from it.

const UPLOADS: ConsequenceVerdict = { cls: 'communicate', reason: REASONS.upload }

export function uploadFiles({ profileDir, outputDir, actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_file_upload',
    title: 'Upload files',
    description:
      "Choose local files in the file chooser that is open on the page (click the file field first). Uploading sends the files to the site, so it waits for the user's approval. Give absolute paths; leave paths out to cancel the file chooser.",
    inputSchema: recordSchema([], {
      paths: {
        type: 'array',
        minItems: 1,
        maxItems: 10,
        items: { type: 'string', minLength: 1, maxLength: 1_024 },
        description: 'Absolute paths of the files to upload.',
      },
    }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    isAnswer: true,
    judge: input => (uploadPaths(input).length > 0 ? UPLOADS : HARMLESS),
    describe: (input, view) => {
      const page = view.page()
      const files = uploadPaths(input)
      const [first, ...more] = files
      if (first === undefined) {
        return { summary: `Cancel the file chooser ${where(page)}`, targets: pageTargets(page) }
      }
      const name = more.length > 0 ? `${files.length} files` : basename(first)
      const site = where(page).replace(/^on /, 'to ')
      const paths = files.map(value => ({ kind: 'path' as const, value }))
      return { summary: `Upload ${name} ${site}`, targets: [...pageTargets(page), ...paths] }
    },
    prepare: async input => {
      const paths = uploadPaths(input)
      if (paths.length === 0) return { ok: true, input }
      const staged = await stageUploads(paths, stagingDir(outputDir), [profileDir])
      return staged.ok ? { ok: true, input: { ...input, paths: staged.copies } } : staged
    },
    toServerArgs: chosenFiles,
    uploads: input => uploadPaths(input).map(path => basename(path)),
    act: (input, { answer }) => answer('browser_file_upload', chosenFiles(input)),
  }
}

function chosenFiles(input: ToolInput): ToolInput {
  const paths = textsIn(input, 'paths')
  return paths.length > 0 ? { paths } : {}
}

const CONFIRMS: ConsequenceVerdict = { cls: 'communicate', reason: 'accepting it can confirm an action' }

export function answerDialog({ actionTimeoutMs }: ToolSetting): ActingTool {
  return {
    name: 'browser_handle_dialog',
    title: 'Answer a dialog',
    description:
      'Accept or dismiss the dialog (alert, confirm or prompt) open on the page. Accepting anything other than a plain alert waits for approval, because it often confirms an action.',
    inputSchema: recordSchema(['accept'], {
      accept: { type: 'boolean' },
      promptText: {
        type: 'string',
        maxLength: 2_000,
        description: 'Answer to type into a prompt dialog.',
      },
    }),
    readOnly: false,
    idempotent: false,
    timeoutMs: actionTimeoutMs + 25_000,
    isAnswer: true,
    judge: (input, view) => {
      const modal = view.modalState()
      if (input.accept !== true || (modal?.alertOnly && input.promptText === undefined)) return HARMLESS
      if (view.isAskedAgain()) return AGREED
      // "Are you sure?" says nothing of what it was pressed for.
      const last = modal?.dialog?.type === 'beforeunload' ? undefined : view.lastPressed()
      const pressed = last && isAction(last) ? labelOf(last) : ''
      const said = [modal?.dialog?.message ?? '', pressed]
      // "Drop" may be where files are put, but no page asks about that.
      const isDeleting = deedsOf(wordsOf(pressed)[0] ?? '').some(({ cls }) => cls === 'delete')
      const deleting = isDeleting ? [verdictOf('delete')] : []
      return mostSevere([CONFIRMS, ...deleting, ...said.flatMap(consequenceOfLabel)])
    },
    describe: (input, view) => {
      const page = view.page()
      const dialog = view.modalState()?.dialog
      const name = dialog ? `the "${dialog.type}" dialog` : 'the dialog'
      const seen = dialog
        ? `${dialog.type} dialog: "${clipText(dialog.message, 300)}"`
        : 'dialog (its message was not seen by Velmora)'
      const targets = [...pageTargets(page), textTarget(seen)]
      if (input.accept !== true) {
        const asked = dialog?.message ? `"${clipText(dialog.message, 120)}"` : name
        return { summary: `Dismiss ${asked} ${where(page)}`, targets }
      }
      const summary = `Accept ${name} ${where(page)}`
      if (input.promptText === undefined) return { summary, targets }
      return { summary, targets: [...targets, textTarget(`answer: ${textIn(input, 'promptText')}`)] }
    },
    toServerArgs: dialogAnswer,
    act: (input, { answer }) => answer('browser_handle_dialog', dialogAnswer(input)),
  }
}

function dialogAnswer({ accept, promptText }: ToolInput): ToolInput {
  return { accept, ...(accept === true && promptText !== undefined && { promptText }) }
}

/** No folder, no hidden file, and none of the names that Windows keeps for devices. */
const PDF_NAME =
  '^(?![Cc][Oo][Nn](\\.|$)|[Pp][Rr][Nn](\\.|$)|[Aa][Uu][Xx](\\.|$)|[Nn][Uu][Ll](\\.|$)|[Cc][Oo][Mm][0-9](\\.|$)|[Ll][Pp][Tt][0-9](\\.|$))[A-Za-z0-9][A-Za-z0-9 ._()-]{0,118}\\.pdf$'

export function savePdf({ outputDir }: ToolSetting): ViewingTool {
  return {
    name: 'browser_pdf_save',
    title: 'Save the page as PDF',
    description:
      "Save the current page as a PDF file in the operator browser's output folder. Writing a file waits for the user's approval.",
    inputSchema: recordSchema([], {
      filename: {
        type: 'string',
        pattern: PDF_NAME,
        description: 'Optional file name ending in .pdf, without folders.',
      },
    }),
    readOnly: false,
    idempotent: true,
    timeoutMs: 60_000,
    classify: (input, view) => {
      const page = view.page()
      const name = textIn(input, 'filename')
      const path = name ? join(outputDir, name) : outputDir
      const draft = browserDraft(
        'write_local',
        `Save the page ${where(page)} as a PDF ${name ? 'at' : 'in'} ${path}`,
        [...pageTargets(page), { kind: 'path', value: path }],
      )
      const inEachRun = [`Save pages ${where(page)} as new PDF files in ${outputDir}`] as const
      return { ...draft, inEachRun, lasting: {} }
    },
    prepare: async input => {
      const name = textIn(input, 'filename')
      return name && existsSync(join(outputDir, name))
        ? {
            ok: false,
            message: advised(
              `The browser's folder already holds a file named ${name}.`,
              'Choose another name.',
            ),
          }
        : { ok: true, input }
    },
    toServerArgs: input => {
      const name = textIn(input, 'filename')
      return name ? { filename: join(outputDir, name) } : {}
    },
    result: (_, facts) => ({ data: { file: writtenFile(facts, outputDir) } }),
  }
}
