import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { SignedInSites } from './SignedInSites.ts'

/** The site of a page, in a browser that has these cookies, each as "name@domain". */
function siteOf(sites: SignedInSites, url: string, ...cookies: readonly string[]) {
  const now = cookies.map(cookie => ({ name: cookie.split('@')[0], domain: cookie.split('@')[1] }))
  const text = `### Result\n${JSON.stringify(now)}`
  return sites.siteOf(url, async () => ({ content: [{ type: 'text', text }], isError: false }))
}

test('counts a site and its parts as signed in until what the user got there is gone, also after a restart', async () => {
  const folder = temporaryFolder()
  const sites = new SignedInSites(folder)
  await sites.begin('https://login.post.example/')
  await sites.end([{ name: 'user', domain: '.post.example' }])
  for (const each of [sites, new SignedInSites(folder)]) {
    expect(await siteOf(each, 'https://mail.post.example/inbox', 'user@.post.example')).toBe('post.example')
    expect(await siteOf(each, 'https://post.example/', 'seen@.post.example')).toBeUndefined()
    expect(await siteOf(each, 'https://other.example/', 'user@.post.example')).toBeUndefined()
  }
  await sites.begin('https://www.shop.example/')
  // The computer lost its power.
  const next = new SignedInSites(folder)
  expect(await siteOf(next, 'https://shop.example/orders', 'cart@shop.example')).toBe('shop.example')
  expect(await siteOf(next, 'https://shop.example/orders')).toBeUndefined()
})
