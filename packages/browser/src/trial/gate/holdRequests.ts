import type { Answer, AskedDoor, Origin } from './askDoor.ts'
import type { Tabs } from './followTabs.ts'
import type { Resender, Resent } from './sendAnew.ts'
import type { DevSession, PausedRequest, SiteAnswer } from './serverBrowser.ts'
import type { SignIns } from './watchSignIns.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

interface Suspicions {
  /** Whether asking for an address may do something. */
  readonly mayAct: (url: string, isPart: boolean) => boolean
  /** Whether it may tell what a page was told. */
  readonly mayTell: (url: string) => boolean
  /** Whether a timer that was running before the last press sends the next thing that comes from a task's page. */
  readonly takeClock: (owner: string | undefined) => boolean
  /** Whether a page has just asked for an address without waiting for the answer. */
  readonly isUnheeded: (url: string) => boolean
}

/** Has every request wait that may do something, until the door has decided about it. */
export async function holdRequests(
  session: DevSession,
  door: AskedDoor,
  tabs: Tabs,
  resender: Resender,
  signIns: SignIns,
  { mayAct, mayTell, takeClock, isUnheeded }: Suspicions,
): Promise<void> {
  const isToBeJudged = ({ redirectedRequestId, resourceType, request }: PausedRequest) => {
    // What a site leads to is its own answer, and by OPTIONS the browser only asks whether it may send something there.
    if (redirectedRequestId !== undefined || request.method === 'OPTIONS') return false
    return isActing({ resourceType, request }) || mayTell(request.url)
  }
  const isActing = ({ resourceType, request }: Pick<PausedRequest, 'resourceType' | 'request'>) => {
    if (request.method !== 'GET' || resourceType === 'Document' || isUnheeded(request.url)) return true
    return mayAct(
      request.url,
      /^(?:Stylesheet|Script|Image|Media|Font|TextTrack|Manifest)$/.test(resourceType),
    )
  }

  const refuse = async ({ requestId, resourceType, request }: PausedRequest) => {
    if (resourceType === 'Document') {
      await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return
    }
    const responseHeaders = [
      { name: 'Access-Control-Allow-Origin', value: request.headers.Origin ?? '*' },
      { name: 'Access-Control-Allow-Credentials', value: 'true' },
    ]
    // A page that takes itself for offline would soon send it again.
    await session.send('Fetch.fulfillRequest', { requestId, responseCode: 400, responseHeaders })
  }

  /** What sites answered to what the user agreed to, by our number and by the browser's. */
  const answers = new Map<number, Promise<SiteAnswer>>()
  const awaited = new Map<string, (answer: SiteAnswer) => void>()
  const send = async (id: number, paused: PausedRequest, from: Origin) => {
    const { requestId, resourceType } = paused
    const interceptResponse = resourceType !== 'Document'
    if (interceptResponse) {
      answers.set(id, new Promise(resolve => awaited.set(requestId, resolve)))
      // Whoever wanted the same has it by then.
      setTimeout(() => answers.delete(id), 60_000)
    }
    const isAwaited = await session.send('Fetch.continueRequest', { requestId, interceptResponse }).then(
      () => true,
      // Whoever asked has given up.
      () => false,
    )
    if (isAwaited && interceptResponse) unanswered.set(requestId, id)
    const status = isAwaited ? undefined : await resender.send(paused, from)
    await door.tell({ kind: 'outcome', id, isSent: isAwaited || status !== undefined, status })
  }
  /** What the user agreed to went out, and its page still waits for the answer. */
  const unanswered = new Map<string, number>()
  /** Who has stopped waiting may try the same again, though the site has it. */
  const findUnheard = async () => {
    for (const [requestId, id] of unanswered) {
      if (!(await isGivenUp(requestId)) || !unanswered.delete(requestId)) continue
      await door.tell({ kind: 'gaveUp', id })
    }
  }
  /** In place of what a page has given up. */
  const sendInstead = ({ requestId }: PausedRequest, { before, noteSending }: Resent) => {
    const noteAnswer = awaited.get(before.requestId)
    const answered = new Promise<number>(resolve => {
      awaited.set(requestId, answer => {
        noteAnswer?.(answer)
        resolve(answer.responseCode)
      })
    })
    const late = new Promise<number>(resolve => setTimeout(resolve, 8_000, 0))
    const sending = session.send('Fetch.continueRequest', { requestId, interceptResponse: true })
    noteSending(
      sending.then(
        () => Promise.race([answered, late]),
        () => undefined,
      ),
    )
  }
  const takeAnswer = async (paused: PausedRequest) => {
    const { requestId, responseStatusCode, responseHeaders = [] } = paused
    const read = await session.send('Fetch.getResponseBody', { requestId }).catch(() => undefined)
    const body = read?.base64Encoded ? read.body : Buffer.from(read?.body ?? '').toString('base64')
    awaited.get(requestId)?.({ responseCode: responseStatusCode ?? 502, responseHeaders, body })
    awaited.delete(requestId)
    // That fails where its page has stopped waiting just now, and so hasn't heard it.
    await session.send('Fetch.continueRequest', { requestId })
    unanswered.delete(requestId)
  }

  /** A page doesn't tell when it gives up a request. But then, the browser knows it no longer. */
  const isGivenUp = async (requestId: string) => {
    const { message = '' } = await session.send('Fetch.getResponseBody', { requestId }).catch(error => error)
    return message.includes('Invalid InterceptionId')
  }
  /** What would go out with another sign-in than it was made with stays here, whatever the user agreed to. */
  const decisionOn = async (id: number, paused: PausedRequest): Promise<Answer> => {
    const { requestId } = paused
    let isOutlived = false
    const noteOutlived = () => {
      isOutlived = true
      return door.tell({ kind: 'outlived', id })
    }
    const stopWatching = signIns.watch(paused, noteOutlived)
    const look = async () => {
      if (!(await isGivenUp(requestId))) return
      clearInterval(timer)
      door.giveUp(id)
    }
    const timer = setInterval(look, 1_000)
    const answer = await door.decisionOn(id).finally(() => clearInterval(timer))
    await signIns.look().catch(() => {})
    stopWatching()
    if (!isOutlived || answer.decision === 'refuse') return answer
    await door.tell({ kind: 'outcome', id, isSent: false })
    return { decision: 'refuse' }
  }

  /** Whether the answer is to be a part of a page, as with "text/html". */
  const wantsPart = ({ headers }: PausedRequest['request']) =>
    Object.entries(headers).some(
      ([name, value]) =>
        /^hx-request$/i.test(name) || (/^accept$/i.test(name) && value.startsWith('text/html')),
    )

  const judge = async (paused: PausedRequest) => {
    const resent = resender.take(paused)
    if (resent) return sendInstead(paused, resent)
    const { requestId, frameId, resourceType, request } = paused
    const { method, url, headers, postDataEntries = [] } = request
    const body = postDataEntries
      .map(({ bytes = '' }) => Buffer.from(bytes.slice(0, 2_000_000), 'base64').toString())
      .join('')
    const origin = await tabs.originOf(frameId, headers)
    const [begin, rest] = [body.slice(0, 50_000), body.slice(50_000, 1_000_000)]
    const kind = resourceType.toLowerCase()
    const isInside = resourceType === 'Document' && tabs.isPart(frameId)
    const isPlain = !isActing(paused)
    const isForPart = !isInside && wantsPart(request)
    const how = { isPlain, isInside, isForPart, isUnheeded: isUnheeded(url) }
    const wish = { method, url, kind, body: begin, rest, ...how }
    await findUnheard()
    const first = await door.ask({ ...origin, isByClock: takeClock(origin.owner), request: wish })
    const isWaiting = first.decision === 'wait'
    const { decision, sharedBy } = isWaiting ? await decisionOn(first.id, paused) : first
    const answer = sharedBy === undefined ? undefined : await answers.get(sharedBy)
    if (answer) await session.send('Fetch.fulfillRequest', { requestId, ...answer })
    // What went out in its place needn't go out twice.
    else if (decision === 'refuse' || sharedBy !== undefined) await refuse(paused)
    else if (isWaiting) await send(first.id, paused, origin)
    else await session.send('Fetch.continueRequest', { requestId })
  }

  session.on('Fetch.requestPaused', paused => {
    const { requestId, responseStatusCode, responseErrorReason } = paused
    const isAnswer = responseStatusCode !== undefined || responseErrorReason !== undefined
    const pass = async () => {
      if (isAnswer) return takeAnswer(paused)
      // A password is there only until it has been taken.
      await signIns.look(paused).catch(() => {})
      if (isToBeJudged(paused)) await judge(paused)
      else await session.send('Fetch.continueRequest', { requestId })
    }
    // Whoever asked may have given up.
    pass().catch(() => {})
  })
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}
