import { expect, it } from 'vitest'
import { judgeRequest } from './judgeRequest.ts'
import { HARMLESS } from './verdict.ts'

const url = 'https://shop.example/index.php?route=/sql&db=choir&table=singers&pos=0'
const PAGE = { kind: 'page', url, title: null, httpStatus: null } as const
const SELECT = 'db=choir&table=singers&sql_query=SELECT+*+FROM+%60singers%60'
const COPIED = `${SELECT}&where_clause=%60singers%60.%60id%60+%3D+2&clause_is_unique=1&goto=index.php%3Froute%3D%2Fsql`
const TICKED = `${SELECT}&goto=index.php%3Froute%3D%2Fsql&url-remove-order=index.php%3Froute%3D%2Fsql&rows_to_delete%5B1%5D=id+%3D+7`

it.each([
  ['', `${SELECT}&route=/table/change&${COPIED}&default_action=insert`, true],
  ['', `${SELECT}&route=/table/chart&printview=1&single_table=true&unlim_num_rows=9`, true],
  [
    '/table/chart',
    `${SELECT}&reload=1&chartType=line&chartTitleInput=&chartSeriesSelect=2&numericCols=0+2&xAxisLabelInput=id&yAxisLabelInput=Y+values&pos=0&session_max_rows=50`,
    true,
  ],
  ['/sql', `${SELECT}&profiling_form=1&profiling=on`, true],
  ['/sql', `${SELECT}&is_browse_distinct=1`, true],
  ['/view/create', `${SELECT}&printview=1&is_js_confirmed=1&fk_checks=0&ajax_dialog=1`, true],
  ['/view/create', `${SELECT}&fk_checks=0&ajax_dialog=1&view%5Bname%5D=altos`, false],
  ['/table/change/rows', `${TICKED}&submit_mult=edit`, true],
  ['/table/change/rows', `${TICKED}&submit_mult=copy`, true],
  ['/table/change/rows', `${TICKED}&submit_mult=delete`, false],
  ['/table/indexes', 'db=choir&table=singers&index=PRIMARY', true],
  ['/table/indexes', 'db=choir&table=singers&create_index=1&added_fields=1', true],
  ['/table/indexes', 'db=choir&table=singers&index=PRIMARY&do_save_data=1', false],
  ['/table/indexes/drop', 'db=choir&table=singers&index=PRIMARY', false],
  ['/table/add-field', 'db=choir&table=singers&num_fields=1&field_where=after&after_field=note', true],
  ['/table/add-field', 'db=choir&table=singers&num_fields=1&field_name%5B0%5D=age', false],
  ['/form/add-field', 'num_fields=1', false],
  ['/database/routines&table=&execute_dialog=1&item_name=close&item_type=PROCEDURE', 'fk_checks=0', true],
  ['/database/routines&table=&execute_routine=1&item_name=close&item_type=PROCEDURE', 'fk_checks=0', false],
  ['/database/routines&table=&execute_dialog=1&item_name=close', 'params%5Bseat%5D=7', false],
])('only asks for a form at "%s" with %s: %s', (route, body, isSo) => {
  const request = { method: 'POST', url: `https://shop.example/index.php?route=${route}`, kind: 'xhr', body }
  expect(judgeRequest(request, PAGE, { isFilling: false, isTyped: false }) === HARMLESS).toBe(isSo)
})

it('opens the form for copies of ticked rows, and copies no table', () => {
  const opens = (own: string, body: string) => {
    const page = { ...PAGE, url: `https://shop.example/adminer.php?username=ann&db=choir&${own}` }
    const request = { method: 'POST', url: page.url, kind: 'document', body }
    return judgeRequest(request, page, { isFilling: false, isTyped: false }) === HARMLESS
  }
  expect(opens('select=singers', 'check%5B%5D=where%255Bid%255D%3D7&clone=Clone&token=71%3A9')).toBe(true)
  const part = (name: string, value: string) =>
    `--7f\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`
  const sent = (button: string) =>
    `${part('check[]', 'where%5Bid%5D=3')}${part(button, button)}${part('format', 'sql')}${part('file"; filename="', '')}--7f--`
  expect([opens('select=singers', sent('clone')), opens('select=singers', sent('delete'))]).toEqual([
    true,
    false,
  ])
  expect(opens('select=singers', 'check%5B%5D=where%255Bid%255D%3D7&delete=Delete&token=71%3A9')).toBe(false)
  expect(opens('', 'tables%5B%5D=singers&copy=Copy&target=choir&token=71%3A9')).toBe(false)
})
