import { go, goLanguage } from '@codemirror/lang-go'
import { continuedIndent, indentNodeProp, LanguageSupport } from '@codemirror/language'

/** Go's own formatter puts no argument under the first one, where blanks would be needed, but a tab further in. */
const language = goLanguage.configure({
  props: [indentNodeProp.add({ 'Arguments Parameters': continuedIndent() })],
})

export const goSupport = () => new LanguageSupport(language, go().support)
