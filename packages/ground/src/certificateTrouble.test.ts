import { expect, it } from 'vitest'
import { certificateTrouble } from './certificateTrouble.ts'

it.each([
  ['SELF_SIGNED_CERT_IN_CHAIN', 'trust'],
  ['DEPTH_ZERO_SELF_SIGNED_CERT', 'trust'],
  ['UNABLE_TO_GET_ISSUER_CERT_LOCALLY', 'trust'],
  ['UNABLE_TO_VERIFY_LEAF_SIGNATURE', 'trust'],
  ['ERR_TLS_CERT_ALTNAME_INVALID', 'trust'],
  ['CERT_HAS_EXPIRED', 'date and time'],
  ['ECONNREFUSED', undefined],
])('%s', (code, word) => {
  const error = new TypeError('fetch failed', { cause: Object.assign(new Error('x'), { code }) })
  const trouble = certificateTrouble(error)
  if (word) expect(trouble).toContain(word)
  else expect(trouble).toBeUndefined()
})
