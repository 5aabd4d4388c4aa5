import { getDefaultEnvironment } from '@modelcontextprotocol/sdk/client/stdio.js'
import { deserializeMessage, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { ErrorCode, type JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js'
import {
  ChildProgram,
  isWindows,
  type ProgramExit,
  parseRecord,
  systemPath,
  within,
  withProgramPath,
} from '@velmora/ground'
import parse from 'cross-spawn/lib/parse.js'
import type { StderrTail } from './StderrTail.ts'
import type { McpServerSpec } from './spec.ts'

/** How long a server may take to end by itself, and then to obey. */
const GRACE_MS = 1_000

/** Pictures of long pages take tens of megabytes. A message without an end must not fill the memory. */
const MAX_MESSAGE_BYTES = 64 * 1024 * 1024

/**
 * Carries the protocol's messages over a program's standard input and output. The library's own transport would leave
 * running what the program started.
 */
export class ProgramTransport implements Transport {
  onclose?: () => void
  onerror?: (error: Error) => void
  onmessage?: (message: JSONRPCMessage) => void
  /** Why the program is of no more use, in a sentence; empty while it runs. */
  ending = ''
  readonly #spec: McpServerSpec
  readonly #errors: ReturnType<StderrTail['listen']>
  /** How much has come of the message that isn't complete yet. */
  #unfinished = 0
  #program: ChildProgram | undefined
  #closing: Promise<void> | undefined

  constructor(spec: McpServerSpec, errors: StderrTail) {
    this.#spec = spec
    this.#errors = errors.listen()
  }

  async start(): Promise<void> {
    const { command, args, env, cwd, isOfUser } = this.#spec
    // Windows runs a script such as "server.cmd" only through its command shell, which needs arguments quoted its way.
    const launch = parse(command, args, {})
    const plain = {
      ...getDefaultEnvironment(),
      ...variables(PROXY),
      ...(isOfUser && { ...variables(CERTIFICATES), ...variables(DESKTOP) }),
      ...env,
    }
    const program = await ChildProgram.start({
      file: launch.command,
      args: launch.args,
      verbatim: launch.options.windowsVerbatimArguments === true,
      ...(cwd && { cwd }),
      env: withOwnFolder(isOfUser ? await withProgramPath(plain) : plain, command),
      onOutput: bytes => this.#measure(bytes),
      onLine: line => this.#receive(line),
      onErrorOutput: this.#errors.hear,
    })
    this.#program = program
    void program.exited.then(exit => {
      this.#errors.end()
      this.#end(sentenceOf(exit))
    })
    // It was closed before it ran.
    if (this.#closing) await program.end()
  }

  /** Whether the program has named a web address on its error output. */
  get namesAddress(): boolean {
    return this.#errors.namesAddress()
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.#program?.write(serializeMessage(message))
  }

  close(): Promise<void> {
    this.#closing ??= this.#close()
    return this.#closing
  }

  async #close(): Promise<void> {
    const program = this.#program
    // On Windows, what a program started can't be found any more once it has ended.
    if (program && !isWindows()) {
      program.closeInput()
      await within(program.exited, GRACE_MS)
    }
    await program?.end(GRACE_MS)
    this.#end('It was stopped.')
  }

  #end(ending: string): void {
    if (this.ending) return
    this.ending = ending
    this.onclose?.()
  }

  #measure(bytes: Buffer): void {
    const lineEnd = bytes.lastIndexOf('\n')
    this.#unfinished = bytes.length - lineEnd - 1 + (lineEnd < 0 ? this.#unfinished : 0)
    if (this.#unfinished <= MAX_MESSAGE_BYTES) return
    this.#program?.hear(false)
    this.#end('It sent a message that is too long.')
    void this.close()
  }

  #receive(line: string): void {
    try {
      this.onmessage?.(messageIn(line))
    } catch {
      // Some servers also write their log there.
    }
  }
}

function variables(names: RegExp): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => names.test(name)))
}

/** Without it, no program gets out of many a company's network. */
const PROXY = /^(?:HTTPS?|ALL|NO)_PROXY$/i

/** What else programs for Node, Python and curl have to be told there. */
const CERTIFICATES =
  /^(?:NODE_(?:EXTRA_CA_CERTS|USE_ENV_PROXY|USE_SYSTEM_CA)|SSL_CERT_(?:DIR|FILE)|(?:REQUESTS|CURL)_CA_BUNDLE)$/

/** Without these, no program can open a page on Linux, as the one where the user signs in. */
const DESKTOP =
  /^(?:BROWSER|DBUS_SESSION_BUS_ADDRESS|DESKTOP_SESSION|DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|XDG_(?:CURRENT_DESKTOP|DATA_DIRS|RUNTIME_DIR|SESSION_TYPE))$/

function messageIn(line: string): JSONRPCMessage {
  try {
    return deserializeMessage(line)
  } catch (reason) {
    const sent = parseRecord(line)
    if (sent?.jsonrpc !== '2.0' || typeof sent.id !== 'number' || sent.method) throw reason
    // Whoever asked would wait in vain for another answer.
    const error = { code: ErrorCode.InternalError, message: 'The server’s answer can’t be read.' }
    return { jsonrpc: '2.0', id: sent.id, error }
  }
}

/**
 * Most servers are scripts for Node or Python, which may stand beside them only: an application that was started from
 * the desktop doesn't get the search path of the user's terminal.
 */
function withOwnFolder(env: NodeJS.ProcessEnv, command: string): NodeJS.ProcessEnv {
  const { dirname, isAbsolute, delimiter } = systemPath()
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const own = dirname(command)
  if (!isAbsolute(command) || folders.includes(own)) return env
  return { ...env, PATH: [...folders, own].join(delimiter) }
}

function sentenceOf({ code, signal }: ProgramExit): string {
  return signal ? `The program was ended by ${signal}.` : `The program exited with code ${code}.`
}
