import { call, testEngine, testTool } from '@velmora/core/testing'
import { expect, test } from 'vitest'
import { type ServedScript, startChatServer } from '../testing/index.ts'
import { OpenAICompatibleProvider } from './OpenAICompatibleProvider.ts'

const inputSchema = { type: 'object', required: ['path'], properties: { path: { type: 'string' } } }
const LOOK = '{"name": "files_list", "arguments": {"path": "~/Downloads"}}'
const done = (summary: string) => call('task_complete', { outcome: 'done', summary, evidence: [] })

/** What small models answered, turn by turn. */
test.each<[string, ServedScript, string]>([
  ['Back up my documents to the stick', [done('Done! I checked every file.')], 'only answered'],
  ['Sort my downloads', Array(3).fill({ text: 'I will sort your downloads now.' }), 'only answered'],
  ['What is in Downloads?', [{ text: `I look.\n\`\`\`json\n${LOOK}\n\`\`\`` }, done('Two files.')], 'did it'],
  ['How many files are there?', [{ text: LOOK }, done('Two.')], 'did it'],
  [
    'Is the invoice there?',
    [
      {
        text: '<|channel|>commentary to=functions.files_list <|constrain|>json<|message|>{"path": "~/Downloads"}',
      },
      done('Yes.'),
    ],
    'did it',
  ],
  [
    'What is new?',
    [
      {
        text: 'Let me see.\n<invoke name="files_list">\n<parameter name="path">~/Downloads</parameter>\n</invoke>',
      },
      done('Nothing.'),
    ],
    'did it',
  ],
  [
    'Write me a package.json for data_export',
    Array(3).fill({ text: '{"name": "data_export"}' }),
    'only answered',
  ],
  ['Delete the duplicates', [call('files_delete', { path: 'a' }), done('Deleted.')], 'only answered'],
  [
    'Tell me when the folder changes',
    [call('task_note', { message: 'I watch.' }), done('Told.')],
    'only answered',
  ],
  ['Keep an eye on Downloads', Array(9).fill(call('files_list', { path: '~/Downloads' })), 'stopped'],
])('“%s” is told as what it was', async (intent, script, outcome) => {
  const server = await startChatServer(script)
  const { endpoint } = server
  const model = new OpenAICompatibleProvider({ endpoint: () => endpoint, notReady: 'Off.' })
  const { engine } = await testEngine({ model, tools: [testTool('files_list', { inputSchema })] })
  const { id } = engine.createTask({ intent })
  await engine.idle()
  await server.close()
  const { state, result } = engine.getTaskDetail(id)?.task ?? {}
  const told = state === 'completed' ? (result?.onlyAnswered ? 'only answered' : 'did it') : 'stopped'
  expect(told).toBe(outcome)
})
