import { createRequire } from 'node:module'

type Koffi = typeof import('koffi')

/** A function of Windows. What it takes and gives stands in the declaration that it is made from. */
export type NativeFunction<Args extends readonly unknown[], Result> = ((...args: Args) => Result) & {
  /** Runs on another thread, since another program's window may take its time to answer. */
  async(...args: [...Args, (error: unknown, result: Result) => void]): void
}

let loaded: Koffi | undefined

/** The way to the functions of Windows. It is loaded when it is first needed, and so on Windows only. */
export function koffi(): Koffi {
  loaded ??= createRequire(import.meta.url)('koffi') as Koffi
  return loaded
}

/** Declares functions and structures when they are first used, and once. */
export function lazy<T>(declare: (koffi: Koffi) => T): () => T {
  let declared: T | undefined
  return () => {
    declared ??= declare(koffi())
    return declared
  }
}

/** Calls on another thread, so that the application goes on. */
export function later<Args extends readonly unknown[], Result>(
  run: NativeFunction<Args, Result>,
  ...args: Args
): Promise<Result> {
  return new Promise((resolve, reject) =>
    run.async(...args, (error, result) => (error ? reject(error) : resolve(result))),
  )
}
