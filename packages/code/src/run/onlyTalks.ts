const SCRIPTS: Readonly<Record<string, string>> = {
  python: 'a file, as in “python3 main.py”, or a line, as in “python3 -c "print(1 + 1)"”',
  node: 'a file, as in “node main.js”, or a line, as in “node -p "1 + 1"”',
  sqlite3: 'the question with the file, as in “sqlite3 shop.db "SELECT 1"”',
}

/** What to tell of a command that would do nothing but wait for its user to talk with it, which needs a real terminal. */
export function onlyTalks(command: string): string | undefined {
  const [, name = '', data = ''] =
    /^\s*(python|node|sqlite3)[\d.]*(?:\.exe)?((?:\s+[^\s\-"'|<>&;]+)?)\s*$/.exec(command) ?? []
  const script = SCRIPTS[name]
  // Only here a word behind the name is no script.
  if (!script || (data && name !== 'sqlite3')) return undefined
  return `${command.trim()} waits for somebody to talk with, which only a terminal of your system can do. Here, give it ${script}.`
}
