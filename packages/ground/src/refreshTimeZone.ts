/**
 * The runtime asks for the computer's time zone once. After this, local times are those of where the computer is now,
 * which for a laptop may be another place than at its start.
 */
export function refreshTimeZone(): void {
  // Whatever is done to this variable has the zone read again; what the user set in it stays.
  const { TZ } = process.env
  if (TZ === undefined) delete process.env.TZ
  else process.env.TZ = TZ
}
