import { expect, it } from 'vitest'
import { numberSentIn, setTo, switchedTo } from './switchedTo.ts'

it('reads from what a page sends whether it switches something on or off', () => {
  const cases = [
    ['on', '42/rooms,["accessory-control",{"set":{"id":"a7","aid":7,"value":true}}]'],
    ['off', '{"type":"call_service","service":"turn_off","service_data":{"entity_id":"light.hall"}}'],
    ['on', '[3,7,"setState",["garden.light",{"val":true,"ack":false}]]'],
    ['on', 'ON'],
    ['off', '', '/relay/0?turn=off'],
    ['off', '', '/editactive.php?table=alias&id=keys&active=0'],
    ['', '{"id":7,"value":0}'],
    ['', '{"id":7,"archived":true}'],
    ['', '[{"state":"on"},{"state":"off"}]'],
    ['', JSON.stringify({ enabled: true, folders: Array.from({ length: 20 }, (_, id) => ({ id })) })],
  ] as const
  for (const [state, body, path = '/api'] of cases) {
    const request = { method: 'POST', url: `http://home.example${path}`, kind: 'fetch', body }
    expect(switchedTo([request]), body || path).toBe(state)
  }
})

it('takes the only state without a name for what a box is set to', () => {
  expect(setTo([{ url: '', body: '[3,112,"setState",["house.lamp",false]]' }])).toBe('off')
  expect(setTo([{ url: '', body: '["move",true,false]' }])).toBe('')
})

it('reads from what a page sends to what a slider was moved', () => {
  const cases = [
    ['30', '42["widget-change","s1",30]'],
    ['35', '[3,62,"setState",["garden.heating",{"val":35,"ack":false,"q":0}]]'],
    ['', '{"id":7,"level":"30"}'],
    ['', '["dim",3,40]'],
  ] as const
  for (const [value, body] of cases) expect(numberSentIn([{ body }]), body).toBe(value)
})
