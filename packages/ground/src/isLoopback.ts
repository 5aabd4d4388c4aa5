const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]']

/** Whether a host, as `URL` writes it, is this computer itself: what is sent there crosses no network. */
export function isLoopback(hostname: string): boolean {
  return LOOPBACK_HOSTS.includes(hostname)
}
