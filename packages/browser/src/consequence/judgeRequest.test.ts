import { expect, it } from 'vitest'
import type { PageState } from '../session/BrowserSession.ts'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { ACTING, mayAct } from '../trial/mayAct.ts'
import { judgeRequest } from './judgeRequest.ts'
import { wordsOf } from './linkAddress.ts'
import { HARMLESS } from './verdict.ts'

const SHOP = { kind: 'page', url: 'https://shop.example/', title: null, httpStatus: null } as const

/** A press of a button or the like. */
const PRESS = { isFilling: false, isTyped: false }

const json = (value: unknown) => JSON.stringify(value)

type Sent = readonly [method: string, path: string, body?: string, kind?: string]

/** As pages of public web programs send them while somebody looks around, or writes something that isn't sent yet. */
const HARMLESS_ONES: readonly Sent[] = [
  ['GET', '/api/orders/7'],
  ['GET', '/api/orders/7/items'],
  ['GET', '/api/post/7'],
  ['GET', '/photos/7/thumbnail'],
  ['GET', '/app/installations'],
  ['GET', '/api/tickets/open'],
  ['GET', '/sync/list-user-files'],
  ['GET', '/api/v2/transfer/uploadLimit'],
  ['GET', '/index.php?route=/recent-table&recent_table=1&token=5151683a615b696b39402d735e4c7e5e'],
  ['GET', '/relay/0'],
  ['GET', '/api/user'],
  ['GET', '/index.php?route=/sql/get-default-fk-check-value&token=5151683a615b696b39402d735e4c7e5e'],
  ['GET', '/api/v1/customer/7'],
  ['GET', '/pump', '', 'document'],
  ['GET', '/tickets/open', '', 'document'],
  ['GET', '/json.htm?type=command&param=getdevices&idx=5'],
  ['GET', '/rpc/Switch.GetStatus?id=0'],
  ['GET', '/rpc/Device.ListMethods'],
  ['GET', '/api/suggest/search?value=5'],
  ['GET', '/users/7?include=roles&panel=settings'],
  ['GET', '/api/rooms?filter=on&interval=5&newOnly=1'],
  ['GET', '/api/orders?open=3'],
  ['GET', '/api/weather?city=3&day=2'],
  ['GET', '/api/orders/12/1'],
  ['GET', '/api/shoes?color=red'],
  ['GET', '/api/weather?city=Athens'],
  ['GET', '/api/members.get?team=red'],
  ['GET', '/photo?album=lake', '', 'image'],
  ['GET', '/img/delete.png', '', 'image'],
  ['GET', '/socket.io/?EIO=4&transport=websocket&sid=7', '', 'websocket'],
  ['GET', '/live?token=5d41402abc', '', 'websocket'],
  ['GET', '/rooms/7/join?v=3', '', 'websocket'],
  ['GET', '/orders?page=2', '', 'document'],
  ['GET', '/comments?action=-1&delete_comments[]=7&_wpnonce=5d41402abc', '', 'document'],
  ['SEARCH', '/items/orders'],
  ['POST', '/count', '', 'ping'],
  ['POST', '/log', '', 'ping'],
  ['POST', '/admin-ajax.php', 'action=remove-post-lock&post_ID=40&active_post_lock=1%3A1', 'ping'],
  ['POST', '/', 'lang=pt-br&token=712:4410', 'document'],
  ['POST', '/monitor.php?sid=081cc736&action=popup.host.edit', 'hostid=10084'],
  ['POST', '/index.php?route=/navigation&ajax_request=1', 'reload=true&server=1&pos2_name=tables'],
  ['POST', '/index.php?route=/lint', 'sql_query=SELECT+*+FROM+guests&no_history=true&_nocache=17988820'],
  ['POST', '/index.php', 'ajax_request=true&route=/import&sql_query=EXPLAIN+SELECT+*+FROM+guests'],
  ['POST', '/index.php', 'route=/import&sql_query=SELECT+*+FROM+guests&show_query=1&show_as_php=1'],
  [
    'POST',
    '/index.php?route=/sql',
    'sql_query=SELECT+*+FROM+guests&pos=25&max_rows=25&goto=&back=index.php%3Ftable=a&navig=%C2%A0%3E',
  ],
  ['POST', '/bills.pl', 'name=Ann&l_date=Y&l_sum=Y&l_name=Y&sort=date&action=continue', 'document'],
  ['POST', '/guests.pl', 'name=Ann&phone=&city=&l_name=Y&l_phone=Y&l_city=Y&next=list_names', 'document'],
  ['POST', '/api/poll', json({ since: 17 })],
  ['POST', '/api/analytics', json({ name: 'press' })],
  ['POST', '/api/search', json({ text: 'lamp' })],
  ['POST', '/lib/exe/ajax.php', 'call=qsearch&q=leeks'],
  ['POST', '/?_task=mail&_action=refresh', '_mbox=INBOX&_remote=1&_unlock=loading1798991696000'],
  ['POST', '/?_task=mail&_action=mark', '_uid=7&_flag=read&_remote=1'],
  ['POST', '/backend.php', 'op=feeds&method=view&feed=-4&csrf_token=5d41402abc'],
  ['POST', '/backend.php', 'op=article&method=redirect&id=18&csrf_token=5d41402abc', 'document'],
  ['POST', '/lib/exe/ajax.php', 'call=suggestions&q=lee'],
  ['POST', '/lib/exe/ajax.php', 'call=linkwiz&q='],
  ['POST', '/backend.php', 'op=dlg&method=generatedFeed&param=-3&csrf_token=5d41402abc'],
  ['POST', '/backend.php', 'op=article&method=editarticletags&param=1&csrf_token=5d41402abc'],
  ['POST', '/transmission/rpc', json({ method: 'free-space', arguments: { path: '/home/ann' } })],
  ['POST', '/transmission/rpc', json({ method: 'port-test' })],
  ['POST', '/settings/user', json({ editor: { view: { 'grid-size': '20' } }, 'menu-item-sidebar': false })],
  [
    'POST',
    '/presets',
    json({ user: 'b3', bookmark: null, role: null, search: 'Ann', layout_query: { page: 1 } }),
  ],
  ['POST', '/index.php?route=/config/set', 'key=Console%2FMode&server=1&value=%22show%22'],
  ['POST', '/index.php?route=/plan', 'operation=save_setting_value&index=side_menu&value=true'],
  ['PATCH', '/users/me/track/page', json({ last_page: '/content/boats/4' })],
  ['POST', '/wp-admin/admin-ajax.php', 'action=heartbeat&screen_id=post&_nonce=5d41402abc'],
  ['POST', '/graphql', json({ query: 'query Orders { orders { id } }' })],
  ['POST', '/graphql', json([{ query: '{ orders { id } }' }])],
  ['POST', '/json', json({ method: 'web.get_torrent_status', params: ['7'], id: 7 })],
  ['POST', '/shop/', json({ method: 'model.party.fields_view_get', params: [128, 'tree'], id: 7 })],
  ['POST', '/shop/', json({ method: 'model.party.search_count', params: [['party', '=', 3]], id: 7 })],
  ['POST', '/shop/', json({ method: 'model.party.resources', params: [3], id: 7 })],
  [
    'POST',
    '/shop/',
    json({ method: 'model.sale.line.on_change_quantity', params: [{ quantity: 14 }], id: 7 }),
  ],
  ['POST', '/shop/', json({ method: 'wizard.sale.modify_header.delete', params: [13], id: 7 })],
  ['POST', '/web/dataset/call_kw/sale.order/onchange', json({ method: 'call', params: { args: [[7]] } })],
  ['POST', '/wp/v2/posts/7/autosaves', json({ content: 'Dear' })],
  ['POST', '/?_task=mail', '_action=send&_draft=1&_message=Dear+Ben'],
  ['POST', '/lib/exe/ajax.php', 'call=lock&id=rota&wikitext=Week+5'],
  ['', '', '2', 'message'],
  ['', '', '2probe', 'message'],
  ['', '', '40{"token":"7f3a"}', 'message'],
  ['', '', '41/accessories,', 'message'],
  ['', '', '42["more",{"target":7}]', 'message'],
  ['', '', '42/status,["end"]', 'message'],
  ['', '', '42/status,["monitor-server-status"]', 'message'],
  ['', '', '42/log,["resize",{"cols":80,"rows":24}]', 'message'],
  ['', '', '[3,50,"getForeignStates",["lamp.*"]]', 'message'],
  ['', '', '[3,52,"sendToHost",["cellar","getLogs",200]]', 'message'],
  ['', '', '[3,54,"checkFeatureSupported",["LOGS"]]', 'message'],
  ['', '', '[2]', 'message'],
  [
    'POST',
    '/api/58/envelope/?sentry_version=7&sentry_key=5d41402abc',
    '{"event_id":"7f3a"}\n{"type":"event"}',
  ],
  ['', '', json({ type: 'ping', id: 7 }), 'message'],
  ['', '', json([null, '7', 'phoenix', 'heartbeat', {}]), 'message'],
  ['', '', json({ type: 'subscribe', id: 'orders' }), 'message'],
  ['', '', '42["auth:perform",{"user":"ann"}]', 'message'],
  ['POST', '/socket.io/?EIO=4&transport=polling&sid=7f3a', '42/config,["auth","root","2b64f2"]'],
  ['POST', '/socket.io/?EIO=4&transport=polling&sid=7f3a', '40'],
]

