import { expect, test } from 'vitest'
import { judgeDevice } from './judgeDevice.ts'
import { HARMLESS } from './verdict.ts'

const DEVICE = ['/', '/reboot', '/settings']
const WIKI = ['/', '/about', 'http://10.0.0.9/reboot']
const DEEP = ['/', '/admin/vets/pet/8/change/']
const PROGRAM = [...DEVICE, '/links/7/pin?token=a269c9a5441a']

test.each([
  ['http://192.168.1.7/reboot', WIKI, 'acts'],
  ['http://lamp.local/dim/30', WIKI, 'acts'],
  ['http://lamp/relay/1?on=1', WIKI, 'acts'],
  ['http://192.168.1.7/pump', DEVICE, 'acts'],
  ['http://192.168.1.7/pump', WIKI, 'opens'],
  ['http://192.168.1.7/pump', [], 'opens'],
  ['http://192.168.1.7/daily', PROGRAM, 'opens'],
  ['http://192.168.1.7/pumps', DEVICE, 'opens'],
  ['http://192.168.1.7/wiki/Pump', DEVICE, 'opens'],
  ['http://192.168.1.7/register', DEVICE, 'opens'],
  ['http://192.168.1.7/reboot.html', DEVICE, 'opens'],
  ['http://192.168.1.7/pet/?p=2', DEVICE, 'acts'],
  ['http://192.168.1.7/pet/?p=2', DEEP, 'opens'],
  ['http://192.168.1.7/lamp?level=2', DEEP, 'acts'],
  ['https://shop.example/donate', DEVICE, 'opens'],
])('knows what a small device does once %s is opened from a page with the links %j', (url, links, does) => {
  expect(judgeDevice(url, links) === HARMLESS ? 'opens' : 'acts').toBe(does)
})
