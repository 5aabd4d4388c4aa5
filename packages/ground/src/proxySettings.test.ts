import { expect, it } from 'vitest'
import { proxySettings } from './proxySettings.ts'

const here = 'localhost,127.0.0.1,[::1],::1'

it.each([
  [{}, undefined],
  [{ HTTPS_PROXY: 'http://proxy:3128', NO_PROXY: '*' }, undefined],
  [{ ALL_PROXY: 'socks5://proxy:1080' }, undefined],
  [{ HTTPS_PROXY: 'proxy.example:3128' }, { httpsProxy: 'http://proxy.example:3128', noProxy: here }],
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
