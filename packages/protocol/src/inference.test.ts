import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
} from 'node:crypto'
import { expect, test } from 'vitest'
import {
  agreementPublicRaw,
  generateAgreementKeyPair,
  generateSigningKeyPair,
  verifyValue,
} from './crypto.ts'
import { acceptJob } from './inferenceJob.ts'
import { validateInferenceRequest } from './inferenceRequest.ts'
import { signNodeRequest } from './nodeRequest.ts'

const JOB = { jobId: 'j1', deviceId: 'desk', model: 'small' }
const message = { role: 'user', content: 'Hi' }

test('a requester that keeps to the wire format is understood, and understands the answer', async () => {
  const own = await generateAgreementKeyPair()
  const requester = generateKeyPairSync('x25519')
  const raw = requester.publicKey.export({ format: 'jwk' }).x ?? ''
  const job = await acceptJob(JOB, raw, own.privateKey)

  const x = await agreementPublicRaw(own.publicKey)
  const peer = createPublicKey({ key: { kty: 'OKP', crv: 'X25519', x }, format: 'jwk' })
  const shared = diffieHellman({ privateKey: requester.privateKey, publicKey: peer })
  const key = (use: string) =>
    Buffer.from(
      hkdfSync('sha256', shared, 'velmora:inference:v1:j1', `velmora:inference:v1:${use}|desk|small`, 32),
    )
  const nonce = Buffer.alloc(12, 3)
  const seal = createCipheriv('aes-256-gcm', key('request'), nonce).setAAD(
    Buffer.from('velmora:inference:v1:req|j1'),
  )
  const text = JSON.stringify({ messages: [message], maxTokens: null })
  const c = Buffer.concat([seal.update(text), seal.final(), seal.getAuthTag()]).toString('base64url')
  expect(await job.openRequest({ n: nonce.toString('base64url'), c })).toEqual({ messages: [message] })

  const event = { t: 'delta', content: 'Hello' } as const
  const box = await job.sealEvent(1, event)
  expect(box.n).toBe('AAAAAAAAAAAAAAAB')
  const sealed = Buffer.from(box.c, 'base64url')
  const open = createDecipheriv('aes-256-gcm', key('response'), Buffer.from(box.n, 'base64url'))
  open.setAAD(Buffer.from('velmora:inference:v1:evt|j1|1')).setAuthTag(sealed.subarray(-16))
  expect(open.update(sealed.subarray(0, -16), undefined, 'utf8')).toBe(JSON.stringify(event))
  await expect(job.sealEvent(-1, event)).rejects.toThrow('bad sequence number')
})

const long = { role: 'user', content: 'x'.repeat(200_000) }
test.each([
  [[], 'The request must be a JSON object.'],
  [{ messages: [] }, 'messages must be a non-empty array.'],
  [{ messages: Array(201).fill(message) }, 'At most 200 messages.'],
  [{ messages: [message, { role: 'tool' }] }, 'messages[1].role must be system, user or assistant.'],
  [{ messages: [{ role: 'user', content: [{ type: 'image' }] }] }, 'messages[0].content must be text'],
  [{ messages: [long, message] }, 'The messages are too long (at most 200000 characters).'],
  [{ messages: [message], maxTokens: 0 }, 'max_tokens must be a number from 1 to 8192.'],
  [{ messages: [message], maxTokens: 1.5 }, 'max_tokens must be a whole number.'],
  [{ messages: [message], stop: ['a', ''] }, 'stop must be up to 4 non-empty strings.'],
  [{ messages: [message], seed: -1 }, 'seed must be a number from 0 to 2147483647.'],
  [{ messages: [message], temperature: 3 }, 'temperature must be a number from 0 to 2.'],
  [{ messages: [message], topP: '1' }, 'top_p must be a number from 0 to 1.'],
])('a request that breaks a rule is told which: %#', (request, problem) => {
  expect(() => validateInferenceRequest(request)).toThrow(problem)
})

test('a request is taken in the form that models know', () => {
  const parts = [
    { type: 'text', text: 'ab' },
    { type: 'text', text: 'c' },
  ]
  const request = { messages: [long], stop: 'end', seed: 7.9, topP: 0, other: 1 }
  expect(validateInferenceRequest({ ...request, messages: [{ role: 'user', content: parts }] })).toEqual({
    messages: [{ role: 'user', content: 'abc' }],
    stop: ['end'],
    seed: 7,
    topP: 0,
  })
  expect(validateInferenceRequest(request).messages).toHaveLength(1)
})

test('a request to the gateway is signed with its method, path and body', async () => {
  const { privateKey, publicKey } = await generateSigningKeyPair()
  const request = { device: 'desk', method: 'post', path: '/api/node/hello', body: '{}', ts: 5, nonce: 'n' }
  const header = await signNodeRequest(privateKey, request)
  const [, sig = ''] = /^VelmoraNode v=1,device=desk,ts=5,nonce=n,sig=(.{86})$/.exec(header) ?? []
  const body = createHash('sha256').update('{}').digest('base64url')
  const signed = { ...request, v: 1, method: 'POST', body }
  expect(await verifyValue(publicKey, 'node-request', signed, sig)).toBe(true)
})
