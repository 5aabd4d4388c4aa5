import type { Prompt } from './askModel.ts'
import type { CouncilSeat } from './types.ts'
import type { Voice } from './voices.ts'

/** The most tokens that one reply may take. */
const BUDGET = { answer: 900, review: 900, verdict: 900 }

const MEMBER =
  "You are a member of an AI council convened by Velmora. Answer the user's question well and honestly, in markdown, concisely."

const REVIEW =
  'Now write your improved final answer to the question. Use anything that the others got right, and fix anything that is wrong in theirs or in yours. Write it as an answer to the user, not as a review: no headings like "Review of". End with one short line that starts with "Changed:" and says what you changed and why, or "Changed: nothing".'

const CHAIR =
  'You chair an AI council. Write its final verdict for the user, in Markdown. Begin with the answer itself in a few clear sentences, without a heading or a preamble. Then, only if it is useful, add a short "**Why**" list of the key reasons, and one line "**Where they differed**" if the members disagreed. Be brief.'

const CUT_OFF = '\n\n(This answer was cut off before its end.)'

export function answerPrompt(seat: CouncilSeat, question: string): Prompt {
  return { system: memberPrompt(seat, BUDGET.answer), user: question, maxTokens: BUDGET.answer }
}

/** A model that doesn't know how much it may write ends in the middle of a sentence. */
function withRoom(task: string, maxTokens: number): string {
  return `${task} You have room for about ${maxTokens / 2} words, so come to an end before that.`
}

/** The voices are the first answers, the seat's own among them. */
export function reviewPrompt(seat: CouncilSeat, question: string, voices: readonly Voice[]): Prompt {
  const own = voices.find(voice => voice.seat === seat)
  const others = voices.filter(voice => voice.seat !== seat)
  const user = [
    `Question:\n${question}`,
    `Your first answer:\n${own ? wordsOf(own) : ''}`,
    `Other council members answered:\n${transcript(others)}`,
    REVIEW,
  ].join('\n\n')
  return { system: memberPrompt(seat, BUDGET.review), user, maxTokens: BUDGET.review }
}

export function chairPrompt(question: string, voices: readonly Voice[]): Prompt {
  const user = `Question:\n${question}\n\nThe council's answers:\n${transcript(voices)}`
  return { system: withRoom(CHAIR, BUDGET.verdict), user, maxTokens: BUDGET.verdict }
}

function memberPrompt({ role, brief }: CouncilSeat, maxTokens: number): string {
  const task = withRoom(MEMBER, maxTokens)
  return role === null ? task : `${task} Your role: ${role}. ${brief}`
}

function transcript(voices: readonly Voice[]): string {
  return voices.map(voice => `### ${voice.seat.role ?? voice.seat.label}\n${wordsOf(voice)}`).join('\n\n')
}

function wordsOf({ text, cut }: Voice): string {
  return cut ? text + CUT_OFF : text
}
