import { execFileSync, spawn } from 'node:child_process'
import { join } from 'node:path'
import type { ToolInput, ToolResult } from '@velmora/core/tools'
import { isRecord, textIn } from '@velmora/ground'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { hasWine, startWindows, type Windows } from '../../../test/support/wine.ts'
import { DesktopProvider } from './DesktopProvider.ts'
import { HelperClient } from './HelperClient.ts'

describe.skipIf(!hasWine)('on the desktop of Windows, under Wine', () => {
  let windows: Windows
  let provider: DesktopProvider
  let client: HelperClient
  let privateWindow: string
  beforeAll(async () => {
    windows = await startWindows()
    const programs = windows.buildPrograms()
    privateWindow = programs.privateWindow
    client = new HelperClient(programs.helper)
    // Its first start under Wine takes a busy computer longer than the provider waits.
    await client.call('ping', {}, { timeoutMs: 100_000 })
    const scratchDir = join(windows.desktop.home, 'scratch')
    provider = new DesktopProvider({ helperPath: '', scratchDir, client })
    await provider.start()
  })
  afterAll(async () => {
    await provider?.stop()
    await windows?.stop()
  })

  const run = (name: string, input = {}, signal = new AbortController().signal): Promise<ToolResult> =>
    provider.execute(name, input, { signal })
  const textOf = ({ content, error }: ToolResult): string =>
    content.map(part => (part.type === 'text' ? part.text : '')).join('') || (error ?? '')
  const openNote = async (): Promise<string> => {
    const { data } = await run('desktop_open_text_document')
    return isRecord(data) && isRecord(data.window) ? textIn(data.window, 'hwnd') : ''
  }
  const user = (...action: string[]): unknown => execFileSync('xdotool', action, { env: windows.desktop.env })

  test('opens a note, types into it, reads that back and presses only keys that it was asked for', async () => {
    expect(provider.status()).toMatchObject({ state: 'ready', toolCount: 9 })
    const hwnd = await openNote()
    expect(textOf(await run('desktop_list_windows'))).toMatch(
      new RegExp(`^${hwnd}\\tnotepad.exe\\tvelmora-`, 'm'),
    )
    const typed = await run('desktop_type', { hwnd, text: 'Héllo Ω 😀!\r\nsecond\tline' })
    expect(typed).toMatchObject({ ok: true, verification: { passed: true } })
    expect(textOf(await run('desktop_read_text', { hwnd }))).toContain('Héllo Ω 😀!\r\nsecond\tline')

    for (const keys of [['lwin', 'r'], ['win+r'], [' win ', 'r'], ['control', 'esc']])
      expect(textOf(await run('desktop_press_keys', { hwnd, keys }))).toContain('There is no key named')
    expect(textOf(await run('desktop_press_keys', { hwnd, keys: ['ctrl', 'esc'] }))).toContain('Start menu')
    expect(await run('desktop_press_keys', { hwnd, keys: ['Ctrl', 'A'] })).toMatchObject({ ok: true })
    expect(await run('desktop_press_keys', { hwnd, keys: ['delete'] })).toMatchObject({ ok: true })
    await expect.poll(async () => textOf(await run('desktop_read_text', { hwnd }))).toMatch(/Notepad:\n$/)
  })

  test.each([
    ['moves the mouse', ['mousemove', '520', '520']],
    ['types', ['key', 'a']],
  ])('stops when the user %s', async (_what, action) => {
    user('mousemove', '600', '600')
    const hwnd = await openNote()
    const typing = run('desktop_type', { hwnd, text: 'All work and no play. '.repeat(500) })
    await expect.poll(async () => textOf(await run('desktop_read_text', { hwnd }))).toContain('All work')
    user(...action)
    const { interrupt } = await typing
    expect(interrupt).toEqual({ reason: 'user_took_control', detail: 'you moved the mouse or typed' })
  })

  test('answers a dialog before its program goes on', async () => {
    const hwnd = await openNote()
    const dialog = async () =>
      /^(\d+)\tnotepad.exe\tOpen$/m.exec(textOf(await run('desktop_list_windows')))?.[1]
    await run('desktop_press_keys', { hwnd, keys: ['ctrl', 'o'] })
    await expect.poll(dialog).toBeDefined()
    const typed = await run('desktop_type', { hwnd, text: 'lost' })
    expect(typed).toMatchObject({ sideEffect: 'none', error: expect.stringContaining('answered first') })
    const open = await dialog()
    expect(await run('desktop_type', { hwnd: open, text: 'C:\\a.txt' })).toMatchObject({ ok: true })
    await run('desktop_press_keys', { hwnd: open, keys: ['esc'] })
    await expect.poll(dialog).toBeUndefined()
    expect(await run('desktop_type', { hwnd, text: 'kept' })).toMatchObject({
      verification: { passed: true },
    })

    await run('desktop_press_keys', { hwnd, keys: ['alt', 'f4'] })
    const windows = async () => textOf(await run('desktop_list_windows'))
    const question = async () => /^(\d+)\tnotepad.exe\tNotepad$/m.exec(await windows())?.[1]
    await expect.poll(question).toBeDefined()
    const text = textOf(await run('desktop_read_text', { hwnd: await question() }))
    expect(text).toContain('save the changes?\n[&Yes]\n[&No]')
  })

  test('asks before it runs a command or presses a button, and not before it writes', async () => {
    const classOf = (name: string, input: ToolInput) =>
      provider
        .list()
        .find(tool => tool.name === name)
        ?.classify(input, { task: expect.anything(), toolCallId: 'call', grants: expect.anything() }).class
    const handleOf = async (line: RegExp) => {
      const find = async () => line.exec(textOf(await run('desktop_list_windows')))?.[1]
      await expect.poll(find).toBeDefined()
      return find()
    }
    const note = await openNote()
    expect(classOf('desktop_type', { hwnd: note, text: 'one\ntwo' })).toBe('input')
    await run('desktop_press_keys', { hwnd: note, keys: ['ctrl', 'o'] })
    const dialog = await handleOf(/^(\d+)\tnotepad.exe\tOpen$/m)
    expect(classOf('desktop_type', { hwnd: dialog, text: 'C:\\a.txt' })).toBe('input')
    expect(classOf('desktop_press_keys', { hwnd: dialog, keys: ['enter'] })).toBe('communicate')
    await run('desktop_press_keys', { hwnd: dialog, keys: ['esc'] })

    await run('desktop_open_app', { path: 'C:\\windows\\system32\\cmd.exe' })
    const shell = await handleOf(/^(\d+)\t.*cmd.exe$/m)
    expect(classOf('desktop_type', { hwnd: shell, text: 'd' })).toBe('system')
    expect(classOf('desktop_press_keys', { hwnd: shell, keys: ['d'] })).toBe('system')
    await run('desktop_type', { hwnd: shell, text: 'exit\n' })
  })

  test('types nothing into a window that changed hands, and stops when the task does', async () => {
    const hwnd = await openNote()
    const typing = { hwnd, text: 'x', expectProcess: 'calc.exe' }
    expect(await client.call('typeText', typing)).toMatchObject({ completed: false, typed: 0 })
    const stop = new AbortController()
    const long = run('desktop_type', { hwnd, text: 'All work and no play. '.repeat(500) }, stop.signal)
    await expect.poll(async () => textOf(await run('desktop_read_text', { hwnd }))).toContain('All work')
    stop.abort()
    expect(await long).toMatchObject({ ok: false, sideEffect: 'unknown' })
  })

  test('hears that a window of Chrome is private, which its title does not say', async () => {
    const chrome = spawn(privateWindow)
    await expect
      .poll(() => client.call('session'))
      .toMatchObject({
        foreground: { title: 'News - Google Chrome' },
        spokenTitle: 'News - Google Chrome (Incognito)',
      })
    chrome.kill()
  })

  test('starts programs by their full path only, and shows the screen', async () => {
    for (const path of ['calc.exe', '..\\calc.exe', 'C:\\windows\\win.ini', 'C:\\windows\\no.exe'])
      expect(await run('desktop_open_app', { path })).toMatchObject({ ok: false })
    const opened = await run('desktop_open_app', { path: 'C:\\windows\\system32\\winecfg.exe' })
    expect(textOf(opened)).toContain('(winecfg.exe)')
    const { content } = await run('desktop_screenshot')
    expect(content[0]).toEqual({
      type: 'text',
      text: 'Screenshot of monitor 0 (1280x900 shown at 1280x900).',
    })
    const picture =
      content[1]?.type === 'image' ? Buffer.from(content[1].dataBase64, 'base64') : Buffer.alloc(0)
    expect([picture.toString('latin1', 1, 4), picture.readUInt32BE(16)]).toEqual(['PNG', 1280])
    // An empty screen would take far less.
    expect(picture.length).toBeGreaterThan(15_000)
  })
})