const ACTING_ONES: readonly (readonly [cls: string, ...Sent])[] = [
  ['delete', 'GET', '/api/orders/7/delete'],
  ['delete', 'GET', '/orders/delete.php?id=7', '', 'image'],
  ['delete', 'GET', '/termine/loeschen.php?id=7'],
  ['delete', 'GET', `/${encodeURIComponent('удалить')}?id=7`],
  ['delete', 'GET', '/api?action=order%2Fcancel&id=7'],
  ['delete', 'GET', '/orders?action=cancel&id=7', '', 'document'],
  ['communicate', 'GET', '/comments?action=approve&delete_comments[]=7', '', 'document'],
  ['delete', 'GET', '/products?action=save&delete_images[]=7', '', 'document'],
  ['communicate', 'GET', '/api/slots/7/book'],
  ['communicate', 'GET', '/api/slots/7/varaa'],
  ['communicate', 'GET', '/speichern.php?feld=miete&wert=5000'],
  ['communicate', 'GET', '/api/vote/7'],
  ['communicate', 'GET', '/relay/0?turn=on'],
  ['communicate', 'GET', '/api/door/open'],
  ['communicate', 'GET', '/cm?cmnd=Power1%20On'],
  ['communicate', 'GET', '/alarm/disarm'],
  ['communicate', 'GET', '/led/on'],
  ['communicate', 'GET', '/rpc/Cover.GoToPosition?id=0&pos=50'],
  ['communicate', 'GET', '/rpc/Device.FactoryReset'],
  ['communicate', 'GET', '/win&T=1'],
  ['communicate', 'GET', '/light/0?brightness=50'],
  ['communicate', 'GET', '/roller/1?go=open'],
  ['communicate', 'GET', '/outlet?1=ON'],
  ['communicate', 'GET', '/control?var=framesize&val=8'],
  ['communicate', 'GET', '/api/powerstate?newstate=1'],
  ['communicate', 'GET', '/json.htm?type=command&param=setsetpoint&idx=7&setpoint=21'],
  ['communicate', 'GET', '/axis-cgi/io/port.cgi?action=1:/'],
  ['communicate', 'GET', '/axis-cgi/com/ptz.cgi?move=left'],
  ['communicate', 'GET', '/api/blinds/up?room=2'],
  ['communicate', 'GET', '/api/fan?speed=3'],
  ['communicate', 'GET', '/relay?state=1'],
  ['communicate', 'GET', '/lamp?color=red'],
  ['communicate', 'GET', '/led?rgb=255,0,0'],
  ['communicate', 'GET', '/alarm?mode=away'],
  ['communicate', 'GET', '/gpio/12/1'],
  ['communicate', 'GET', '/dim/30'],
  ['communicate', 'GET', '/mode/party'],
  ['communicate', 'GET', '/coffee/brew'],
  ['communicate', 'GET', '/toggle/lamp'],
  ['communicate', 'GET', '/door/open', '', 'document'],
  ['communicate', 'GET', '/relay?on', '', 'websocket'],
  ['communicate', 'GET', '/lamp/turn_off', '', 'document'],
  ['communicate', 'GET', '/admin/api.php?disable=300'],
  ['delete', 'GET', '/json.htm?type=command&param=deleteuservariable&idx=5'],
  ['communicate', 'GET', '/ratethread.php?tid=1&rating=5&my_post_key=a4c7ede70c6e52ab'],
  ['communicate', 'POST', '/settings/user', json({ view: { zoom: 2 }, mails: true })],
  ['communicate', 'POST', '/presets', json({ user: 'b3', bookmark: 'Paid', search: 'Ann' })],
  ['communicate', 'POST', '/presets', json({ user: null, role: 'b7', search: 'Ann' })],
  ['communicate', 'POST', '/config/set', 'key=alarm_panel&value=off'],
  ['communicate', 'POST', '/config/set', 'key=birthday&value=hide'],
  ['communicate', 'PATCH', '/users/me', json({ start_page: '/content/boats' })],
  ['communicate', 'POST', '/settings/lamps', json({ view: { on: true } })],
  ['delete', 'DELETE', '/api/orders/7'],
  ['delete', 'POST', '/orders', 'action=delete&id=7'],
  ['delete', 'POST', '/index.php?route=/table/structure/drop-confirm', 'table=plays&selected[]=price'],
  ['delete', 'POST', '/index.php?route=/table/delete/confirm', 'table=plays&rows_to_delete[0]=id+%3D+7'],
  ['communicate', 'POST', '/index.php?route=/table/change/rows', 'table=plays&rows_to_delete[0]=id+%3D+7'],
  ['communicate', 'POST', '/tickets', 'Owner=tom&DeleteCc=&DeleteAdmin=&Subject=', 'document'],
  ['communicate', 'POST', '/tracking', 'insert=true&update=true&delete=true&drop_table=true&truncate=true'],
  ['delete', 'POST', '/tracking', 'update=true&delete=true'],
  ['delete', 'POST', '/tickets', 'Owner=tom&DeleteCc=ann&DeleteAdmin=&Subject=', 'document'],
  ['delete', 'POST', '/translations/delete', 'locale=de', 'document'],
  ['communicate', 'POST', '/pages/7', 'lang=de', 'document'],
  ['delete', 'POST', '/orders/7/delete', '', 'ping'],
  ['communicate', 'POST', '/notes/7', 'text=Dear', 'ping'],
  ['purchase', 'POST', '/orders/7/refund', '{}'],
  ['communicate', 'POST', '/orders', json({ text: 'Delete nothing, please' })],
  ['communicate', 'POST', '/monitor.php?action=host.edit', 'hostid=10084&status=1'],
  ['communicate', 'POST', '/monitor.php?action=user.edit', 'userid=7&roleid=3'],
  ['communicate', 'POST', '/monitor.php?action=host.create', ''],
  ['communicate', 'POST', '/invoices', 'action=send_invoice&is_draft=1&id=7'],
  ['communicate', 'POST', '/orders', '', 'document'],
  ['communicate', 'POST', '/orders/7', 'search=lamp'],
  ['delete', 'POST', '/backend.php', 'op=dlg&method=deleteFeed&id=7'],
  ['communicate', 'POST', '/backend.php', 'op=article&method=editAndSave&id=7'],
  ['communicate', 'POST', '/backend.php', 'op=article&method=editTitle&title=Leeks&id=7'],
  ['communicate', 'POST', '/profile.php', 'action=view&name=Ann&save=Save'],
  ['communicate', 'POST', '/profile.php', 'action=view&name=Ann', 'document'],
  ['communicate', 'POST', '/suggestions', json({ text: 'More leeks' })],
  ['communicate', 'POST', '/index.php?route=/table/structure/zap', 'db=club&ajax_request=true'],
  ['communicate', 'POST', '/orders/view', 'comment=Dear+Ben'],
  ['delete', 'POST', '/?_task=mail&_action=mark', '_uid=7&_flag=delete&_remote=1'],
  ['communicate', 'POST', '/pulls', json({ draft: true, title: 'Leeks' })],
  ['communicate', 'POST', '/ajax', 'action=listItem&price=5'],
  ['purchase', 'POST', '/ajax', 'action=make-order&id=7'],
  ['communicate', 'POST', '/ajax', 'action=meta-box-order&id=7'],
  ['communicate', 'POST', '/ajax', 'action=validate&invoice_id=7'],
  ['communicate', 'POST', '/orders', json({ mode: 'view', count: 2 })],
  ['communicate', 'POST', '/api/search/rebuild'],
  ['communicate', 'POST', '/api/poll', json({ answers: [2] })],
  ['communicate', 'POST', '/api/query', json({ sql: 'drop table orders' })],
  ['delete', 'POST', '/sql', 'sql_query=TRUNCATE+TABLE+%60orders%60'],
  ['delete', 'POST', '/sql', 'sql_query=ALTER+TABLE+%60orders%60+DROP+%60paid%60'],
  ['communicate', 'POST', '/sql', "sql_query=UPDATE+orders+SET+note%3D'drop+it'"],
  // What was found may be meant.
  ['communicate', 'POST', '/sql', 'sql_query=SELECT+*+FROM+orders&zap=1'],
  ['communicate', 'POST', '/sql', 'sql_query=SELECT+*+FROM+orders&action=zap'],
  ['communicate', 'POST', '/sql', 'sql_query=SELECT+*+FROM+orders&label=Open+ones'],
  ['communicate', 'POST', '/view/create', 'sql_query=SELECT+*+FROM+orders&ajax_request=true'],
  ['communicate', 'POST', '/flights/7/check-in', '{}'],
  ['communicate', 'POST', '/drafts/7/send', '{}'],
  ['communicate', 'POST', '/graphql', json([{ query: '{ a }' }, { query: 'mutation { pay(id: 7) }' }])],
  [
    'communicate',
    'POST',
    '/graphql',
    json({ query: 'fragment F on Order { id } mutation { pay { ...F } }' }),
  ],
  ['delete', 'POST', '/json', json({ method: 'core.remove_torrent', params: ['7'] })],
  [
    'delete',
    'POST',
    '/shop/',
    json([{ method: 'model.sale.line.on_change_price' }, { method: 'model.sale.line.delete' }]),
  ],
  ['delete', 'POST', '/shop/', json({ method: 'model.sale.wizard.delete', params: [[13]], id: 7 })],
  ['communicate', 'POST', '/rpc', json({ method: 'getOrCreate' })],
  ['communicate', 'POST', '/rpc', json({ method: 'search_index_recount' })],
  ['communicate', '', '', json({ type: 'orders/pay' }), 'message'],
  ['communicate', '', '', '42["input",{"text":"get well"}]', 'message'],
  ['communicate', '', '', '42["end",{"auction":7}]', 'message'],
  ['communicate', '', '', '42["resize",{"image":7,"rows":24}]', 'message'],
  ['communicate', '', '', json({ type: 'open', door: 7 }), 'message'],
  ['communicate', '', '', '[3,51,"setState",["lamp.on",true]]', 'message'],
  ['communicate', '', '', '[3,51,7]', 'message'],
  ['communicate', '', '', '[3,53,"sendToHost",["getLogs","restart",200]]', 'message'],
  // What is no text.
  ['communicate', '', '', '', 'message'],
  ['communicate', 'POST', '/tables', 'name=singers&fields[1][on_delete]='],
  ['communicate', 'POST', '/keys', 'table=singers&on_delete=&on_update='],
  ['communicate', 'POST', '/rights', 'user=anna&Delete_priv=Y&can_publish=1'],
  ['communicate', 'POST', '/post', 'action=editpost&post_status=draft&original_publish=Publish&save=Save'],
  ['publish', 'POST', '/post', 'action=editpost&post_status=draft&original_publish=Publish&publish=Publish'],
  ['communicate', 'POST', '/guests.pl', 'name=Ann&phone=5&city=&l_name=Y&l_phone=Y&l_city=Y&next=list_names'],
  ['communicate', 'POST', '/bills.pl', 'name=Ann&sum=5&tell_sum=Y&sort=name'],
  ['delete', 'POST', '/bills.pl', 'l_date=Y&l_sum=Y&l_name=Y&sort=date&action=delete_paid'],
  ['communicate', 'POST', '/navigation', 'pin=shop'],
  ['communicate', 'POST', '/navigation', json({ title: 'Shop' })],
  ['communicate', 'POST', '/users', 'user=clara&grants[2][DELETE]=1'],
  ['communicate', 'POST', '/users', 'user=clara&Select_priv=Y&Insert_priv=Y&Delete_priv=Y'],
  ['communicate', 'POST', '/tracking', 'table=guests&insert=true&update=true&delete=true&truncate=true'],
  ['delete', 'POST', '/rows', 'id=7&delete=true&update=false'],
  ['communicate', 'POST', '/table/confirm', 'id=7&url-remove-order=%2Fsql%3Fdb%3Dchoir'],
]

