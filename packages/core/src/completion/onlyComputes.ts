/**
 * Whether a small program of the agent's only reads and computes: everything that it calls is known to do no more. What
 * isn't known may change something.
 */
export function onlyComputes(code: string): boolean {
  const own = [...code.matchAll(/\b(?:def|function|const|let)\s+(\w+)/g)].map(([, name = '']) => name)
  const calls = [...code.matchAll(/\b(\w+)\s*\(/g)].map(([, name = '']) => name)
  const isKnown = calls.every(name => HARMLESS.has(name) || own.includes(name))
  return isKnown && !(calls.includes('open') && WRITING_MODES.some(mode => mode.test(code)))
}

/** How a file is opened to write it, or in a way that only shows when the code runs. */
const WRITING_MODES: readonly RegExp[] = [
  /(?:,|\.open\s*\()\s*(?:mode\s*=\s*)?(['"])[rbt]{0,2}[wax+][bt+]{0,2}\1/,
  /\bmode\s*=\s*\w/,
  /\bopen\s*\((?:[^(),]|\([^()]{0,200}\)){1,200},\s*\w+\s*[,)]/,
]

const HARMLESS: ReadonlySet<string> = new Set(
  `if elif for while and or not in is return except lambda with as switch catch
  print len sum min max sorted range enumerate zip map filter list dict set tuple str int float bool round abs any all
  reversed isinstance type repr next iter ord chr format join split splitlines strip lstrip rstrip lower upper title
  startswith endswith find index count items keys values get append extend add sort most_common Counter defaultdict
  open read readline readlines reader DictReader load loads listdir scandir walk exists isfile isdir getsize getmtime
  stat basename dirname splitext abspath expanduser glob iglob rglob iterdir Path read_text read_bytes is_file is_dir
  datetime date now today strftime strptime fromtimestamp fromisoformat timedelta total_seconds isoformat
  match search findall finditer compile group groups sqrt mean median stdev fsum ceil floor log Decimal Fraction
  require parse stringify readFileSync readdirSync statSync lstatSync existsSync reduce forEach some every trim
  toFixed toString toLocaleString slice includes indexOf test Number String Date Math`.split(/\s+/),
)
