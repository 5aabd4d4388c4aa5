import { expect, it } from 'vitest'
import type { Connection } from '../types.ts'
import { planConnection, serviceKey } from './planConnection.ts'

const ready = { browserReady: true, desktopReady: false }

const plan = (service: string, connections: readonly Connection[] = []) =>
  planConnection(service, ready, connections)

it.each([
  ['GitHub', 'GitHub', 'mcp requires_setup, api requires_setup, browser available_browser'],
  [' GIT HUB ', 'GitHub', 'mcp requires_setup, api requires_setup, browser available_browser'],
  ['outlook', 'Outlook', 'mcp requires_setup, browser available_browser, desktop unavailable'],
  ['Spreadsheet', 'Excel', 'mcp requires_setup, desktop unavailable, files requires_setup'],
  [
    'Studio wiki',
    'Studio wiki',
    'mcp requires_setup, api requires_setup, browser available_browser, desktop unavailable, files requires_setup',
  ],
])('orders the ways to reach %s from the safest on', (typed, service, ways) => {
  const { options, ...found } = plan(typed)
  expect(found.service).toBe(service)
  expect(options.map(({ method, status }) => `${method} ${status}`).join(', ')).toBe(
    `${ways}, manual requires_participation`,
  )
})

it('recognises a site and a program by the name', () => {
  const presets = (service: string) =>
    plan(service).options.flatMap(({ preset, title }) =>
      preset.method === 'browser'
        ? [title, ...preset.domains]
        : preset.method === 'desktop'
          ? [title, ...preset.apps]
          : [],
    )
  expect(presets('Wiki.Example.com')).toEqual([
    'Through the web browser (wiki.example.com)',
    'wiki.example.com',
    'Through its app on this computer',
  ])
  expect(presets('Notes.EXE')).toEqual([
    'Through the web browser',
    'Through Notes.EXE on this computer',
    'notes.exe',
  ])
})

it('names what is already set up for the service, and nothing that only sounds like it', () => {
  const connection = (service: string, key: string): Connection => ({
    id: `conn_${key}`,
    service,
    key,
    config: { method: 'manual', steps: '' },
    status: 'requires_participation',
    detail: '',
    capabilities: { tools: [], domains: [], apps: [], directories: [] },
    hasSecret: false,
    lastTest: null,
    createdAt: '',
    updatedAt: '',
  })
  const connections = [
    connection('Work', 'github'),
    connection('git hub', 'github-2'),
    connection('GitHub tools', 'github-tools'),
  ]
  expect(plan('Git Hub', connections).existing.map(({ service }) => service)).toEqual(['Work', 'git hub'])
})

it.each([
  ['Calendar', 'google-calendar'],
  ['Café  Müller & Co.', 'cafe-mu-ller-co'],
  ['An extraordinarily long service name', 'an-extraordinarily-long-'],
  ['★★★', 'service'],
])('makes a key of %s', (name, key) => {
  expect(serviceKey(name)).toBe(key)
})
