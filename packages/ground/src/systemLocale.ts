/** The user's language, such as "pl-PL", as the environment names it; nothing where that names none. */
export function systemLocale(env: NodeJS.ProcessEnv = process.env): string | undefined {
  // Like "de_DE.UTF-8"; "C" and "POSIX" name no language.
  const [, language, region] =
    /^([a-z]{2,3})(_[A-Z]{2})?\b/.exec(env.LC_ALL || env.LC_MESSAGES || env.LANG || '') ?? []
  return language && language + (region ?? '').replace('_', '-')
}
