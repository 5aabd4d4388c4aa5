import { HighlightStyle } from '@codemirror/language'
import { EditorView } from '@codemirror/view'
import { tags as t } from '@lezer/highlight'

const v = (name: string) => `var(--${name})`

/** Every colour is a variable of the page, so that a theme changes without a new editor. */
export const EDITOR_HIGHLIGHT = HighlightStyle.define([
  {
    tag: [t.keyword, t.controlKeyword, t.moduleKeyword, t.operatorKeyword, t.modifier],
    color: v('syn-keyword'),
  },
  { tag: [t.string, t.special(t.string), t.regexp, t.character], color: v('syn-string') },
  { tag: [t.number, t.bool, t.null, t.atom], color: v('syn-number') },
  {
    tag: [t.comment, t.lineComment, t.blockComment, t.docComment],
    color: v('syn-comment'),
    fontStyle: 'italic',
  },
  {
    tag: [
      t.function(t.variableName),
      t.function(t.propertyName),
      t.function(t.definition(t.variableName)),
      t.macroName,
    ],
    color: v('syn-function'),
  },
  { tag: [t.typeName, t.className, t.namespace, t.definition(t.typeName)], color: v('syn-type') },
  { tag: [t.propertyName, t.attributeName], color: v('syn-property') },
  { tag: [t.tagName, t.angleBracket], color: v('syn-tag') },
  { tag: [t.operator, t.punctuation, t.separator, t.bracket], color: v('syn-punct') },
  { tag: [t.definition(t.variableName), t.variableName], color: v('syn-variable') },
  { tag: t.heading, color: v('syn-keyword'), fontWeight: '650' },
  { tag: [t.link, t.url], color: v('syn-string'), textDecoration: 'underline' },
  { tag: t.emphasis, fontStyle: 'italic' },
  { tag: t.strong, fontWeight: '650' },
  { tag: t.invalid, color: v('syn-invalid') },
])

const CHUNK_BUTTON = {
  position: 'relative',
  height: '20px',
  margin: 0,
  padding: '0 7px',
  border: `1px solid ${v('line-strong')}`,
  borderRadius: '6px',
  fontFamily: v('font'),
  fontSize: '11.5px',
  fontWeight: 500,
  lineHeight: '18px',
}

