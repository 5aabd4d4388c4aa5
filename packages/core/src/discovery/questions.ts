import type { ProfileQuestion, ProfileTopic } from './records.ts'

/** The questions to ask now: the first ones together, then the later ones one at a time. */
export function openQuestions(isOpen: (topic: ProfileTopic) => boolean): readonly ProfileQuestion[] {
  const first = FIRST_QUESTIONS.filter(({ topic }) => isOpen(topic))
  return first.length > 0 ? first : LATER_QUESTIONS.filter(({ topic }) => isOpen(topic)).slice(0, 1)
}

const FIRST_QUESTIONS: readonly ProfileQuestion[] = [
  {
    topic: 'work',
    question: 'What do you do?',
    hint: 'Your work in a sentence or two.',
    examples: ['I run a small design studio', 'I’m a freelance accountant'],
  },
  {
    topic: 'repeats',
    question: 'What do you do over and over?',
    hint: 'Jobs that come back every day, week or month.',
    examples: ['Filing invoices from Downloads every Friday', 'A weekly status report'],
  },
  {
    topic: 'tools',
    question: 'Which apps and services do you use most?',
    hint: 'Where your work lives.',
    examples: ['Gmail, Excel, GitHub', 'Outlook and a shared folder'],
  },
]

const LATER_QUESTIONS: readonly ProfileQuestion[] = [
  {
    topic: 'pain_points',
    question: 'What do you wish took less of your time?',
    hint: 'The tedious part.',
    examples: ['Chasing unpaid invoices'],
  },
  {
    topic: 'files',
    question: 'Where do your important files live?',
    hint: 'Folders, drives or services.',
    examples: ['D:\\Clients', 'Documents\\Invoices'],
  },
  {
    topic: 'channels',
    question: 'How do people reach you?',
    hint: 'Email, chat, phone…',
    examples: ['Mostly email, some Slack'],
  },
  {
    topic: 'good_output',
    question: 'What does good work from Velmora look like to you?',
    hint: 'Format, length, tone.',
    examples: ['Short bullet points, no fluff'],
  },
  {
    topic: 'never_without_asking',
    question: 'What must never happen without asking you?',
    hint: 'Velmora already asks before sending, buying, deleting and publishing.',
    examples: ['Replying to clients'],
  },
  {
    topic: 'contact',
    question: 'When may Velmora get your attention?',
    hint: 'Working hours, quiet times.',
    examples: ['Weekdays 9–18 only'],
  },
  {
    topic: 'cost',
    question: 'How much may Velmora spend on a typical job?',
    hint: 'Model use costs a little per task.',
    examples: ['Up to a dollar a day'],
  },
  {
    topic: 'privacy',
    question: 'Is there anything Velmora should never look at?',
    hint: 'Folders, sites or apps to keep out of.',
    examples: ['My personal photos folder'],
  },
]
