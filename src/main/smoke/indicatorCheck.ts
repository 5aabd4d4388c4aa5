import { FOREGROUND_RESOURCE } from '@velmora/core'
import { pause, until } from '@velmora/ground'
import type { AppWindow } from '@velmora/platform'
import type { DesktopApp } from '../app/DesktopApp.ts'
import type { IndicatorRendering, IndicatorSnapshot } from '../desktop/indicator.ts'
import type { Services } from '../services/Services.ts'
import { comesTrue } from './pageProbe.ts'

const INDICATOR_PROBE_TITLE = 'Smoke check: the control indicator'

export interface IndicatorRecord {
  readonly shown: boolean
  readonly title: string | null
  readonly focusable: boolean
  readonly alwaysOnTop: boolean
  readonly clickThrough: boolean
  readonly bounds: IndicatorSnapshot['bounds'] | null
  readonly rendered: IndicatorRendering | null
  readonly bannerShown: boolean
  readonly hiddenAfterRelease: boolean
}

/** Gives the mouse and keyboard to a task that does nothing, and looks at what the user sees of that. */
export async function checkIndicator(
  desktop: Pick<DesktopApp, 'indicatorSnapshot' | 'indicatorRendered'>,
  { engine }: Pick<Services, 'engine'>,
  window: AppWindow,
): Promise<IndicatorRecord> {
  const isShown = () => desktop.indicatorSnapshot()?.visible === true
  const { id } = engine.createTask({
    intent: INDICATOR_PROBE_TITLE,
    origin: { kind: 'local' },
    start: false,
  })
  let seen: Omit<IndicatorRecord, 'hiddenAfterRelease'>
  let hiddenAfterRelease = false
  try {
    if (!engine.locks.tryAcquire([FOREGROUND_RESOURCE], id).ok)
      throw new Error('The foreground lock was already held.')
    const shown = await until(isShown, 10_000)
    await pause(600)
    const snapshot = desktop.indicatorSnapshot()
    seen = {
      shown,
      title: snapshot?.title ?? null,
      focusable: snapshot?.focusable ?? true,
      alwaysOnTop: snapshot?.alwaysOnTop ?? false,
      clickThrough: snapshot?.clickThrough ?? false,
      bounds: snapshot?.bounds ?? null,
      rendered: await readStrip(desktop),
      bannerShown: await comesTrue(async () => (await window.page.run(HAS_BANNER)) === true),
    }
  } finally {
    engine.locks.release(FOREGROUND_RESOURCE, id)
    hiddenAfterRelease = await until(() => !isShown(), 10_000)
    engine.cancelTask(id)
  }
  return { ...seen, hiddenAfterRelease }
}

export function indicatorProblem(record: IndicatorRecord): string | null {
  const { shown, title, rendered, focusable, alwaysOnTop, clickThrough } = record
  if (!shown) return 'The control indicator did not appear for the foreground task.'
  if (title !== INDICATOR_PROBE_TITLE || rendered?.title !== INDICATOR_PROBE_TITLE)
    return 'The control indicator did not show the foreground task’s title.'
  if (!rendered.stopButton) return 'The control indicator has no Stop button.'
  if (focusable || !alwaysOnTop || !clickThrough)
    return 'The control indicator could take focus, sit under other windows, or block clicks.'
  if (!record.bannerShown) return 'The main window did not show the mouse-and-keyboard banner.'
  if (!record.hiddenAfterRelease) return 'The control indicator stayed on screen after the lock was released.'
  return null
}

/** The page of a new strip takes a moment. */
async function readStrip(desktop: Pick<DesktopApp, 'indicatorRendered'>): Promise<IndicatorRendering | null> {
  let rendered: IndicatorRendering | null = null
  await comesTrue(async () => {
    rendered = await desktop.indicatorRendered()
    return rendered?.title === INDICATOR_PROBE_TITLE
  })
  return rendered
}

const HAS_BANNER = `document.querySelector('.banner[data-tone="live"]') !== null`
