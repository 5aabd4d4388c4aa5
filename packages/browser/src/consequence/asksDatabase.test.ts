import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { judgeRequest } from './judgeRequest.ts'
import { HARMLESS } from './verdict.ts'

const url = 'https://shop.example/index.php?route=/sql&db=choir&table=singers&pos=0'
const SQL_LINK = '- link "SQL" [ref=e1]:\n  - /url: index.php?route=/table/sql&db=choir&table=singers'
const SELECT = 'ajax_request=true&db=choir&table=singers&sql_query=SELECT+*+FROM+%60singers%60'
const ROW = `${SELECT}&where_clause=%60singers%60.%60id%60+%3D+2&clause_is_unique=1&goto=index.php%3Froute%3D%2Fsql`
const TICKED = `${SELECT}&goto=index.php%3Froute%3D%2Fsql&url-remove-order=index.php%3Froute%3D%2Fsql&rows_to_delete%5B1%5D=id+%3D+7`

function judge(pressed: string, route: string, body: string, outline: string) {
  const page = { kind: 'page', url, title: null, httpStatus: null, reading: readingOf(outline) } as const
  const request = { method: 'POST', url: `https://shop.example/index.php?route=${route}`, kind: 'xhr', body }
  return judgeRequest(request, page, { isFilling: false, isTyped: false, pressed }) === HARMLESS
}

it.each([
  ['Copy', '', `route=/table/change&${ROW}&default_action=insert`, true],
  ['Copy', '', `route=/table/copy&${ROW}`, false],
  ['Copy', '/table/rows', ROW, false],
  ['Copy', '/table/new', ROW, false],
  ['Paid', '', `route=/table/change&${ROW}&paid=1`, false],
  ['Edit', '/table/change/rows', `${TICKED}&submit_mult=edit`, true],
  ['Copy', '/table/change/rows', `${TICKED}&submit_mult=copy`, true],
  ['Edit', '/table/change/rows', `${TICKED}&submit_mult=delete`, false],
  ['Export', '/table/export/rows', `${TICKED}&submit_mult=export`, true],
  ['Export', '/table/export/rows', `${TICKED}&submit_mult=delete`, false],
  ['', '/structure/show-create', 'db=choir&selected_tbl%5B%5D=singers&submit_mult=show_create', true],
  ['', '/structure/create', 'db=choir&selected_tbl%5B%5D=singers&show_query=1', false],
  ['Edit', '/table/indexes', 'db=choir&table=singers&index=PRIMARY', true],
  ['Edit', '/table/indexes', 'db=choir&table=singers&index=PRIMARY&do_save_data=1', false],
  ['Edit', '/table/indexes/drop', 'db=choir&table=singers&index=PRIMARY', false],
  ['Rename', '/table/indexes/rename', 'db=choir&table=singers&index=PRIMARY', true],
  ['Rename', '/table/indexes/rename', 'db=choir&table=singers&index=PRIMARY&name=by_age', false],
  ['Change', '/structure/change', 'db=choir&table=singers&table_type=table&selected_fld%5B%5D=age', true],
  ['Change', '/structure/save', 'db=choir&table=singers&selected_fld%5B%5D=age', false],
  ['Rename', '/table/indexes/drop', 'db=choir&table=singers&index=PRIMARY', false],
  ['Go', '/table/indexes', 'db=choir&table=singers&create_index=1&added_fields=1', true],
  ['Go', '/table/add-field', 'db=choir&table=singers&num_fields=1&field_where=after&after_field=note', true],
  ['Go', '/table/add-field', 'db=choir&table=singers&field_name%5B0%5D=age', false],
  ['Go', '/table/add-row', 'db=choir&table=singers&num_rows=1', false],
  ['Create view', '/view/create', `${SELECT}&printview=1&fk_checks=0&ajax_dialog=1`, true],
  ['Go', '/view/create', `${SELECT}&fk_checks=0&ajax_dialog=1&view%5Bname%5D=altos`, false],
  ['Profiling', '/sql', `${SELECT}&profiling_form=1&profiling=on`, true],
  ['Distinct values', '/sql', `${SELECT}&is_browse_distinct=1`, true],
  ['Full texts', '/sql', `${SELECT}&goto=&full_text_button=1&pftext=F`, true],
  ['Full texts', '/sql', `${SELECT}&purge=1&pftext=F`, false],
  ['Refresh', '', `route=/sql&${SELECT}&show_query=1&${SELECT}&show_query=1`, true],
  ['Refresh', '', `route=/sql&${SELECT}&sql_query=DELETE+FROM+singers`, false],
  ['Display chart', '/table/chart', `${SELECT}&reload=1&chartType=line&chartXAxisSelect=0`, true],
  ['Browse', '/sql', `${SELECT}+WHERE+CONVERT(%60name%60+USING+utf8)+LIKE+'%25Mia%25'`, true],
  ['Partition table', '/table/partitioning', 'db=choir&table=singers', true],
  ['Partition table', '/table/partitioning', 'db=choir&table=singers&partition_by=HASH', false],
  ['Snapshot', '/table/tracking', 'db=choir&back=index.php%3Froute%3D%2Fsql&version=1&snapshot=true', true],
  ['Tracking report', '/table/tracking', 'db=choir&version=1&report=true', true],
  ['Report', '/comments', 'db=choir&version=1&report=true', false],
  ['Stop', '/table/tracking', 'db=choir&version=1&toggle_activation=deactivate_now', false],
  ['Partition table', '/table/partition', 'db=choir&table=singers', false],
  ['Go', '/table/zap', 'db=choir&table=singers', false],
  ['Checksum table', '/table/maintenance/checksum', 'db=choir&selected_tbl%5B0%5D=singers', true],
  ['Repair table', '/table/maintenance/repair', 'db=choir&selected_tbl%5B0%5D=singers', false],
  ['Create', '/table/create', 'db=choir&table=concerts&num_fields=4', true],
  ['Create', '/table/create', 'db=choir&table=concerts&num_fields=1&field_name%5B0%5D=day', false],
  ['Create', '/table/create', 'db=choir&table=concerts', false],
  ['Go', '/sql', 'db=choir&shown_table%5B%5D=singers', true],
  ['Go', '/sql', 'db=choir&shown_table%5B%5D=concerts', false],
  ['Go', '/sql', 'db=choir&drop_table%5B%5D=singers', false],
  ['Go', '/rights', 'db=choir&shown_table%5B%5D=singers', false],
])('lets "%s" at "%s" ask for a form with %s: %s', (pressed, route, body, isSo) => {
  expect(judge(pressed, route, body, SQL_LINK)).toBe(isSo)
})

