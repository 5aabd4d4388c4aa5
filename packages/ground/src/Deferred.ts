/** A promise that somebody else settles, as `Promise.withResolvers` of newer runtimes gives it. */
export class Deferred<T> {
  readonly promise: Promise<T>
  resolve: (value: T | PromiseLike<T>) => void = () => {}
  reject: (reason: unknown) => void = () => {}

  constructor() {
    this.promise = new Promise((resolve, reject) => {
      this.resolve = resolve
      this.reject = reject
    })
  }
}
