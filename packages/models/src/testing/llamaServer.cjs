#!/usr/bin/env node
// Plays llama.cpp's server for what a real one won't do on demand. Its "model" is a JSON file that says how it behaves.
const { appendFileSync, existsSync, readFileSync } = require('node:fs')
const { createServer } = require('node:http')
const { join } = require('node:path')

const args = process.argv.slice(2)
const { build = 11960, devices = [] } = readIfThere(join(__dirname, 'build.json'))

if (args[0] === '--version') {
  console.error(`version: 0.8.0 (build ${build}, commit 1a2b3c4d)`)
  process.exit(0)
}
if (args[0] === '--list-devices') {
  appendFileSync(join(__dirname, 'looks.log'), 'x')
  console.log(['Available devices:', ...devices.map(device => `  ${device}`)].join('\n'))
  process.exit(0)
}

const WITH_VALUE = [
  '-m',
  '--host',
  '--port',
  '--api-key',
  '-c',
  '-ngl',
  '-np',
  '-b',
  '--reasoning-format',
  '--fit',
  '-cram',
  '--alias',
]
const ALONE = ['--jinja', '--no-webui', '--no-slots', '--metrics']
const options = {}
for (let i = 0; i < args.length; i++) {
  if (WITH_VALUE.includes(args[i])) options[args[i]] = args[++i]
  else if (!ALONE.includes(args[i])) fail(`error: invalid argument: ${args[i]}`)
}

const log = join(__dirname, 'runs.log')
appendFileSync(log, `${JSON.stringify(options)}\n`)
const launches = readFileSync(log, 'utf8').trim().split('\n').length
const key = options['--api-key']

const {
  loadMs = 0,
  /** More tokens of context than this are too much for the memory. */
  maxContext = Infinity,
  /** So many first launches end while they load. */
  crashes = 0,
  crash = 'GGML_ASSERT failed',
  /** What ends it whenever the graphics card is used. */
  failureOnCard = '',
  /** Keeps it from ever being loaded. */
  failure = '',
  /** Ends in the middle of an answer. */
  diesInAnswer = false,
  /** Works on its first answer for ever. */
  hangs = false,
  answer = 'Hello.',
  /** Its first answers, in turn: a message and why it ended, or the words of a failure. */
  answers = [],
} = JSON.parse(readFileSync(options['-m'], 'utf8').replace(/^GGUF/, ''))

console.log(`starting with key ${key}`)
if (Number(options['-c']) > maxContext)
  fail(
    'ggml_backend_alloc_ctx_tensors: failed to allocate buffer',
    'llama_init: failed to create_context with model',
  )
if (failureOnCard && options['-ngl'] !== '0') failToLoad(failureOnCard)
if (failure) failToLoad(failure)
const loadedAt = Date.now() + loadMs
if (launches <= crashes) setTimeout(() => fail(crash), loadMs)

let predicted = 0
createServer((request, response) => {
  const send = (status, value) =>
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value))
  const isLoading = Date.now() < loadedAt || launches <= crashes
  if (request.url === '/health')
    return isLoading
      ? send(503, { error: { code: 503, message: 'Loading model', type: 'unavailable_error' } })
      : send(200, { status: 'ok' })
  if (request.headers.authorization !== `Bearer ${key}`)
    return send(401, { error: { code: 401, message: 'Invalid API Key', type: 'authentication_error' } })
  if (request.url === '/metrics')
    return response.end(
      `llamacpp:tokens_predicted_total ${predicted}\nllamacpp:tokens_predicted_seconds_total ${predicted / 50}\n` +
        'llamacpp:prompt_tokens_total 100\nllamacpp:prompt_seconds_total 0.5\nllamacpp:requests_processing 0\n',
    )
  if (request.url !== '/v1/chat/completions')
    return send(404, { error: { code: 404, message: 'File Not Found' } })

  let text = ''
  request.on('data', block => {
    text += block
  })
  request.on('end', () => {
    while (hangs && launches === 1);
    const { stream, max_tokens } = JSON.parse(text)
    // Such a request only lets the model read.
    if (max_tokens === 0)
      return response.writeHead(200, { 'content-type': 'text/event-stream' }).end('data: [DONE]\n\n')
    const { message = { content: answer }, finish = 'stop', error } = answers.shift() ?? {}
    if (error) return send(500, { error: { code: 500, message: error, type: 'server_error' } })
    const words = (message.content ?? '').split(/(?<= )/)
    predicted += words.length
    const usage = { prompt_tokens: 12, completion_tokens: words.length }
    if (!stream)
      return send(200, {
        choices: [{ message: { role: 'assistant', ...message }, finish_reason: finish }],
        usage,
      })
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    const event = value => response.write(`data: ${JSON.stringify(value)}\n\n`)
    event({ choices: [{ delta: { role: 'assistant', content: null } }] })
    response.write(': keep-alive\n\n')
    const { reasoning_content } = message
    if (reasoning_content) event({ choices: [{ delta: { reasoning_content } }] })
    for (const content of words) {
      event({ choices: [{ delta: { content } }] })
      if (diesInAnswer) return void setTimeout(() => fail('CUDA error: out of memory'), 20)
    }
    event({ choices: [{ delta: {}, finish_reason: finish }] })
    event({ choices: [], usage })
    response.end('data: [DONE]\n\n')
  })
}).listen(Number(options['--port']), options['--host'])

function readIfThere(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
}

/** The true reason, and what llama.cpp says after any. */
function failToLoad(reason) {
  fail(
    `llama_model_load: error loading model: ${reason}`,
    'llama_model_load_from_file_impl: failed to load model',
    `srv    load_model: failed to load model, '${options['-m']}'`,
    'srv    operator(): operator(): cleaning up before exit...',
    'srv  llama_server: exiting due to model loading error',
  )
}

function fail(...lines) {
  for (const line of lines) console.error(line)
  process.exit(1)
}