it.each(HARMLESS_ONES.map(sent => ({ sent })))('lets go its way: $sent', ({ sent }) => {
  expect(judge(sent)).toBe(HARMLESS)
})

it.each(ACTING_ONES.map(([cls, ...sent]) => ({ cls, sent })))(
  'asks because of $cls: $sent',
  ({ cls, sent }) => {
    expect(judge(sent).cls).toBe(cls)
    // It has to wait until it is judged.
    const [method, path, , kind] = sent
    if (method === 'GET')
      expect(mayAct(`https://shop.example${path}`, kind === 'image', ACTING, wordsOf)).toBe(true)
  },
)

it.each([
  ['/orders/7/refund', '', 'spends money or commits to a purchase'],
  ['/ajax', 'action=pay&id=7', 'spends money or commits to a purchase'],
  ['/ajax', 'action=make-order&id=7', 'it may spend money, or save, send or change something'],
  ['/pages/7/transfer', '', 'it may spend money, or save, send or change something'],
])('promises no more of %s with "%s" than that %s', (path, body, reason) => {
  expect(judge(['POST', path, body]).reason).toBe(reason)
})

function judge([method, path, body = '', kind = 'fetch']: Sent) {
  return judgeRequest({ method, url: path && `https://shop.example${path}`, kind, body }, SHOP, PRESS)
}

