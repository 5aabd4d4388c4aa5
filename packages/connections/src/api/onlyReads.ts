/** Whether a request changes nothing in the service. Slack does what it is asked also by GET, such as to post. */
export function onlyReads(method: string, url: URL | undefined): boolean {
  if (method !== 'GET') return false
  return !url || !/(?:^|\.)slack\.com$/.test(url.hostname) || SLACK_READS.test(url.pathname)
}

/** By the last word of a method's name, such as "users.list". */
const SLACK_READS =
  /^\/api\/(?:search\.\w+|[\w.]+\.(?:list|info|teamInfo|history|replies|members|conversations|identity|test|lookupByEmail|get\w*))$/
