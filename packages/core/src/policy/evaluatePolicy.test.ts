import { expect, it } from 'vitest'
import { sampleAction } from '../testing/records.ts'
import type { Action, ActionClass } from '../types/action.ts'
import { evaluatePolicy, type PolicyInput } from './evaluatePolicy.ts'
import type { Grants, PolicyRule } from './rules.ts'

const grants: Grants = { tools: ['files_*'], apps: [], directories: ['/papers'], domains: [], scope: 'open' }

function action(actionClass: ActionClass, path = '/papers/a'): Action {
  return sampleAction({ tool: 'files_do', class: actionClass, targets: [{ kind: 'path', value: path }] })
}

function judge(actionClass: ActionClass, more: Partial<PolicyInput> = {}) {
  return evaluatePolicy({
    action: action(actionClass),
    task: { id: 't', agentId: 'operator', autonomy: 'guided', origin: { kind: 'local' } },
    agent: { alwaysAsk: [] },
    grants,
    rules: [],
    automationEnabled: true,
    now: new Date('2026-06-01T00:00:00.000Z'),
    ...more,
  })
}

const trusted = { id: 't', agentId: 'operator', autonomy: 'trusted', origin: { kind: 'local' } } as const
const suggest = { ...trusted, autonomy: 'suggest' } as const
const rule = (effect: PolicyRule['effect'], more: Partial<PolicyRule> = {}): PolicyRule => {
  return { id: effect, createdAt: '', effect, ...more }
}
const exact = (actionClass: ActionClass) =>
  rule('allow', {
    source: 'workflow',
    agentIds: ['operator'],
    tools: ['files_do'],
    classes: [actionClass],
    targets: [{ kind: 'path', pattern: '/papers/a' }],
  })

it('lets the first layer that has something to say decide', () => {
  const elsewhere = { action: action('observe', '/etc') }
  const strict = { grants: { ...grants, scope: 'strict' } } as const
  const looks = { action: { ...action('execute'), onlyLooks: true } }
  const cases: [ReturnType<typeof judge>, string, string][] = [
    [judge('observe', { automationEnabled: false, grants: { ...grants, tools: [] } }), 'deny', 'kill-switch'],
    [judge('observe', { grants: { ...grants, tools: ['web_*'] } }), 'deny', 'grant'],
    [judge('observe', { ...elsewhere, ...strict, task: suggest }), 'deny', 'grant'],
    [judge('navigate', { task: suggest }), 'deny', 'autonomy'],
    [judge('observe', { ...elsewhere, task: suggest }), 'ask', 'grant'],
    [judge('observe', { ...elsewhere, rules: [rule('deny')] }), 'deny', 'rule'],
    [judge('purchase', { task: trusted, rules: [exact('purchase')] }), 'ask', 'always-ask'],
    [judge('delete', { task: trusted, rules: [exact('delete')] }), 'allow', 'rule'],
    [judge('delete', { rules: [exact('delete')] }), 'ask', 'always-ask'],
    [judge('delete', { task: trusted, rules: [rule('allow')] }), 'ask', 'always-ask'],
    [judge('write_local', { agent: { alwaysAsk: ['write_local'] } }), 'ask', 'always-ask'],
    [judge('write_local', { rules: [rule('allow'), rule('ask')] }), 'ask', 'rule'],
    [judge('write_local', { rules: [rule('allow')] }), 'allow', 'rule'],
    [judge('write_local'), 'ask', 'default'],
    [judge('input'), 'allow', 'default'],
    [judge('execute', looks), 'allow', 'default'],
    [judge('execute', { ...looks, agent: { alwaysAsk: ['execute'] } }), 'ask', 'always-ask'],
  ]
  for (const [decision, effect, layer] of cases) expect(decision).toMatchObject({ effect, layer })
})

it("keeps Velmora's own data from everybody who was not given exactly that, without asking", () => {
  const ownData = { folder: '/home/me/velmora', browserOutput: '/home/me/velmora/browser-output' }
  const judged = (path: string, ...directories: string[]) =>
    judge('observe', { ownData, action: action('observe', path), grants: { ...grants, directories } })
  expect(judged('/home/me/velmora/secrets.json', '/home/me')).toMatchObject({
    effect: 'deny',
    reason: "Velmora's own data folder (its keys and history) can't be shared with the operator.",
  })
  expect(judged('/home/me/velmora').effect).toBe('deny')
  expect(judged('/home/me/velmora/logs/main.log', '/home/me/velmora/logs').effect).toBe('allow')
  expect(judged('/home/me/velmora/browser-output/page.pdf').effect).toBe('ask')
  expect(judged('/home/me/velmora/browser-output/page.pdf', '/home/me').effect).toBe('allow')
  expect(judged('/home/me', '/home/me').effect).toBe('allow')
})

it('says what it is about, and names the rule', () => {
  expect(judge('observe', { action: action('observe', '/etc') }).reason).toBe(
    `First use of path "/etc", which is not in this agent's allowed list.`,
  )
  expect(judge('delete', { rules: [rule('deny', { note: 'Not here.' })] })).toEqual({
    effect: 'deny',
    layer: 'rule',
    ruleId: 'deny',
    alwaysAsk: true,
    reason: 'Denied by a rule: Not here.',
    cause: { kind: 'rule', note: 'Not here.' },
  })
})

it('applies a rule only when all of its conditions hold', () => {
  const remote = { ...trusted, origin: { kind: 'remote', deviceId: 'phone' } } as const
  const cases: [Partial<PolicyRule>, boolean][] = [
    [{ expiresAt: '2026-06-01T00:00:00.000Z' }, false],
    [{ expiresAt: '2026-06-01T00:00:00.001Z' }, true],
    [{ expiresAt: 'soon' }, true],
    [{ origins: ['schedule'] }, false],
    [{ deviceIds: ['phone'], agentIds: [], classes: ['write_local'] }, true],
    [{ deviceIds: ['tablet'] }, false],
    [{ taskId: 'other' }, false],
    [{ source: 'workflow' }, false],
    [
      {
        targets: [
          { kind: 'path', pattern: '/papers/**' },
          { kind: 'app', pattern: '*' },
        ],
      },
      false,
    ],
  ]
  for (const [conditions, applies] of cases) {
    const { effect } = judge('write_local', { task: remote, rules: [rule('deny', conditions)] })
    expect(effect, JSON.stringify(conditions)).toBe(applies ? 'deny' : 'ask')
  }
  expect(judge('write_local', { rules: [rule('allow', { expiresAt: 'soon' })] }).effect).toBe('ask')
})