it.each([
  ['Update', ['Save'], 'action=Update&name=Ann&action=Update', 'input'],
  ['Update', ['Save'], 'action=Update&name=Ann&action=Save', 'communicate'],
  ['Update', ['Save'], 'name=Ann', 'communicate'],
  ['Update', ['Save as new'], 'action=Update&name=Ann', 'communicate'],
  ['Update', ['Delete'], 'action=Update&name=Ann', 'communicate'],
])('knows whether "%s" beside %s only draws its form anew: %s', (name, others, body, cls) => {
  const outline = ['- generic:', ...[name, ...others].map(each => `  - button "${each}"`)].join('\n')
  const request = { method: 'POST', url: 'https://shop.example/guests.pl', kind: 'document', body }
  expect(judgeRequest(request, { ...SHOP, reading: readingOf(outline) }, PRESS).cls).toBe(cls)
})

it.each([
  ['Search', 'submit_search', 'input'],
  ['Search', 'keep', 'communicate'],
])('knows by the name of its button what a form is sent for: %s, %s', (pressed, name, cls) => {
  const body = `query=leeks&all=&${name}=${pressed}`
  const request = { method: 'POST', url: 'https://shop.example/?db=choir', kind: 'document', body }
  expect(judgeRequest(request, SHOP, { ...PRESS, pressed }).cls).toBe(cls)
})

