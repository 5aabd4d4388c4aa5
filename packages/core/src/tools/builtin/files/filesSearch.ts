import { stat } from 'node:fs/promises'
import { numberIn, textIn } from '@velmora/ground'
import { found } from '../../found.ts'
import { refusal } from '../../refusal.ts'
import { fileTool, observation, PATH_SCHEMA } from './fileTool.ts'
import { searchByName } from './searchByName.ts'
import { searchPattern } from './searchPattern.ts'

const DEFAULT_SEARCH_RESULTS = 200
const MAX_SEARCH_RESULTS = 1_000
const MAX_SEARCH_VISITS = 50_000

export const filesSearch = fileTool({
  name: 'files_search',
  title: 'Search files',
  description:
    'Find files and folders by name under a folder, using a glob pattern such as "*.md", "report-??.csv", "*.{jpg,png}" or "Club/*.csv"; a word without wildcards is found anywhere in a name. Observation only. Hidden and machine folders (node_modules, .git, …) are skipped. Results are capped.',
  verb: 'search',
  readOnly: true,
  idempotent: true,
  timeoutMs: 30_000,
  required: ['directory', 'pattern'],
  properties: {
    directory: PATH_SCHEMA,
    pattern: { type: 'string', minLength: 1, maxLength: 256 },
    maxResults: { type: 'integer', minimum: 1, maximum: MAX_SEARCH_RESULTS },
  },
  action: (path, input) => observation(`Search ${path} for "${textIn(input, 'pattern')}"`),
  async check(directory, _input, at) {
    return (await stat(at)).isDirectory() ? undefined : refusal(`"${directory}" is not a folder.`)
  },
  async run(directory, input, { signal }) {
    const pattern = textIn(input, 'pattern')
    const { matches, truncated } = await searchByName(directory, searchPattern(pattern.normalize()), {
      matches: Math.min(numberIn(input, 'maxResults') ?? DEFAULT_SEARCH_RESULTS, MAX_SEARCH_RESULTS),
      visits: MAX_SEARCH_VISITS,
      signal,
    })
    const count = `${matches.length}${truncated ? '+' : ''} ${matches.length === 1 ? 'match' : 'matches'}`
    const more = truncated ? ' (more exist; narrow the pattern or raise maxResults)' : ''
    const lines = matches.map(({ path, type }) => `${type.padEnd(9)}  ${path}`)
    const text = [`${count} for "${pattern}" under ${directory}${more}:`, ...lines].join('\n')
    return found(text, { directory, pattern, truncated, matches })
  },
})
