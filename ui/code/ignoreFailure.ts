/** For a request whose failure the user is not told: it is done when it is done. */
export function ignoreFailure(request: Promise<unknown>): void {
  request.catch(() => {})
}