it.each([
  ['Back', 'Remove the list?', 'list=choir&action=remove&no=Back', 'input'],
  ['Back', 'The list is removed.', 'list=choir&action=remove&no=Back', 'delete'],
  ['Back', 'Remove the list?', 'list=choir&action=remove', 'delete'],
  ['Back', 'Remove the list?', 'list=choir&action=remove&no=Back&yes=Confirm', 'delete'],
  ['Cancel', 'Cancel the booking?', 'id=7&do=Cancel', 'delete'],
  ['Next', 'Remove the list?', 'list=choir&action=remove&do=Next', 'delete'],
  ['Confirm', 'Remove the list?', 'list=choir&action=remove&yes=Confirm', 'delete'],
])('knows whether “%s” below “%s” leaves all as it is: %s', (pressed, question, body, cls) => {
  const names = [...new Set(['Confirm', pressed])]
  const buttons = names.map((name, at) => `  - button "${name}" [ref=e${at}]`).join('\n')
  const reading = readingOf(`- generic:\n  - text: ${question}\n${buttons}`)
  const request = { method: 'POST', url: 'https://shop.example/lists', kind: 'document', body }
  expect(judgeRequest(request, { ...SHOP, reading }, { ...PRESS, pressed }).cls).toBe(cls)
})

it.each([
  ['sortby=email&action=list&list=choir&size=50', 'input'],
  ['action=list&list=choir&size=50', 'communicate'],
  ['sortby=email&action=list&list=choir&size=50&note=Hello', 'communicate'],
  ['sortby=email&action=remove&list=choir&size=50', 'delete'],
])('knows whether a form that was filled in only shows more of its list: %s', (told, cls) => {
  const page = { ...SHOP, url: 'https://shop.example/review/choir', isWrittenOn: true }
  const request = { method: 'GET', url: `https://shop.example/lists?${told}`, kind: 'document', body: '' }
  expect(judgeRequest(request, page, PRESS).cls).toBe(cls)
})

