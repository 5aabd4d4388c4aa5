import { expect, it } from 'vitest'
import { LockManager } from './LockManager.ts'

it('grants all of the resources or none, and names the first that another task holds', () => {
  const locks = new LockManager()
  const changes: [string, string | null][] = []
  locks.onChange((resource, owner) => changes.push([resource, owner]))
  expect(locks.tryAcquire(['b', 'c', 'b'], 'T1')).toEqual({ ok: true })
  expect(locks.tryAcquire(['a', 'c', 'b'], 'T2')).toEqual({ ok: false, heldBy: 'T1', resource: 'c' })
  expect(locks.owner('a')).toBeNull()
  expect(locks.release('b', 'T2')).toBe(false)
  expect(locks.releaseAll('T1')).toEqual(['b', 'c'])
  expect(changes).toEqual([
    ['b', 'T1'],
    ['c', 'T1'],
    ['b', null],
    ['c', null],
  ])
})

it('takes back what was idle for longer than asked, and counts every use', () => {
  let now = 39_999
  const locks = new LockManager(() => now)
  locks.tryAcquire(['old'], 'T1')
  now = 40_000
  locks.tryAcquire(['kept'], 'T1')
  locks.tryAcquire(['touched'], 'T1')
  now = 50_000
  locks.touch('touched', 'T1')
  now = 100_000
  expect(locks.releaseIdle(60_000).map(holder => holder.resource)).toEqual(['old'])
  expect(locks.heldBy('T1')).toEqual(['kept', 'touched'])
})

it('frees nothing that a listener handed on meanwhile', () => {
  const locks = new LockManager()
  locks.tryAcquire(['a', 'b'], 'T1')
  locks.onChange((resource, owner) => {
    if (resource !== 'a' || owner !== null) return
    locks.release('b', 'T1')
    locks.tryAcquire(['b'], 'T2')
  })
  locks.releaseAll('T1')
  expect(locks.owner('b')).toBe('T2')
})
