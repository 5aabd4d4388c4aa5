// Runs in each document before its own code does, and gets there as its own source text: it can't use anything from outside
// itself but what it is given, and the page.

export interface WorkEars {
  /** Hears what is to be said to a worker. Once somebody has acted on the page, gives what says it when that is decided. */
  tell(text: string): ((say: () => void) => void) | undefined
  /** The page works itself with what its site has in the browser. */
  noteKept(): void
  /** The page has a look at that, and may leave the rest to its workers. */
  noteOpened(): void
}

type Method = (this: unknown, ...given: unknown[]) => unknown

type Kept = 'Worker' | 'ServiceWorker' | 'IDBFactory' | 'IDBDatabase' | 'FileSystemDirectoryHandle'

declare const self: Readonly<Partial<Record<Kept, { readonly prototype: Record<string, Method> }>>> & {
  structuredClone<Value>(value: Value, how: { readonly transfer: readonly unknown[] }): Value
}

/**
 * Many a program has all that the user does written down in the browser by a worker, and sends it whenever it likes. So what it
 * says to its workers has to wait as what it says to its site does.
 */
export function holdWork({ tell, noteKept, noteOpened }: WorkEars): void {
  const maxParts = 2_000
  const textOf = (data: unknown) => {
    if (typeof data === 'string') return data.slice(0, 50_000)
    let left = maxParts
    const part = (_: string, value: unknown) => {
      left--
      return left < 0 || ArrayBuffer.isView(value) ? undefined : value
    }
    try {
      return JSON.stringify(data, part)?.slice(0, 50_000) ?? ''
    } catch {
      return ''
    }
  }
  for (const kind of [self.Worker, self.ServiceWorker]) {
    const { postMessage } = kind?.prototype ?? {}
    if (!kind || !postMessage) continue
    kind.prototype.postMessage = function (data, given) {
      const listed: unknown = Array.isArray(given) ? given : Reflect.get(Object(given), 'transfer')
      const moved: readonly unknown[] = Array.isArray(listed) ? listed : []
      // What is said through a port, nobody hears.
      if (moved.some(each => Object.prototype.toString.call(each) === '[object MessagePort]')) noteKept()
      const hold = tell(textOf(data))
      if (!hold) return postMessage.call(this, data, moved)
      // The page may change it at once.
      const [kept, keptMoved] = self.structuredClone([data, moved], { transfer: moved })
      hold(() => postMessage.call(this, kept, keptMoved))
    }
  }
  const noteUse = (prototype: Record<string, Method> | undefined, name: string, note = noteKept) => {
    const method = prototype?.[name]
    if (!prototype || !method) return
    prototype[name] = function (...given) {
      note()
      return method.apply(this, given)
    }
  }
  noteUse(self.IDBFactory?.prototype, 'open', noteOpened)
  noteUse(self.IDBDatabase?.prototype, 'transaction')
  noteUse(self.FileSystemDirectoryHandle?.prototype, 'getFileHandle')
}