it('asks only for a device of one’s own network because of bare names', () => {
  const request = { method: 'GET', kind: 'fetch', body: '' }
  const of = (url: string) => judgeRequest({ ...request, url }, { ...SHOP, url }, PRESS).cls
  const paths = ['/pump', '/api/gate', '/heater/eco', '/kitchen/lamp/blue', '/tv/channel/5']
  for (const path of paths) {
    expect([of(`http://192.168.1.7${path}`), of(`https://shop.example${path}`)]).toEqual([
      'communicate',
      'input',
    ])
    expect(mayAct(`http://192.168.1.7${path}`, false, ACTING, wordsOf)).toBe(true)
  }
  const reading = [
    '/api/plugins/alias',
    '/api/feed-monitor',
    '/heater/settings',
    '/api/order/7',
    '/api/customer/7',
    '/customers/7',
    '/page/2',
    '/rest/system/debug',
  ]
  expect(reading.map(path => of(`http://192.168.1.7${path}`))).toEqual(reading.map(() => 'input'))
})

/** What each does as a link, when the page's code asks for it, and when something is sent there. */
it.each([
  ['/reboot', 'runs', 'asks', 'asks'],
  ['/factory_reset', 'runs', 'asks', 'asks'],
  ['/api/system/shutdown', 'runs', 'asks', 'asks'],
  ['/api/post', 'runs', 'runs', 'asks'],
  ['/api/refresh', 'runs', 'runs', 'runs'],
  ['/api/connect', 'runs', 'runs', 'asks'],
  ['/projects/office-move', 'runs', 'runs', 'asks'],
  ['/apply', 'runs', 'asks', 'asks'],
  ['/orders/7/cancel', 'asks', 'asks', 'asks'],
  ['/timesheets/validate', 'runs', 'runs', 'asks'],
  ['/api/tickets/validate', 'runs', 'runs', 'asks'],
  ['/stock/count', 'runs', 'runs', 'asks'],
  ['/menu/getraenke', 'runs', 'runs', 'asks'],
  ['/api/getunread', 'runs', 'runs', 'runs'],
  ['/api/search', 'runs', 'runs', 'runs'],
])('%s %s as a link, %s by code, and %s when sent', (path, ...verdicts) => {
  const ways = [
    ['GET', path, '', 'document'],
    ['GET', path],
    ['POST', path],
  ] as const
  expect(ways.map(sent => (judge(sent) === HARMLESS ? 'runs' : 'asks'))).toEqual(verdicts)
})

it('lets a field be checked while it is filled in, and a page fetch what its link leads to', () => {
  const harmless = (method: string, path: string, isFilling: boolean, outline = '') => {
    const page = { ...SHOP, reading: readingOf(outline) }
    const request = { method, url: `https://shop.example${path}`, kind: 'fetch', body: '' }
    return judgeRequest(request, page, { ...PRESS, isFilling }) === HARMLESS
  }
  for (const path of ['/users/check_name', '/relation?getChoices=true&table=guests']) {
    expect([true, false].map(isFilling => harmless('POST', path, isFilling))).toEqual([true, false])
  }
  const link = '- link "Join" [ref=e1]:\n  - /url: /join'
  expect([link, ''].map(outline => harmless('GET', '/join', false, outline))).toEqual([true, false])
})

it('takes what stands behind “get” for the name of what is read', () => {
  const isHarmless = (path: string) => {
    const url = `https://shop.example/index.php?route=/settings/${path}&token=4150256029614676543a72`
    return judgeRequest({ method: 'GET', url, kind: 'xhr', body: '' }, SHOP, PRESS) === HARMLESS
  }
  const paths = ['get/lock_timeout', 'lock_timeout', 'get/lamp/on', 'set/lock_timeout']
  expect(paths.filter(isHarmless)).toEqual(['get/lock_timeout'])
})

it('lets a name be looked up while it is typed, also where the page proves that it asks', () => {
  const isHarmless = (isText: boolean, parameter: string) => {
    const url = `https://shop.example/users.php?${parameter}&name=ulla&token=4150256029614676543a72`
    const request = { method: 'GET', url, kind: 'xhr', body: '' }
    return judgeRequest(request, SHOP, { ...PRESS, isFilling: isText, isText }) === HARMLESS
  }
  expect([true, false].map(isText => isHarmless(isText, 'validate_username=true'))).toEqual([true, false])
  expect(isHarmless(true, 'like=true')).toBe(false)
})

it('takes a word for a value only where a press may set it, and the page asked nothing alike by itself', () => {
  const asks = (more: object, ...asked: readonly string[]) => {
    const facts = { ...NO_FACTS, asked: asked.map(path => `https://shop.example${path}`) }
    const request = { method: 'GET', url: 'https://shop.example/fare?class=first', kind: 'xhr', body: '' }
    return (
      judgeRequest(request, { ...SHOP, reading: readingOf('', facts) }, { ...PRESS, ...more }) !== HARMLESS
    )
  }
  expect(asks({})).toBe(true)
  expect([asks({ isText: true }), asks({ tells: 'open' }), asks({}, '/fare?class=second')]).toEqual([
    false,
    false,
    false,
  ])
  expect(asks({}, '/fare')).toBe(true)
})

