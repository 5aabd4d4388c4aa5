import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { classifyCommand, classifyTerminal } from './classifyCommand.ts'

it.each([
  ['git status', 'execute', false],
  ['Git.EXE push', 'publish', true],
  ['git push origin --force', 'delete', true],
  ['git -C /papers -c user.name=a --no-pager push', 'publish', true],
  ['git --shallow-file x push', 'publish', true],
  ['git lfs push origin main', 'publish', true],
  ['git -C push status', 'execute', false],
  ['git reset --hard', 'delete', true],
  ['git restore .', 'delete', true],
  ['git restore --staged .', 'execute', false],
  ['git checkout -- .', 'delete', true],
  ['git checkout HEAD~1 src', 'delete', true],
  ['git checkout main', 'execute', false],
  ['git checkout -b new origin/main', 'execute', false],
  ['git switch -f main', 'delete', true],
  ['git stash clear', 'delete', true],
  ['git stash -m clear', 'execute', false],
  ['git push origin :old', 'delete', true],
  ['git rm -rf src', 'delete', true],
  ['git clean -n', 'execute', false],
  ['git branch -d old', 'execute', false],
  ['npm publish', 'publish', true],
  ['npm ci', 'install', true],
  ['python -m PIP install x', 'install', true],
  ['py -3 -m pip --quiet install x', 'install', true],
  ['python -Impip --proxy http://proxy.example install x', 'install', true],
  ['python -m pip list', 'execute', false],
  ['python setup.py install', 'execute', false],
  ['py -c pass', 'execute', true],
  ['node script.js -e', 'execute', true],
  ['node -c script.js', 'execute', false],
  ['node -pe 1', 'execute', true],
  ['node --eval=1', 'execute', true],
  ['node --import=data:text/javascript,1', 'execute', true],
  ['python -Ic pass', 'execute', true],
  ['python -cpass', 'execute', true],
  ['python --check script.py', 'execute', false],
  ['git -C x -c alias.x=!ls x', 'communicate', true],
  ['git subtree push -P lib origin main', 'communicate', true],
  ['git remote add origin https://shop.example/me', 'execute', false],
  ['git commit -c HEAD', 'execute', false],
  ['PowerShell', 'system', true],
])('%s: %s', (line, actionClass, consequential) => {
  const [program = '', ...args] = line.split(' ')
  expect(classifyCommand(program, args, '/none')).toEqual({ class: actionClass, consequential })
})

it('takes a word for a file that is there, which git would put back', () => {
  const cwd = temporaryFolder()
  writeFileSync(join(cwd, 'main'), '')
  expect(classifyCommand('git', ['checkout', 'main'], cwd).class).toBe('delete')
  expect(classifyCommand('git', ['checkout', 'other'], cwd).class).toBe('execute')
})

it('shows no part of a secret at the end of what it shows of a command', () => {
  const token = `ghp_${'abcdef'.repeat(6)}`
  const args = ['clone', '-o', 'x'.repeat(115), `https://${token}@git.example`]
  expect(classifyTerminal({ program: 'git', args, cwd: '/' }).summary).not.toContain('ghp_')
})

it('names the program, the folder and the whole command', () => {
  const long = 'x'.repeat(200)
  expect(classifyTerminal({ program: 'Node.exe', args: ['a b', long], cwd: '/papers/../b' })).toEqual({
    class: 'execute',
    summary: `Run "Node.exe 'a b' ${'x'.repeat(145)}…" in /b`,
    targets: [
      { kind: 'command', value: 'node' },
      { kind: 'path', value: '/b' },
      { kind: 'text', value: `Node.exe 'a b' ${long}` },
    ],
    consequential: true,
    reversible: false,
    inEachRun: [`Run Node.exe 'a b' ${long} in /b`],
    needsForeground: false,
  })
})

it.each([
  ['git status', true],
  ['git -C x diff --stat', true],
  ['git branch -a', true],
  ['python3 --version', true],
  ['git remote -v', true],
  ['git commit -m x', true],
  ['git switch main', true],
  ['git stash', true],
  ['git stash pop', false],
  ['git fetch --upload-pack=ls', false],
  ['git checkout -- a.txt', false],
  ['git branch -m old new', false],
  ['git diff --output=a.txt', false],
  ['git grep -nOless word', false],
  ['git -c alias.x=!ls status', false],
  ['node script.js', false],
])('%s can be undone: %s', (line, reversible) => {
  const [program, ...args] = line.split(' ')
  expect(classifyTerminal({ program, args, cwd: '/' }).reversible).toBe(reversible)
})

it('shows where each part of a command ends', () => {
  const args = ['-m', 'Fix it', 'it\'s "x"', '', 'C:\\a', 'a\nb', 'r"\\d"\n\'a\'\n']
  const { summary, targets } = classifyTerminal({ program: 'git', args, cwd: '/' })
  expect(summary).toContain(" 'a b' '''r")
  expect(targets[2]?.value).toBe(`git -m 'Fix it' "it's \\"x\\"" '' C:\\a 'a\nb' '''r"\\d"\n'a'\n'''`)
})

it.each([
  ['git status', true],
  ['git diff --stat main..topic/sails', true],
  ['git -C part show HEAD~1:a.txt', true],
  ['git branch -a', true],
  ['git --no-pager log', true],
  ['git config user.name', true],
  ['git config http.extraHeader', undefined],
  ['git grep -n ../up', true],
  ['git grep -n up ../a', undefined],
  ['git --version', true],
  ['node -v', true],
  ['python3 -V', true],
  ['python3 -v', undefined],
  ['node --version a.js', undefined],
  ['git rev-parse --abbrev-ref HEAD', true],
  ['git rev-list --count HEAD', true],
  ['git shortlog -sn HEAD', true],
  ['git describe --tags', true],
  ['git reflog', true],
  ['git cat-file -p HEAD', true],
  ['git describe --dirty', undefined],
  ['git reflog expire', undefined],
  ['git cat-file --textconv HEAD:a.txt', undefined],
  ['git branch new', undefined],
  ['git diff a.txt ../diary.txt', undefined],
  ['git diff /diary.txt a.txt', undefined],
  ['git log --output=a', undefined],
  ['git -c core.pager=ls log', undefined],
  ['git add .', undefined],
  ['node status', undefined],
])('%s only looks: %s', (line, onlyLooks) => {
  const [program, ...args] = line.split(' ')
  expect(classifyTerminal({ program, args, cwd: '/boats' }).onlyLooks).toBe(onlyLooks)
})