export const EDITOR_THEME = EditorView.theme({
  '&': { height: '100%', backgroundColor: v('ed-bg'), color: v('ed-fg'), fontSize: '13.5px' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    fontFamily: v('font-code'),
    lineHeight: '1.6',
    fontVariantLigatures: 'none',
  },
  '.cm-scroller::-webkit-scrollbar': { width: '10px', height: '10px' },
  '.cm-scroller::-webkit-scrollbar-button': { display: 'none' },
  '.cm-scroller::-webkit-scrollbar-thumb': {
    border: `2px solid ${v('ed-bg')}`,
    borderRadius: '5px',
    backgroundColor: v('line-strong'),
  },
  '.cm-scroller::-webkit-scrollbar-thumb:hover': { backgroundColor: v('ed-gutter') },
  '.cm-scroller::-webkit-scrollbar-corner': { background: 'transparent' },
  // The end of a file can be scrolled up to the middle.
  '.cm-content': { padding: '6px 0 40vh', caretColor: v('ed-caret') },
  '.cm-line': { padding: '0 12px 0 6px' },
  '.cm-cursor, .cm-dropCursor': { borderLeft: `2px solid ${v('ed-caret')}`, marginLeft: '-1px' },
  // The editor sets its own time on the element.
  '.cm-cursorLayer': { animationDuration: 'var(--caret-blink, 1.2s) !important' },
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground': {
    background: v('ed-selection'),
  },
  '.cm-gutters': {
    border: 0,
    backgroundColor: v('ed-bg'),
    color: v('ed-gutter'),
    fontVariantNumeric: 'tabular-nums',
  },
  '.cm-lineNumbers .cm-gutterElement': { minWidth: '38px', padding: '0 2px 0 0' },
  '.cm-foldGutter': { width: '14px' },
  '.cm-foldGutter .cm-gutterElement': { cursor: 'pointer' },
  '.cm-foldGutter span': {
    display: 'block',
    width: '5px',
    height: '5px',
    margin: '7px 0 0 5px',
    borderRight: '1.5px solid currentcolor',
    borderBottom: '1.5px solid currentcolor',
    rotate: '45deg',
    opacity: 0,
  },
  '.cm-gutters:hover .cm-foldGutter span, .cm-foldGutter .cm-fold-closed': { opacity: 1 },
  '.cm-foldGutter .cm-fold-closed': { rotate: '-45deg' },
  '.cm-activeLineGutter': { backgroundColor: 'transparent', color: v('ed-fg') },
  '.cm-activeLine': { backgroundColor: v('ed-active-line') },
  '.cm-foldPlaceholder': {
    padding: '0 5px',
    border: 0,
    backgroundColor: v('ed-active-line'),
    color: v('ed-gutter'),
  },
  '&.cm-focused .cm-matchingBracket, &.cm-focused .cm-nonmatchingBracket, .cm-selectionMatch': {
    backgroundColor: v('ed-match'),
  },
  '.cm-searchMatch': { backgroundColor: v('ed-search'), boxShadow: `0 0 0 1px ${v('ed-search-ring')}` },
  '.cm-ghost': { paddingLeft: '1px', color: v('ed-ghost'), fontStyle: 'italic' },

  '.cm-tooltip': {
    border: `1px solid ${v('ed-line')}`,
    borderRadius: '10px',
    backgroundColor: v('ed-panel'),
    color: v('ed-fg'),
    boxShadow: v('shadow'),
    overflow: 'hidden',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul': { fontFamily: v('font-code'), fontSize: '12.5px' },
  '.cm-tooltip.cm-tooltip-autocomplete > ul > li': { padding: '3px 10px' },
  '.cm-tooltip-autocomplete ul li[aria-selected]': {
    backgroundColor: v('ed-selection'),
    color: v('ed-fg'),
  },
  // Tab takes it while none is chosen.
  '.cm-tooltip-autocomplete ul:not(:has([aria-selected])) > li:first-child': {
    boxShadow: `inset 0 0 0 1px ${v('ed-line')}`,
  },
  '.cm-panels': { backgroundColor: v('ed-panel'), color: v('ed-fg') },
  '.cm-panels.cm-panels-bottom': { borderTop: `1px solid ${v('ed-line')}` },
  '.cm-panel.cm-search': { padding: '8px 32px 8px 14px', fontFamily: v('font'), fontSize: '12.5px' },
  '.cm-panel.cm-search label': { fontSize: '12.5px', color: v('ed-muted') },
  '.cm-panel.cm-search input, .cm-panel.cm-search button, .cm-panel.cm-search label': {
    margin: '3px 8px 3px 0',
  },
  '.cm-textfield, .cm-button': {
    height: '28px',
    padding: '0 10px',
    border: `1px solid ${v('line-strong')}`,
    borderRadius: '8px',
    backgroundColor: v('ed-panel'),
    backgroundImage: 'none',
    color: v('ed-fg'),
    fontFamily: v('font'),
    fontSize: '12.5px',
  },
  '.cm-panel.cm-search [name=close]': {
    width: '28px',
    height: '28px',
    top: '6px',
    right: '6px',
    color: v('ed-muted'),
    fontSize: '18px',
  },
  ':is(button, input):focus-visible': { outline: `2px solid ${v('ed-fg')}`, outlineOffset: '1px' },

  // The review.
  '.cm-changeGutter': { width: '3px', padding: 0 },
  '&.cm-merge-b .cm-changedLine, & .cm-insertedLine': { backgroundColor: v('diff-add-bg') },
  '& ins.cm-insertedLine': { backgroundColor: 'transparent', textDecoration: 'none' },
  '&.cm-merge-b .cm-changedText': { background: v('diff-add-strong'), borderRadius: '3px' },
  '& .cm-deletedChunk': {
    position: 'relative',
    padding: '0 12px 0 6px',
    backgroundColor: v('diff-del-bg'),
  },
  '& .cm-deletedChunk .cm-deletedText': { background: v('diff-del-strong'), borderRadius: '3px' },
  '&.cm-merge-b .cm-changedLineGutter': { background: v('ok') },
  '& .cm-deletedLineGutter': { background: v('danger') },
  // In sight however far the code is scrolled sideways, and without taking room from it.
  '& .cm-deletedChunk .cm-chunkButtons': {
    position: 'sticky',
    zIndex: 1,
    insetInlineEnd: '10px',
    float: 'right',
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    width: '106px',
    height: '21.6px',
    marginInlineStart: '-106px',
    justifyContent: 'end',
  },
  '& .cm-deletedChunk button': CHUNK_BUTTON,
  // Pressed over more than is drawn.
  '& .cm-deletedChunk button::before': { content: '""', position: 'absolute', inset: '-5px -2px' },
  '& .cm-deletedChunk button[name=accept]': {
    borderColor: v('ed-fg'),
    background: v('ed-fg'),
    color: v('ed-bg'),
  },
  '& .cm-deletedChunk button[name=reject]': { background: v('ed-panel'), color: v('ed-muted') },
})