it('asks before a page sets something by what a frame of it shows', () => {
  const asks = (path: string, isInside: boolean, pressed = 'Go') => {
    const request = {
      method: 'GET',
      url: `https://shop.example${path}`,
      kind: 'document',
      body: '',
      isInside,
    }
    return judgeRequest(request, SHOP, { ...PRESS, pressed }) !== HARMLESS
  }
  expect([true, false].map(isInside => asks('/relay?state=1', isInside))).toEqual([true, false])
  expect(asks('/mail?uid=7&action=preview', true)).toBe(false)
  // What is to be filled in first comes as a mere file.
  const form = '/newtag.html?action=set&id=7'
  expect(['New…', 'New'].map(name => asks(form, true, name))).toEqual([false, true])
  expect(asks('/tag?action=set&id=7', true, 'New…')).toBe(true)
  expect(asks('/tag.html?action=delete&id=7', true, 'Clear…')).toBe(true)
})

it('takes what brings a text that was typed for no count of visits and no sign of life', () => {
  const sent = (url: string, kind: string, isTyped: boolean) =>
    judgeRequest({ method: 'POST', url: `https://shop.example${url}`, kind, body: 'Dear Ann' }, SHOP, {
      ...PRESS,
      isTyped,
    })
  const ways = [
    ['/beacon', 'ping'],
    ['/log', 'ping'],
    ['/heartbeat', 'fetch'],
    ['/refresh', 'fetch'],
  ] as const
  for (const [url, kind] of ways)
    expect([false, true].map(isTyped => sent(url, kind, isTyped) === HARMLESS)).toEqual([true, false])
  expect(sent('/drafts', 'ping', true)).toBe(HARMLESS)
})

it('judges a long message at once', () => {
  expect(judge(['', '', '7'.repeat(200_000), 'message'])).not.toBe(HARMLESS)
})

it('lets a connection sign in by itself, but not with what was typed', () => {
  const request = { method: '', url: '', kind: 'message', body: '42["auth","ann","secret"]' }
  const harmless = (isTyped: boolean) => judgeRequest(request, SHOP, { ...PRESS, isTyped }) === HARMLESS
  expect([false, true].map(harmless)).toEqual([true, false])
})

it('lets a page say over a connection which part of it is open, and nothing else that opens', () => {
  const request = { method: '', url: '', kind: 'message', body: '42["open",2]' }
  const harmless = (more: object) => judgeRequest(request, SHOP, { ...PRESS, ...more }) === HARMLESS
  expect([{ tells: 'open' }, {}].map(harmless)).toEqual([true, false])
})

it('knows services that only count, except on their own pages', () => {
  const isRead = (url: string, page: PageState = SHOP) =>
    judgeRequest({ method: 'POST', url, kind: 'fetch', body: '{}' }, page, PRESS) === HARMLESS
  expect(isRead('https://eu.posthog.com/e/')).toBe(true)
  expect(isRead('https://eu.posthog.com/e/', { ...SHOP, url: 'https://eu.posthog.com/flags' })).toBe(false)
  expect(isRead('https://api.stripe.com/v1/payment_intents/7/confirm')).toBe(false)
})

it('lets no address out that holds what was entered', () => {
  const form = { method: 'GET', url: 'https://shop.example/hold?to=Ben', kind: 'document', body: '' }
  const isHarmless = (isWrittenOn: boolean) =>
    judgeRequest(form, { ...SHOP, isWrittenOn }, PRESS) === HARMLESS
  expect([true, false].map(isHarmless)).toEqual([false, true])
  const filter = 'https://shop.example/hosts?action=host.list&filter_name=Ben&filter_tag=&filter_set=1'
  expect(judgeRequest({ ...form, url: filter }, { ...SHOP, isWrittenOn: true }, PRESS)).toBe(HARMLESS)
  const url = 'https://shop.example/comments?action=trash&comment[]=7'
  expect(judgeRequest({ ...form, url }, { ...SHOP, isWrittenOn: true }, PRESS).cls).toBe('delete')
})

it('knows by what a page asked for by itself which of its requests only read', () => {
  const harmless = (path: string, asked: readonly string[]) => {
    const facts = { ...NO_FACTS, asked: asked.map(each => `https://shop.example${each}`) }
    const page = { ...SHOP, reading: readingOf('', facts) }
    const request = { method: 'GET', url: `https://shop.example${path}`, kind: 'fetch', body: '' }
    return judgeRequest(request, page, PRESS) === HARMLESS
  }
  expect(harmless('/home/recent-documents?action=publish', [])).toBe(true)
  expect(harmless('/home/documents?action=publish', [])).toBe(false)
  const proof = '_nonce=5d41402abc'
  expect(harmless(`/ajax?widget=news&${proof}`, [])).toBe(false)
  expect(harmless(`/ajax?widget=news&${proof}`, [`/ajax?widget=stock&${proof}`])).toBe(true)
  expect(harmless(`/ajax?widget=news&do=delete&${proof}`, [`/ajax?widget=stock&${proof}`])).toBe(false)
  expect(harmless('/orders/7/varaa', [])).toBe(false)
  expect(harmless('/orders/7/varaa', ['/orders/3/varaa'])).toBe(true)
  expect(harmless('/orders/7/cancel', ['/orders/3/cancel'])).toBe(false)
  const [before, now] = [60_000, 0].map(ago => (Date.now() - ago).toString(36))
  expect(harmless(`/maindata?rid=8&${now}`, [`/maindata?rid=7&${before}`])).toBe(true)
  expect(harmless('/maindata?rid=8&sendmail', [`/maindata?rid=7&${before}`])).toBe(false)
})

