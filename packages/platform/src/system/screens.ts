import type { XCrtc, XRandr, XResources, XServer } from 'x11'
import type { Rect, Screen } from '../platform.ts'
import { ask, type Display, readRootProperty } from './display.ts'

/** The lit screens of the X11 display; none when there is no such display. */
export async function readScreens(display: Display): Promise<readonly Screen[]> {
  const server = await display.connect()
  if (!server) return []
  const { root } = server.screen[0]
  const randr = await ask<XRandr>(reply => server.client.require('randr', reply))
  const resources = await ask<XResources>(reply => randr.GetScreenResourcesCurrent(root, reply))
  const [marked, desk, scale, ...crtcs] = await Promise.all([
    ask<number>(reply => randr.GetOutputPrimary(root, reply)),
    readWorkArea(server),
    readScale(server),
    ...resources.crtcs.map(crtc =>
      ask<XCrtc>(reply => randr.GetCrtcInfo(crtc, resources.config_timestamp, reply)),
    ),
  ])
  const lit = crtcs.filter(crtc => crtc.output.length > 0)
  const primary = lit.find(crtc => crtc.output.includes(marked)) ?? lit[0]
  return lit.map(crtc => {
    const { x, y, width, height } = crtc
    const physical = { x, y, width, height }
    const workArea = desk ? overlap(physical, desk) : physical
    return { id: String(crtc.output[0]), primary: crtc === primary, physical, workArea, scale }
  })
}

/** What panels leave free, over all screens together. */
async function readWorkArea(server: XServer): Promise<Rect | null> {
  const data = await readRootProperty(server, '_NET_WORKAREA')
  if (data.length < 16) return null
  const [x = 0, y = 0, width = 0, height = 0] = [0, 4, 8, 12].map(at => data.readUInt32LE(at))
  return { x, y, width, height }
}

/** X11 has one scale for all screens, told to programs as a resolution; 96 dots an inch are the plain size. */
async function readScale(server: XServer): Promise<number> {
  const resources = (await readRootProperty(server, 'RESOURCE_MANAGER')).toString('latin1')
  const dpi = Number(/^Xft\.dpi:\s*(\d+)/m.exec(resources)?.[1] ?? 96)
  return dpi > 0 ? dpi / 96 : 1
}

function overlap(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  const width = Math.min(a.x + a.width, b.x + b.width) - x
  const height = Math.min(a.y + a.height, b.y + b.height) - y
  return width > 0 && height > 0 ? { x, y, width, height } : a
}