it('asks about a bookmark also where its name stands in the command', () => {
  const reading = readingOf(`${SQL_LINK}\n- textbox "Bookmark this query" [ref=e2]: "name"`)
  const page = { kind: 'page', url, title: null, httpStatus: null, reading } as const
  const runs = (label: string) => {
    const body = `sql_query=SELECT+name+FROM+singers&old_query=x&label=${label}`
    const request = { method: 'POST', url: 'https://shop.example/import', kind: 'xhr', body }
    const cause = { isFilling: false, isTyped: true, entered: ['SELECT name FROM singers'] }
    return judgeRequest(request, page, cause) === HARMLESS
  }
  expect(['', 'name'].map(runs)).toEqual([true, false])
})

it.each([
  ['Edit', '/lamp/set', 'state=on'],
  ['Copy', '/documents/change', 'id=7&copies=1'],
  ['Go', '/seats/add', 'count=1'],
  ['Go', '/form/add-field', 'num_fields=1'],
  ['Change', '/thermostat/change', 'temperature=21'],
  ['Go', '/transfer', 'amount=500'],
])('asks about "%s" at "%s" with %s, elsewhere and where a database is', (pressed, route, body) => {
  expect(judge(pressed, route, body, '- text: Home')).toBe(false)
  const isOfDatabase = /seats|thermostat|lamp|transfer/.test(route)
  if (isOfDatabase) expect(judge(pressed, route, body, SQL_LINK)).toBe(false)
})

it('opens the form of an index without a name for a column that is only being written', () => {
  const page = { kind: 'page', url, title: null, httpStatus: null, reading: readingOf(SQL_LINK) } as const
  const asks = (route: string, body: string) => {
    const request = {
      method: 'POST',
      url: `https://shop.example/index.php?route=${route}`,
      kind: 'xhr',
      body,
    }
    const cause = { isFilling: true, isTyped: true, entered: ['sent'] }
    return judgeRequest(request, page, cause) === HARMLESS
  }
  const index = 'db=choir&table=singers&index%5BKey_name%5D=&columns=%7B%22sent%22%3A%5B%22int%22%5D%7D'
  expect(asks('/table/indexes', `${index}&create_edit_table=1`)).toBe(true)
  expect(asks('/table/indexes', `${index}&create_edit_table=1&do_save_data=1`)).toBe(false)
  expect(asks('/table/indexes', index)).toBe(false)
  expect(asks('/table/indexes', `${index.replace('name%5D=', 'name%5D=PRIMARY')}&create_edit_table=1`)).toBe(
    true,
  )
  expect(asks('/table/indexes', `${index.replace('name%5D=', 'name%5D=sent')}&create_edit_table=1`)).toBe(
    false,
  )
})

it('shows how a table is made where that was chosen from a list, and nothing that was written', () => {
  const page = { kind: 'page', url, title: null, httpStatus: null, reading: readingOf(SQL_LINK) } as const
  const asks = (text: string) => {
    const address = 'https://shop.example/index.php?route=/structure/show-create'
    const request = { method: 'POST', url: address, kind: 'xhr', body: `db=choir&submit_mult=show_create` }
    return judgeRequest(request, page, { isFilling: true, isTyped: true, entered: [text] }) === HARMLESS
  }
  expect(asks('Show create')).toBe(true)
  expect(asks('altos')).toBe(false)
})

