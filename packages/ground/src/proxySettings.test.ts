import { expect, it, onTestFinished, vi } from 'vitest'
import { proxyFor, proxySettings } from './proxySettings.ts'

const here = 'localhost,127.0.0.1,[::1],::1'

it.each([
  [{}, undefined],
  [{ HTTPS_PROXY: 'http://proxy:3128', NO_PROXY: '*' }, undefined],
  [{ ALL_PROXY: 'socks5://proxy:1080' }, undefined],
  [{ HTTPS_PROXY: 'proxy.example:3128' }, { httpsProxy: 'http://proxy.example:3128', noProxy: here }],
  [
    { http_proxy: 'http://ana:100%@proxy:1', https_proxy: 'http://ana:a%20b@proxy:1' },
    { httpProxy: 'http://ana:100%25@proxy:1', httpsProxy: 'http://ana:a%20b@proxy:1', noProxy: here },
  ],
  [
    {
      https_proxy: 'http://own:1',
      HTTPS_PROXY: 'http://other:1',
      all_proxy: 'http://all:1',
      NO_PROXY: '.corp',
    },
    { httpProxy: 'http://all:1', httpsProxy: 'http://own:1', noProxy: `.corp,${here}` },
  ],
])('of %o', (env, settings) => {
  expect(proxySettings(env)).toEqual(settings)
})

it.each([
  ['https://news.example/', 'http://secure:1'],
  ['http://news.example/', 'http://plain:1'],
  ['https://corp.example/', undefined],
  ['https://wiki.corp.example:8443/', undefined],
  ['https://othercorp.example/', 'http://secure:1'],
  ['https://build.example:8443/', undefined],
  ['https://build.example/', 'http://secure:1'],
  ['http://127.0.0.1:8080/', undefined],
  ['http://localhost:8080/', undefined],
  ['http://[::1]:8080/', undefined],
])('%s is asked through %s', (address, proxy) => {
  vi.stubEnv('http_proxy', 'http://plain:1')
  vi.stubEnv('https_proxy', 'http://secure:1')
  vi.stubEnv('no_proxy', '.corp.example, build.example:8443')
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(proxyFor(new URL(address))).toBe(proxy)
})
