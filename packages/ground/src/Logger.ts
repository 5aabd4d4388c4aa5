/** Writes lines for whoever looks into a problem. It never throws, whatever happens to the file. */
export interface Logger {
  info(message: string): void
  warn(message: string): void
  error(message: string, error?: unknown): void
}
