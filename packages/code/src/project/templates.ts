import type { ProjectTemplate } from '../types/index.ts'

/** The first files of a new project, by their paths. Its name holds nothing that any of them would need escaped. */
export function templateFiles(template: ProjectTemplate, name: string): Readonly<Record<string, string>> {
  const hello = `console.log('Hello from ${name}')\n`
  switch (template) {
    case 'empty':
      return { 'README.md': `# ${name}\n` }
    case 'web':
      return { 'index.html': page(name), 'style.css': STYLE, 'app.js': hello }
    case 'node':
      return {
        'package.json': packageFile(name),
        'index.js': hello,
        'index.test.js': NODE_TEST,
        '.gitignore': 'node_modules/\n',
      }
    case 'python':
      return {
        'main.py': pythonProgram(name),
        'tests/test_main.py': PYTHON_TEST,
        '.gitignore': '.venv/\n__pycache__/\n',
      }
  }
}

function page(name: string): string {
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>${name}</title>
    <link rel="stylesheet" href="style.css">
  </head>
  <body>
    <main>
      <h1>${name}</h1>
      <p>Edit index.html, style.css and app.js — or ask Velmora to build something.</p>
    </main>
    <script src="app.js"></script>
  </body>
</html>
`
}

const STYLE = `:root {
  color-scheme: light dark;
  font-family: system-ui, sans-serif;
}

body {
  margin: 0;
  min-height: 100vh;
  display: grid;
  place-items: center;
}
`

function packageFile(name: string): string {
  const content = {
    name: name.toLowerCase().replace(/[^a-z0-9-]+/g, '-'),
    version: '0.1.0',
    type: 'module',
    scripts: { start: 'node index.js', test: 'node --test' },
  }
  return `${JSON.stringify(content, null, 2)}\n`
}

const NODE_TEST = `import assert from 'node:assert/strict'
import { test } from 'node:test'

test('adds', () => {
  assert.equal(1 + 1, 2)
})
`

function pythonProgram(name: string): string {
  return `def main() -> None:
    print("Hello from ${name}")


if __name__ == "__main__":
    main()
`
}

const PYTHON_TEST = `def test_adds():
    assert 1 + 1 == 2
`
