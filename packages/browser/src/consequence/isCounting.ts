import { hostnameOf } from '../session/addresses.ts'
import type { PageState } from '../session/BrowserSession.ts'

/** Whether a site only takes note of visits, clicks or faults, or has a service do so. Many do so at every press. */
export function isCounting(url: string, page: PageState): boolean {
  if (REPORT.test(url)) return true
  // On the pages of such a service, the user works with it.
  return isOfService(url) && page.kind === 'page' && !isOfService(page.url)
}

/** Where a site gathers the faults of its pages itself, as its pages' code is made to tell them. */
const REPORT = /^https?:\/\/[^/?#]+\/(?:[^?#]*\/)?api\/\d+\/(?:envelope|store)\/\?(?:[^#]*&)?sentry_key=\w+/

function isOfService(url: string): boolean {
  const host = hostnameOf(url)
  return SERVICES.some(service => host === service || host?.endsWith(`.${service}`) === true)
}

/** They do nothing else for the sites that use them. */
const SERVICES = `
  google-analytics.com analytics.google.com googletagmanager.com doubleclick.net googlesyndication.com googleadservices.com
  adtrafficquality.google clarity.ms bat.bing.com ads.linkedin.com analytics.tiktok.com analytics.twitter.com
  ct.pinterest.com tr.snapchat.com amazon-adsystem.com adsrvr.org adnxs.com criteo.com criteo.net taboola.com outbrain.com
  pubmatic.com rubiconproject.com openx.net casalemedia.com 3lift.com teads.tv quantserve.com scorecardresearch.com
  chartbeat.net parsely.com segment.io segment.com amplitude.com mixpanel.com heapanalytics.com posthog.com plausible.io
  matomo.cloud etracker.com etracker.de ioam.de at-o.net xiti.com omtrdc.net adobedc.net demdex.net 2o7.net
  hotjar.com hotjar.io fullstory.com mouseflow.com smartlook.com logrocket.com logrocket.io lr-ingest.io contentsquare.net
  cloudflareinsights.com nr-data.net newrelic.com datadoghq.com datadoghq.eu browser-intake-datadoghq.com
  browser-intake-datadoghq.eu sentry.io bugsnag.com rollbar.com dynatrace.com go-mpulse.net mc.yandex.ru mc.yandex.com
  hm.baidu.com
`
  .trim()
  .split(/\s+/)