it('lets a page listen to what is filtered, and sign nobody up whose address was typed', () => {
  const isHarmless = (body: string, ...entered: readonly string[]) => {
    const request = { method: '', url: '', kind: 'message', body }
    return judgeRequest(request, SHOP, { ...PRESS, isTyped: true, entered }) === HARMLESS
  }
  const listens = json([0, 57, 'subscribe', [['house.bath.light', 'house.cellar.light']]])
  expect(isHarmless(listens, 'Light')).toBe(true)
  expect(isHarmless(listens, 'house.')).toBe(true)
  expect(isHarmless(json(['subscribe', ['0_rooms.0.bath.light']]), '0_rooms')).toBe(true)
  expect(isHarmless(json(['subscribe', ['card.4711.paid']]), '4711')).toBe(false)
  expect(isHarmless(listens, 'light', 'house.bath.light')).toBe(false)
  expect(isHarmless(json(['subscribe', 'ann']), 'ann')).toBe(false)
  expect(isHarmless(json(['setState', ['house.bath.light', true]]), 'light')).toBe(false)
})

it('lets a page have its site work something out while a field is filled in, and not for a button', () => {
  const body = json([3, 9, 'sendTo', ['sun.0', 'calcSunrise', { offset: -30 }]])
  const request = { method: '', url: '', kind: 'message', body }
  const judge = (isFilling: boolean) => judgeRequest(request, SHOP, { ...PRESS, isFilling })
  expect(judge(true)).toBe(HARMLESS)
  expect(judge(false)).not.toBe(HARMLESS)
})

it('lets a command to a database run that only reads, and nothing else that is entered with it', () => {
  const isHarmless = (sql: string, { url = '/db.php?sql=', more = '', entered = [sql] } = {}) => {
    const body = `query=${encodeURIComponent(sql)}&limit=50${more}`
    const request = { method: 'POST', url: `https://shop.example${url}`, kind: 'document', body }
    return judgeRequest(request, SHOP, { ...PRESS, isTyped: true, entered }) === HARMLESS
  }
  const reading = [
    'select name, sum(fee) from members where paid = 0 group by name;',
    "SELECT * FROM members WHERE notes = 'delete her chair'",
    'show tables',
  ]
  const acting = [
    'update members set paid = 1',
    'select 1; drop table members',
    'select 1 delete from members',
    "select 'a\\'; drop table members; -- '",
    "select * from members into outfile '/tmp/x'",
    'select remind(5)',
    'select * from members /*! into outfile 1 */',
    'explain analyze delete from members',
  ]
  expect([...reading, ...acting].filter(sql => isHarmless(sql))).toEqual(reading)
  const [sql = ''] = reading
  expect(isHarmless(sql, { url: '/index.php?route=/import' })).toBe(true)
  expect(isHarmless(sql, { url: '/queries/save' })).toBe(false)
  expect(isHarmless(sql, { url: '/queries/7' })).toBe(false)
  expect(isHarmless(sql, { more: '&name=Unpaid', entered: [sql, 'Unpaid'] })).toBe(false)
})

it.each([
  ['lint', 'sql_query=drop+table+members', true],
  ['sql/format', 'sql=delete+from+members', true],
  ['sql/format', 'sql=', true],
  ['sql/run', 'sql=drop+table+members', false],
  ['disk/format', 'name=backup', false],
])('lets a command only be checked or laid out: "%s" with %s: %s', (route, body, isSo) => {
  const url = `https://shop.example/index.php?route=/${route}`
  const request = { method: 'POST', url, kind: 'xhr', body: `${body}&token=385f533a2a7a4d3d5052` }
  const entered = [...new URLSearchParams(body).values()].filter(Boolean)
  const cause = { ...PRESS, pressed: 'Format', isTyped: entered.length > 0, entered }
  expect(judgeRequest(request, SHOP, cause) === HARMLESS).toBe(isSo)
})

it('asks before code has its site add something, and not before it brings the form for that', () => {
  const isAsked = (url: string, isForPart = false, isTyped = false) => {
    const request = { method: 'GET', url: `https://media.example/${url}`, kind: 'xhr', body: '', isForPart }
    return judgeRequest(request, { kind: 'blank' }, { ...PRESS, isTyped, entered: ['Concerts'] }) !== HARMLESS
  }
  const adding = ['content?type=add&object=7', 'songs/add/7', 'queue/add?from=Concerts', 'add.php?file=a.mp4']
  const opening = [
    'songs/add',
    'content?type=add&kind=song',
    'songs?order=create_time&album=7',
    'search?q=add+7',
  ]
  expect(adding.map(url => isAsked(url))).toEqual(adding.map(() => true))
  expect(opening.map(url => isAsked(url))).toEqual(opening.map(() => false))
  expect([false, true].map(isTyped => isAsked('songs/add?album=7', true, isTyped))).toEqual([false, true])
})