it.each([
  ['Add prefix to table', 'add-prefix', 'submit_mult=add_prefix_tbl', true],
  ['Copy table', 'copy-form', 'submit_mult=copy_tbl', true],
  ['Replace table prefix', 'change-prefix-form', 'submit_mult=replace_prefix_tbl', true],
  ['Copy table with prefix', 'change-prefix-form', 'submit_mult=copy_tbl_change_prefix', true],
  ['Replace table prefix', 'change-prefix', 'submit_mult=replace_prefix_tbl&from_prefix=a_', false],
  ['Add prefix to table', 'add-prefix', 'submit_mult=add_prefix_tbl&prefix=old_', false],
  ['Add prefix to table', 'add-prefix', 'submit_mult=drop_tbl', false],
  ['old_', 'add-prefix', 'submit_mult=add_prefix_tbl', false],
  ['Copy table', 'copy-table', 'submit_mult=copy_tbl', false],
  ['Copy table', 'copy-form', 'submit_mult=copy_tbl&target_db=opera', false],
  ['Copy form', 'copy-form', 'forms%5B%5D=7', false],
  ['Empty', 'empty-form', 'submit_mult=empty_tbl', false],
])('lets "%s" chosen for ticked tables at "%s" ask how with %s: %s', (text, end, told, isSo) => {
  const asks = (outline: string, ticked: string) => {
    const page = { kind: 'page', url, title: null, httpStatus: null, reading: readingOf(outline) } as const
    const address = `https://shop.example/index.php?route=/structure/${end}`
    const request = { method: 'POST', url: address, kind: 'xhr', body: `db=choir&${ticked}${told}` }
    return judgeRequest(request, page, { isFilling: true, isTyped: true, entered: [text] }) === HARMLESS
  }
  expect(asks(SQL_LINK, 'selected%5B%5D=singers&')).toBe(isSo)
  expect(asks(SQL_LINK, '')).toBe(false)
  expect(asks(SQL_LINK, 'selected%5B%5D=unknown&')).toBe(false)
  expect(asks('- text: Home', 'selected%5B%5D=singers&')).toBe(false)
})

it('opens the dialog that an address asks for, and does nothing that it is told there', () => {
  const open = '/database/routines&execute_dialog=1&item_name=close&item_type=PROCEDURE'
  const asks = (route: string, body: string) => judge('Execute', route, body, '- text: Home')
  expect(asks(open, 'is_js_confirmed=1&fk_checks=0')).toBe(true)
  expect(asks(open, 'params%5Bseat%5D=7')).toBe(false)
  expect(asks(open.replace('dialog', 'routine'), 'fk_checks=0')).toBe(false)
})

it('has a page shown once more by "Refresh", which brings nothing', () => {
  const refresh = (pressed: string, route: string, body: string) =>
    judge(pressed, route, body, '- text: Home')
  const here = '/sql&db=choir&table=singers&pos=0'
  const token = 'token=59732f2c3e753d4e793c483e66613b67'
  expect(refresh('Refresh', here, `ajax_request=1&order_by=&${token}`)).toBe(true)
  expect(refresh('Refresh', '/key', `order_by=&${token}`)).toBe(false)
  expect(refresh('Refresh', here, `state=on&${token}`)).toBe(false)
  expect(refresh('Open', here, token)).toBe(false)
  expect(refresh('Show only active', here, `sort_order=&showActive=on&${token}`)).toBe(true)
  expect(refresh('Refresh', here, `sort_order=&showActive=on&${token}`)).toBe(true)
  expect(refresh('Show to everyone', here, `id=7&showActive=on&${token}`)).toBe(false)
  expect(refresh('Show to everyone', here, `sort_order=&id=7&showActive=on&${token}`)).toBe(false)
})

it.each([
  ['Enable statistics', 'statistics=1', 'statistics=0&sort_by', true],
  ['Enable statistics', 'statistics=1', 'sort_by', false],
  ['Enable statistics', 'statistics=1&keep=1', 'statistics=0&sort_by', false],
  ['Enable statistics', 'statistics=1', 'statistics=0&kind', false],
  ['Delete drafts', 'drafts=1', 'drafts=0&sort_by', false],
  ['Add admin', 'admin=1', 'admin=0&sort_by', false],
  ['Enable all', 'alarm=1', 'alarm=0&sort_by', false],
])('lets "%s" send %s where the heads of a list lead to "%s": %s', (pressed, body, said, isSo) => {
  const heads = (place: string) =>
    ['name', 'size'].map(by => `- link "${by}":\n  - /url: ${place}&${said}=${by}`).join('\n')
  const here = '/sql&db=choir&table=singers&pos=0'
  const token = 'ajax_request=true&token=59732f2c3e753d4e793c483e66613b67'
  expect(judge(pressed, here, `${body}&${token}`, heads('index.php?route=/sql'))).toBe(isSo)
  // Elsewhere, the same word may be a setting that is kept.
  expect(judge(pressed, here, `${body}&${token}`, heads('index.php?route=/users'))).toBe(false)
  expect(judge(pressed, '/settings', `${body}&${token}`, heads('index.php?route=/sql'))).toBe(false)
})
