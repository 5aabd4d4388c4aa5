declare module 'cross-spawn/lib/parse.js' {
  /** How to start a program of any kind: itself, or a shell with the program in its arguments. */
  export default function parse(
    command: string,
    args: readonly string[],
    options: object,
  ): {
    readonly command: string
    readonly args: readonly string[]
    readonly options: { readonly windowsVerbatimArguments?: boolean }
  }
}
