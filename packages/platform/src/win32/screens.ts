import type { Rect, Screen } from '../platform.ts'
import { lazy } from './native.ts'
import { seeRealPixels } from './pixels.ts'

const INFO_BYTES = 104
const IS_PRIMARY = 1
const EFFECTIVE_DPI = 0
const PLAIN_DPI = 96

export function readScreens(): readonly Screen[] {
  seeRealPixels()
  const { eachMonitor, monitorInfo, monitorDpi } = functions()
  const screens: Screen[] = []
  eachMonitor(
    null,
    null,
    monitor => {
      // MONITORINFOEXW: its size, two rectangles, flags and a name.
      const info = Buffer.alloc(INFO_BYTES)
      info.writeUInt32LE(INFO_BYTES)
      const dpi = new Uint32Array([PLAIN_DPI])
      if (monitorInfo(monitor, info))
        screens.push({
          id: info.toString('utf16le', 40).replace(/\0.*/s, ''),
          primary: (info.readUInt32LE(36) & IS_PRIMARY) !== 0,
          physical: rectAt(info, 4),
          workArea: rectAt(info, 20),
          scale:
            monitorDpi(monitor, EFFECTIVE_DPI, dpi, new Uint32Array(1)) === 0 ? (dpi[0] ?? 0) / PLAIN_DPI : 1,
        })
      return true
    },
    0,
  )
  return screens
}

/** Windows gives the edges of a rectangle. */
export function rectAt(bytes: Buffer, at: number): Rect {
  const [x = 0, y = 0, right = 0, bottom = 0] = [0, 4, 8, 12].map(edge => bytes.readInt32LE(at + edge))
  return { x, y, width: right - x, height: bottom - y }
}

const functions = lazy(koffi => {
  koffi.proto('bool __stdcall MonitorCallback(intptr monitor, void *dc, void *rect, intptr data)')
  const user32 = koffi.load('user32.dll')
  const eachMonitor: (dc: null, clip: null, each: (monitor: number) => boolean, data: number) => boolean =
    user32.func(
      'bool __stdcall EnumDisplayMonitors(void *dc, void *clip, MonitorCallback *each, intptr data)',
    )
  const monitorInfo: (monitor: number, info: Buffer) => boolean = user32.func(
    'bool __stdcall GetMonitorInfoW(intptr monitor, void *info)',
  )
  const monitorDpi: (monitor: number, kind: number, x: Uint32Array, y: Uint32Array) => number = koffi
    .load('shcore.dll')
    .func('int32 __stdcall GetDpiForMonitor(intptr monitor, int32 kind, void *x, void *y)')
  return { eachMonitor, monitorInfo, monitorDpi }
})
