import type { CodePlugin, PluginCommand } from '../types/index.ts'

export interface BuiltInPlugin extends CodePlugin {
  /** On until the user switches it. */
  readonly defaultOn?: true
}

/** Their order counts: of the save hooks that fit a file, the first runs. */
export const BUILT_IN_PLUGINS: readonly BuiltInPlugin[] = [
  plugin({
    id: 'prettier',
    name: 'Prettier',
    publisher: 'Prettier',
    category: 'Formatters',
    icon: 'sparkle',
    description:
      'Formats JavaScript, TypeScript, CSS, HTML, JSON and Markdown, on demand or every time you save.',
    commands: [
      command('format', 'Format this file', 'npx --yes prettier --write "{file}"', 'format'),
      command('format-all', 'Format the whole project', 'npx --yes prettier --write .', 'format'),
    ],
    onSave: 'format',
  }),
  plugin({
    id: 'eslint',
    name: 'ESLint',
    publisher: 'OpenJS',
    category: 'Linters',
    icon: 'check',
    description: 'Finds and fixes problems in JavaScript and TypeScript.',
    commands: [
      command('lint', 'Lint this file', 'npx --yes eslint "{file}"', 'lint'),
      command('fix', 'Fix this file', 'npx --yes eslint --fix "{file}"', 'lint'),
      command('lint-all', 'Lint the project', 'npx --yes eslint .', 'lint'),
    ],
  }),
  plugin({
    id: 'typescript',
    name: 'TypeScript checker',
    publisher: 'Microsoft',
    category: 'Languages',
    icon: 'code',
    description: 'Type-checks the project without building it.',
    commands: [command('check', 'Check types', 'npx --yes -p typescript tsc --noEmit', 'lint')],
    aiRules: 'This project uses TypeScript: keep code strictly typed, no `any` unless unavoidable.',
  }),
  plugin({
    id: 'ruff',
    name: 'Ruff',
    publisher: 'Astral',
    category: 'Formatters',
    icon: 'bolt',
    description: 'An extremely fast Python linter and formatter.',
    commands: [
      command('format', 'Format this file', 'python -m ruff format "{file}"', 'format'),
      command('fix', 'Fix this file', 'python -m ruff check --fix "{file}"', 'lint'),
      command('install', 'Install Ruff', 'python -m pip install ruff', 'other'),
    ],
    onSave: 'format',
  }),
  plugin({
    id: 'black',
    name: 'Black',
    publisher: 'PSF',
    category: 'Formatters',
    icon: 'sparkle',
    description: 'The uncompromising Python code formatter.',
    commands: [
      command('format', 'Format this file', 'python -m black "{file}"', 'format'),
      command('install', 'Install Black', 'python -m pip install black', 'other'),
    ],
    onSave: 'format',
  }),
  plugin({
    id: 'pytest',
    name: 'pytest',
    publisher: 'pytest-dev',
    category: 'Testing',
    icon: 'flask',
    description: 'Runs Python tests: everything, or just the file you are in.',
    commands: [
      command('all', 'Run all tests', 'python -m pytest -q', 'test'),
      command('file', 'Test this file', 'python -m pytest -q "{file}"', 'test'),
    ],
    aiRules: 'Write tests with pytest; put them under tests/.',
  }),
  plugin({
    id: 'vitest',
    name: 'Vitest',
    publisher: 'Vitest',
    category: 'Testing',
    icon: 'flask',
    description: 'Fast unit tests for JavaScript and TypeScript projects.',
    commands: [
      command('all', 'Run all tests', 'npx --yes vitest run', 'test'),
      command('file', 'Test this file', 'npx --yes vitest run "{file}"', 'test'),
    ],
  }),
  plugin({
    id: 'jest',
    name: 'Jest',
    publisher: 'OpenJS',
    category: 'Testing',
    icon: 'flask',
    description: 'Runs Jest test suites.',
    commands: [
      command('all', 'Run all tests', 'npx --yes jest', 'test'),
      command('file', 'Test this file', 'npx --yes jest "{file}"', 'test'),
    ],
  }),
  plugin({
    id: 'rust',
    name: 'Rust tools',
    publisher: 'Rust project',
    category: 'Languages',
    icon: 'gear',
    description: 'cargo fmt, clippy and tests.',
    commands: [
      command('fmt', 'Format (cargo fmt)', 'cargo fmt', 'format'),
      command('clippy', 'Lint (clippy)', 'cargo clippy', 'lint'),
      command('test', 'Run tests', 'cargo test', 'test'),
    ],
  }),
  plugin({
    id: 'go',
    name: 'Go tools',
    publisher: 'Go project',
    category: 'Languages',
    icon: 'gear',
    description: 'gofmt, go vet and tests.',
    commands: [
      command('fmt', 'Format this file', 'gofmt -w "{file}"', 'format'),
      command('vet', 'Vet', 'go vet ./...', 'lint'),
      command('test', 'Run tests', 'go test ./...', 'test'),
    ],
    onSave: 'fmt',
  }),
  plugin({
    id: 'git-sync',
    name: 'Git sync',
    publisher: 'Velmora',
    category: 'Git',
    icon: 'branch',
    description: 'Pull, push and see recent history without leaving the editor.',
    commands: [
      command('pull', 'Pull', 'git pull', 'other'),
      command('push', 'Push', 'git push', 'other'),
      command('log', 'Recent history', 'git log --oneline -n 20', 'other'),
    ],
    defaultOn: true,
  }),
  plugin({
    id: 'docker',
    name: 'Docker',
    publisher: 'Docker',
    category: 'Deploy',
    icon: 'box',
    description: 'Start and stop the project’s containers with Compose.',
    commands: [
      command('up', 'Start containers', 'docker compose up -d', 'run'),
      command('down', 'Stop containers', 'docker compose down', 'other'),
      command('ps', 'Show containers', 'docker compose ps', 'other'),
    ],
  }),
  plugin({
    id: 'vercel',
    name: 'Vercel',
    publisher: 'Vercel',
    category: 'Deploy',
    icon: 'globe',
    description: 'Deploy the open project to a Vercel preview, or to production.',
    commands: [
      command('preview', 'Deploy a preview', 'npx --yes vercel', 'run'),
      command('prod', 'Deploy to production', 'npx --yes vercel --prod', 'run'),
    ],
  }),
  plugin({
    id: 'live-server',
    name: 'Live preview',
    publisher: 'Velmora',
    category: 'Tools',
    icon: 'globe',
    description: 'Serves the folder on localhost so you can open it in your browser.',
    commands: [command('serve', 'Serve this folder', 'npx --yes serve -l tcp://127.0.0.1:3000 .', 'run')],
  }),
  plugin({
    id: 'theme-midnight',
    name: 'Midnight',
    publisher: 'Velmora',
    category: 'Themes',
    icon: 'moon',
    description: 'A deep blue-black editor theme with soft neon accents.',
    theme: 'midnight',
  }),
  plugin({
    id: 'theme-ember',
    name: 'Ember',
    publisher: 'Velmora',
    category: 'Themes',
    icon: 'flame',
    description: 'Warm charcoal with amber and rose highlights.',
    theme: 'ember',
  }),
  plugin({
    id: 'theme-paper',
    name: 'Paper',
    publisher: 'Velmora',
    category: 'Themes',
    icon: 'sun',
    description: 'A calm light theme for daytime.',
    theme: 'paper',
  }),
  plugin({
    id: 'ai-tests-first',
    name: 'Tests first',
    publisher: 'Velmora',
    category: 'AI',
    icon: 'flask',
    description: 'The AI writes or updates a test for every change it makes, and runs it.',
    aiRules:
      'For every change, add or update a test that covers it, run the tests, and fix failures before finishing.',
  }),
  plugin({
    id: 'ai-explain',
    name: 'Explain as you go',
    publisher: 'Velmora',
    category: 'AI',
    icon: 'spark',
    description: 'The AI explains each change in plain words for someone learning.',
    aiRules: 'Explain each change in plain, beginner-friendly words: what changed and why.',
  }),
  plugin({
    id: 'ai-secure',
    name: 'Security review',
    publisher: 'Velmora',
    category: 'AI',
    icon: 'lock',
    description: 'The AI checks its changes for injection, secrets and unsafe input handling.',
    aiRules:
      'Review every change for security problems (injection, secrets in code, unsafe deserialisation, missing input validation) and fix them.',
  }),
]

type Extras = Pick<BuiltInPlugin, 'commands' | 'onSave' | 'theme' | 'aiRules' | 'defaultOn'>

function plugin(about: Omit<CodePlugin, keyof Extras> & Partial<Extras>): BuiltInPlugin {
  return { commands: [], onSave: null, theme: null, aiRules: null, ...about }
}

function command(
  id: string,
  title: string,
  line: string,
  kind: NonNullable<PluginCommand['kind']>,
): PluginCommand {
  return { id, title, command: line, kind }
}
