import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { pause } from '@velmora/ground'

interface LocalSite {
  readonly origin: string
  /** What was sent to the site, as "/path body". */
  readonly received: readonly string[]
  close(): Promise<void>
}

/** By path, what each makes of a request's query. */
export type Pages = Readonly<
  Record<string, (query: URLSearchParams) => readonly [title: string, body: string]>
>

/** Pages that behave like the web's: a shop, a sign-in, dialogs, files, and some that go wrong. */
export async function startLocalSite(more: Pages = {}): Promise<LocalSite> {
  const received: string[] = []
  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '/', 'http://localhost')
    if (request.method === 'POST') received.push(`${url.pathname} ${await bodyOf(request)}`)
    if (url.pathname === '/never') return
    if (url.pathname === '/slow.js') {
      await pause(700)
      response.setHeader('Content-Type', 'text/javascript')
      response.end('send()')
      return
    }
    if (url.pathname === '/list.csv') {
      response.setHeader(
        'Content-Disposition',
        `attachment; filename*=UTF-8''${encodeURIComponent('Größen.csv')}`,
      )
      response.end('shoes,2\n')
      return
    }
    if (url.pathname === '/private' && request.headers.authorization !== `Basic ${btoa('ann:pw:1')}`) {
      response.writeHead(401, { 'WWW-Authenticate': 'Basic' }).end()
      return
    }
    const page = more[url.pathname] ?? PAGES[url.pathname]
    const [title, body] = page?.(url.searchParams) ?? ['Not found', 'There is no such page.']
    // What a page's code asks for needs no page of its own.
    const isThere = page || request.headers['sec-fetch-mode'] !== 'navigate'
    response.statusCode = url.pathname === '/broken' ? 500 : isThere ? 200 : 404
    response.setHeader('Content-Type', 'text/html; charset=utf-8')
    response.end(`<!doctype html><html lang="en"><title>${title}</title><h1>${title}</h1>${body}`)
  })
  const connections: Duplex[] = []
  server.on('upgrade', ({ headers, url }, socket) => {
    const key = `${headers['sec-websocket-key']}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`
    const accepted = createHash('sha1').update(key).digest('base64')
    const answer = ['HTTP/1.1 101 Switching Protocols', 'Upgrade: websocket', 'Connection: Upgrade']
    socket.write([...answer, `Sec-WebSocket-Accept: ${accepted}`, '', ''].join('\r\n'))
    connections.push(socket)
    socket.on('data', (frame: Buffer) => {
      // Others only end the connection.
      const isText = ((frame[0] ?? 0) & 15) === 1
      if (!isText) return
      const text = messageIn(frame)
      received.push(`${url} ${text}`)
      if (url === '/answering') socket.write(Buffer.from([129, text.length, ...Buffer.from(text)]))
    })
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${port}`,
    received,
    close: async () => {
      server.closeAllConnections()
      for (const each of connections) each.destroy()
      await new Promise(resolve => server.close(resolve))
    },
  }
}

const PICTURE = 'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="40" height="40"/%3E'

const MAILS = [
  ['Ann', 'Keys', '1 May'],
  ['Ben', 'Photos from the lake', '2 May'],
  ['Clara', 'Who sings on Friday?', '3 May'],
] as const

const PAGES: Pages = {
  '/': () => [
    'Shoe shop',
    `<form action="/search"><input type="search" name="q" aria-label="Search the shop"></form>
     <a href="/cart/remove/3"><img alt="Red shoes" src='${PICTURE}'></a>`,
  ],
  '/search': query => [
    `Results for ${query.get('q')?.replace(/\W/g, ' ')}`,
    `<a href="/delivery">Blue shoes, size 42</a>
     <article aria-label="Red shoes" style="width: 300px"><button style="width: 250px">Buy now</button></article>`,
  ],
  '/delivery': () => [
    'Checkout',
    `<form method="post" action="/confirmation">
       <label>Name <input name="name"></label>
       <label>Deliver on <input type="date" name="date"></label>
       <label>Country <select name="country"><option>Greece<option>Norway</select></label>
       <label><input type="checkbox" name="gift"> Wrap as a gift</label>
       <style>@keyframes pulse { 50% { scale: 1.2 } }</style>
       <button style="animation: pulse 1s infinite">Place order</button>
     </form>`,
  ],
  '/pay': () => [
    'Payment',
    `<form><label>Name <textarea name="name"></textarea></label>
       <p><span>Total</span> <b id="total">10 €</b></p>
       <button type="button" onclick="total.textContent = '20 €'">More</button>
       <button type="button" id="pay" onclick="fetch('/paid', { method: 'POST' })"></button></form>
     <script>
       let seconds = 600
       const count = () => { pay.textContent = 'Pay now 09:' + --seconds % 60 }
       count()
       setInterval(count, 1000)
     </script>`,
  ],
  '/steps': () => [
    'Step by step',
    `<input aria-label="Name" oninput="next.textContent = 'Place order'"><button id="next">Next</button>`,
  ],
  '/confirmation': () => ['Thank you', '<p>Order 4711 is on its way.</p>'],
  '/login': () => [
    'Sign in',
    `<form method="post" action="/"><label>Email <input name="email"></label>
     <label>Password <input type="password" name="password"></label><button>Sign in</button></form>`,
  ],
  '/account': () => [
    'Your account',
    `<p id="known"></p><script>
       known.textContent = document.cookie + ' ' + sessionStorage.token
       const signIn = () => {
         document.cookie = 'user=ann'
         sessionStorage.token = 'T4711'
         fetch('/signed-in', { method: 'POST' })
       }
       // Whoever can see the page signs in.
       if (/Headless/.test(navigator.userAgent)) document.cookie = 'visitor=7'
       else setTimeout(signIn, 1000)
     </script>`,
  ],
  '/forgetful': () => [
    'Members',
    `<input type="password" aria-label="Password"><script>
       const signIn = () => {
         document.cookie = 'seen=1'
         fetch('/seen', { method: 'POST' })
       }
       if (!/Headless/.test(navigator.userAgent)) setTimeout(signIn, 1000)
     </script>`,
  ],
  '/private': () => ['For Ann', ''],
  '/konto': () => [
    'Konto',
    `<img alt="Logo" src='${PICTURE}'><input aria-label="Geheimwort" type="password">
     <input aria-label="Karte" inputmode="numeric" oninput="next.focus()"><input aria-label="Nachricht" id="next">
     <button onclick="document.title = 'Gesendet'">Senden</button>`,
  ],
  '/ticket': () => [
    'Broken lamp',
    `<a href="#notes">Notes</a> <a href="/ticket?status=5" data-method="patch">Done</a>
     <button aria-expanded="false">Advanced</button> <button>Send</button><h2 id="notes">What was said</h2>`,
  ],
  '/dialogs': () => [
    'Dialogs',
    `<button onclick="alert('Hello')">Greet</button>
     <button onclick="document.title = confirm('Really?') ? 'Yes' : 'No'">Ask</button>
     <button onclick="window.open('/login')">Open a window</button>
     <button onclick="for (;;) confirm('Stay?')">Ask for ever</button>
     <button onclick="for (;;);">Work for ever</button>`,
  ],
  '/upload': () => [
    'Your files',
    `<form method="post" action="/confirmation" enctype="multipart/form-data">
       <input type="file" name="file" aria-label="Choose a file" multiple><button>Upload</button></form>
     <a href="/list.csv">The list</a>`,
  ],
  '/files': () => [
    'Files',
    `<nav><ul><li class="current"><a href="/">All</a> <b>2</b></ul></nav>
     <ul><li><b>notes.txt</b> <i>5 kB</i><li class="current-file"><b>passport.pdf</b> <i>549 kB</i></ul>
     <button title="Delete">F8</button>`,
  ],
  '/mailbox': () => [
    'Mailbox',
    `<style>a { cursor: pointer } .row { cursor: pointer }</style>
     <ul><li><a>Refresh</a></li><li><a onclick="cover.hidden = dialog.hidden = false">Delete</a></li></ul>
     <div id="cover" style="position: fixed; inset: 0" hidden></div>
     <div id="dialog" style="position: fixed; padding: 9px" hidden><div><p>Really?</p><button>OK</button></div></div>
     ${MAILS.map(
       ([from, subject, day], index) =>
         `<div class="row${index === 1 ? ' rowSelected' : ''}"><span>${from}</span> <span>${subject}</span> <span>${day}</span></div>`,
     ).join('')}
     <div><a>Drafts</a></div><div><a>Sent</a></div><div id="bills"><a>Bills</a></div>
     <script>
       let moves = 0
       let dragged
       for (const row of document.querySelectorAll('.row')) row.onmousedown = () => { dragged = row; moves = 0 }
       onmousemove = event => { event.preventDefault(); moves++ }
       bills.onmouseup = () => { if (moves > 5) document.title = 'Moved ' + dragged.innerText.replace(/\\s+/g, ' ') }
     </script>`,
  ],
  '/draft': () => [
    'Draft',
    `<style>.box { position: relative } .box input { position: absolute; opacity: 0; pointer-events: none }</style>
     <form onsubmit="html.value = text.innerHTML" method="post" action="/confirmation">
       <div id="text" contenteditable><p>Dear Ben,</p><p>the <b>train</b> leaves at 8:40.</p>
         <ul><li>a towel</li><li>sandwiches</li></ul><p>Price?</p></div>
       <input type="hidden" name="html" id="html">
       <label>Send on <input type="date" name="date"></label>
       <label>Price <input type="number" step="0.01" name="price"></label>
       <label class="box"><input type="checkbox" name="copy"><i></i> Keep a copy</label>
       <button>Send</button>
     </form>`,
  ],
  // Their fields have no size, and hold nothing.
  '/editors': () => [
    'Editors',
    `<style>.native-edit-context { position: absolute; width: 0; height: 0 }</style>
     ${['Settings', 'Log']
       .map(
         name =>
           `<div class="monaco-editor"><div class="native-edit-context" role="textbox" aria-label="${name}" tabindex="0"></div><p class="view-line">port: 80`,
       )
       .join('</div>')}</div>
     <script>
       for (const field of document.querySelectorAll('[role=textbox]')) {
         let isAll = false
         field.onkeydown = ({ key }) => isAll ||= /a/i.test(key) && field.ariaLabel === 'Settings'
         field.onpaste = event => {
           event.preventDefault()
           const text = event.clipboardData.getData('text')
           field.nextSibling.textContent = isAll ? text : text + field.nextSibling.textContent
         }
       }
     </script>`,
  ],
  '/choices': () => [
    'Choices',
    `<button role="combobox" aria-label="Country">Choose</button>
     <span role="radio" aria-label="Express" aria-checked="false" tabindex="0"
       onclick="setTimeout(() => this.setAttribute('aria-checked', true), 500)">◯</span>
     <input aria-label="City">`,
  ],
  '/plants': () => [
    'Plants',
    `<table>${['Rose', 'Oak', 'Leek']
      .map(
        name =>
          `<tr><td><button role="checkbox" aria-pressed="false" aria-label="Choose ${name}"></button><td>${name}`,
      )
      .join('')}</table>
     <button onclick="fetch('/deleted', { method: 'POST' })">Delete</button>
     <input type="date" role="button" aria-label="Planted">
     <input aria-label="Bed"><ul id="beds"></ul>
     <script>
       for (const box of document.querySelectorAll('[role=checkbox]')) box.onclick = () => box.ariaPressed = box.ariaPressed !== 'true'
       const bed = document.querySelector('[aria-label=Bed]')
       // Whoever leaves the field before they have chosen something has to begin anew.
       bed.onchange = () => bed.value = ''
       bed.oninput = () => setTimeout(() => beds.innerHTML = bed.value && '<li>Bed by the wall', 300)
     </script>`,
  ],
  '/hives': () => [
    'Hives',
    `<button onclick="fetch('/panel.html').then(() => panel.hidden = false)">Meadow</button><p id="panel" hidden>12 frames</p>
     <button onclick="fetch('/api', { method: 'POST', body: JSON.stringify({ query: '{ hives }' }) })">Orchard</button>
     <form method="post" action="/confirmation"><input name="hive" value="7"><button>Smoke</button></form>
     <button onclick="fetch('/queen', { method: 'POST' }).then(() => document.title = 'A new queen')">Requeen</button>
     <button onclick="setTimeout(() => fetch('/late', { method: 'POST' }), 5000)">Winter</button>
     <button onclick="if (confirm('Really?')) fetch('/swarm', { method: 'POST' })">Swarm</button>
     <button onclick="if (!confirm('Keep the hive?')) fetch('/sold', { method: 'POST' })">Market</button>
     <button onclick="location = '/hives/delete/7'">Meadow 7</button>`,
  ],
  '/honey': () => [
    'Honey',
    `<h2>Jars</h2><p id="panel" hidden>Shortcuts</p>
     <label>Shelf <select onchange="send('shelf', this.value)"><option>Top<option>Cellar</select></label>
     <label>Shown <select onchange="fetch('/panel?' + this.value).then(() => {})"><option>All<option>Full</select></label>
     <label><input type="checkbox" onchange="send('sold', this.checked)"> Sold out</label>
     <form method="post" action="/confirmation"><input name="word" aria-label="Word to Ann"></form>
     <p class="jar" draggable="true">Lime honey</p> <p class="jar" id="empty">Empty place</p>
     <script>
       const send = (what, value) => fetch('/' + what, { method: 'POST', body: value })
       onkeydown = ({ key, target }) => {
         if (target !== document.body) return
         if (key === '?') panel.hidden = false
         if (key === 'e') send('emptied', 7)
       }
       empty.ondragover = event => event.preventDefault()
       empty.ondrop = () => send('moved', 'lime')
     </script>`,
  ],
  // Each button has the page send something in another way.
  '/ways': () => [
    'Ways',
    `<script>
       const send = self.send = more => fetch('/sent', { method: 'POST', ...more }).catch(() => {})
       const code = 'onmessage = () => setTimeout(() => fetch("' + origin + '/sent", { method: "POST", mode: "no-cors" }), 200)'
       const worker = new Worker(URL.createObjectURL(new Blob([code])))
       const connect = "new WebSocket('ws://" + location.host + "/socket')"
       const tells = what => 'const socket = ' + connect + '; socket.onopen = () => socket.send("' + what + '")'
       const socket = eval(connect)
       const shared = self.SharedWorker && new SharedWorker(URL.createObjectURL(new Blob(['onconnect = ' + code])))
     </script>
     <button onclick="worker.postMessage(0)">Worker</button>
     <button onclick="socket.send('sent')">Socket</button>
     <button onclick="new Worker(self.URL.createObjectURL(new Blob([tells('from a worker')])))">Hired worker</button>
     <button onclick="document.body.append(Object.assign(document.createElement('iframe'), { srcdoc: '<script>' + tells('from a frame') + '<\\/script>' }))">Frame</button>
     <button onclick="self.open('/teller')">Herald</button>
     <button onclick="location = '/confirmation'; onpagehide = () => navigator.sendBeacon('/ways/left', 7)">Leave</button>
     <button onclick="new Image().src = '/ways/delete/7'">Picture</button>
     <button onclick="navigator.sendBeacon('/ways/delete/7')">Beacon</button>
     <button onclick="window.open('/ways/delete/7')">Elsewhere</button>
     <button onclick="setTimeout(send, 1000)">Moment</button>
     <button onclick="document.body.append(Object.assign(document.createElement('script'), { src: '/slow.js' }))">Lesson</button>
     <p onclick="send()">Text</p>
     <input type="checkbox" aria-label="Box" onchange="send()">
     <button onclick="alert('Hello'); send()">Greeting</button>
     <button onclick="send({ signal: AbortSignal.timeout(1000) })">Patience</button>
     <button onclick="send({ keepalive: true })">Farewell</button>
     <p>Shared workers: <script>document.write(typeof SharedWorker)</script></p>`,
  ],
  '/teller': () => ['Teller', '<script>opener.send()</script>'],
  '/news': () => [
    'News',
    `<button onclick="document.body.append(Object.assign(document.createElement('iframe'), { src: '/never' }))">More</button>
     <p id="story">The bridge is open.</p>`,
  ],
  '/diary': () => ['Diary', '<button>Enter it</button><script>indexedDB.open("diary")</script>'],
  '/guarded': () => [
    'Guarded',
    `<input aria-label="Name" onchange="robot.src ||= location.href.replace('127.0.0.1', 'localhost') + '?to=' + this.value">
     <iframe id="robot"></iframe>`,
  ],
  '/broken': () => ['Out of order', 'Something went wrong.'],
}

/** Short ones come in one piece. */
function messageIn(frame: Buffer): string {
  const mask = frame.subarray(2, 6)
  return Buffer.from(frame.subarray(6).map((byte, index) => byte ^ (mask[index % 4] ?? 0))).toString()
}

async function bodyOf(request: IncomingMessage): Promise<string> {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part)
  return Buffer.concat(parts).toString()
}
