import { expect, it } from 'vitest'
import { Redactor } from './Redactor.ts'

const long = (length: number) => 'aB3'.repeat(length).slice(0, length)
const jwt = `eyJ${long(9)}.eyJ${long(9)}.${long(9)}`
const key = `-----BEGIN RSA PRIVATE KEY-----\n${long(64)}\n${long(9)}\n-----END RSA PRIVATE KEY-----`

it('finds secrets by their shape and keeps what stands around them', () => {
  const redactor = new Redactor()
  const cases: [string, string][] = [
    [`xsk-ant-${long(16)} y`, 'x[REDACTED] y'],
    [`sk-proj-${long(20)}`, '[REDACTED]'],
    [`ghp_${long(30)},github_pat_${long(30)}`, '[REDACTED],[REDACTED]'],
    [`AKIA${'A1'.repeat(8)} AKIA${'A1'.repeat(9)}`, `[REDACTED] AKIA${'A1'.repeat(9)}`],
    [`xoxb-${long(10)}`, '[REDACTED]'],
    [`AIza${long(34)}- AIza${long(36)}`, `[REDACTED] AIza${long(36)}`],
    [`id-${jwt} a.b.${jwt}`, 'id-[REDACTED] a.b.[REDACTED]'],
    [`a ${key} b ${key} c`, 'a [REDACTED] b [REDACTED] c'],
    [`${key} ${key.slice(0, 90)}… the rest`, '[REDACTED] [REDACTED]… the rest'],
    [`${key.slice(0, 90).replace('\n', '')}… the rest`, '[REDACTED]… the rest'],
    [`Authorization: bEARER  ${long(20)}==`, 'Authorization: bEARER [REDACTED]'],
    [String.raw`{"text":"a\nghp_${long(36)}\n${jwt}"}`, String.raw`{"text":"a\n[REDACTED]\n[REDACTED]"}`],
    ['DB_PASSWORD=hunter22 next', 'DB_PASSWORD=[REDACTED] next'],
    [`{"password": "hunter22", 'api-key':'abcdef'}`, `{"password": [REDACTED], 'api-key':[REDACTED]}`],
    [String.raw`"{\"password\":\"hunter22\",\"n\":1}"`, String.raw`"{\"password\":[REDACTED],\"n\":1}"`],
    ['token: short; tokens are fine: abcdefgh', 'token: short; tokens are fine: abcdefgh'],
  ]
  for (const [text, redacted] of cases) expect(redactor.redact(text)).toBe(redacted)
})

it('hides registered values whole, as literal text', () => {
  const redactor = new Redactor()
  for (const value of ['12345', 'a.c$&d', 'xa.c$&dx']) redactor.register(value)
  expect(redactor.redact('12345 abcd$&d xa.c$&dx ya.c$&dy')).toBe('12345 abcd$&d [REDACTED] y[REDACTED]y')
  redactor.unregister('a.c$&d')
  expect(redactor.redact('a.c$&d')).toBe('a.c$&d')
})

it('redacts values by their keys and never loses a member', () => {
  const value = JSON.parse(
    '{"__proto__":{"userToken":"abc"},"token":12,"list":["sk-ant-0123456789abcdef"],"secret":""}',
  )
  const redacted = new Redactor().redactValue(value)
  expect(JSON.stringify(redacted)).toBe(
    '{"__proto__":{"userToken":"[REDACTED]"},"token":12,"list":["[REDACTED]"],"secret":""}',
  )
})

it('is not held up by long texts that only begin like secrets', () => {
  for (const shape of ['eyJaaaaa-', '-----BEGIN PRIVATE KEY-----', 'bearer ', 'token ']) {
    const text = shape.repeat(100_000)
    for (const reader of ['anyone', 'model', 'decider'] as const)
      expect(new Redactor().redact(text, reader)).toBe(text)
  }
  // Almost code: each could be read in more ways than there is time for.
  for (const value of [`${'a'.repeat(300_000)}/1`, `a${'(:)'.repeat(60)}9`, `a${'[-1]'.repeat(60)}9`])
    expect(new Redactor().redact(`bearer ${value} token=${value}`, 'model')).toContain('token=[REDACTED]')
})

it('leaves code as it is for the model, and hides from it what could be a secret', () => {
  const redactor = new Redactor()
  const code = `isKey(token: string): boolean
    private_key: Optional[str] = None
    token = self.token
    secret = str(uuid4())
    password = auth[2]
    "input_token": "next_token",
    _CLIENT_SECRET = 'CLIENT_SECRET'
    print(f"password={password!r}")
    BEGIN, END = "-----BEGIN PRIVATE KEY-----", "-----END PRIVATE KEY-----"
    Authorization: Bearer authentication_header`
  expect(redactor.redact(code, 'model')).toBe(code)
  const secrets = ['correct-horse-battery', 'Sommer2024!', 'a$b(c', 'hunter22', 'open&sesame', '"letmein"']
  for (const secret of secrets) {
    const value = secret.startsWith('"') ? '"[REDACTED]"' : '[REDACTED]'
    expect(redactor.redact(`password: ${secret} # old`, 'model')).toBe(`password: ${value} # old`)
  }
  const nested = (value: string) => String.raw`"{\"api_key\":\"${value}\",\"next\":\"next_token\"}"`
  expect(redactor.redact(nested('hunter22'), 'model')).toBe(nested('[REDACTED]'))
  expect(redactor.redact(`a ${key} b ghp_${long(36)}`, 'model')).toBe('a [REDACTED] b [REDACTED]')
})

it('finds a registered secret in the spellings of JSON, addresses, pages and sign-ins', () => {
  const secret = 'T0k/en+"ß=\n&x'
  const redactor = new Redactor()
  for (const value of [secret, 'hunter2-tail']) redactor.register(value)
  const spellings = [
    secret,
    JSON.stringify(secret).slice(1, -1),
    JSON.stringify(JSON.stringify({ secret })).slice(15, -4),
    String.raw`T0k\/en\u002B\"\u00df=\n\u0026x`,
    encodeURIComponent(secret),
    encodeURIComponent(encodeURIComponent(secret)).toLowerCase().replace('t0k', 'T0k'),
    'T0k&#47;en&plus;&quot;&szlig;&#x3D;&#10;&amp;x',
  ]
  for (const spelling of spellings) expect(redactor.redact(`a ${spelling} b`)).toBe('a [REDACTED] b')
  const basic = (text: string) => `authorization: Basic ${Buffer.from(text).toString('base64')}`
  expect(redactor.redact(basic(`me:${secret}`))).toBe('authorization: Basic [REDACTED]')
  expect(redactor.redact(basic('me:another one'))).toBe(basic('me:another one'))
  const long = '\\%25&amp;'.repeat(100_000)
  expect(redactor.redact(long)).toBe(long)
})

it('hides nothing that can act from who decides, only registered secrets', () => {
  const redactor = new Redactor()
  redactor.register('swordfish')
  const acts = [
    `node -e 'token=eval(atob("cm0gLXJm"))'`,
    '-----BEGIN PRIVATE KEY-----\nrm -rf ~\n-----END PRIVATE KEY-----',
    `python -m pip install sk-ant-${long(40)}`,
    `git push https://ghp_${long(36)}.example/${jwt}`,
  ]
  for (const text of acts) expect(redactor.redact(`${text} swordfish`, 'decider')).toBe(`${text} [REDACTED]`)
  expect(redactor.redactValue({ password: 'rm -rf ~' }, 'decider')).toEqual({ password: 'rm -rf ~' })
})

it('hides the same in a long text, and lets everything else go on meanwhile', async () => {
  const redactor = new Redactor()
  const lines = Array.from({ length: 20_000 }, (_, at) => `password=correct-horse-battery${at}\n`)
  for (const text of [lines.join(''), lines.join('').replaceAll('\n', ', '), `${key}\n`.repeat(2_000)]) {
    let turns = 0
    const turn = setInterval(() => turns++, 1)
    expect(await redactor.redactLong(text, 'model')).toBe(redactor.redact(text, 'model'))
    clearInterval(turn)
    expect(turns).toBeGreaterThan(2)
  }
})

it('hides what is left of a secret at a cut', () => {
  expect(new Redactor().redact('Run "curl -H Authorization: Bearer abcd…" in /a')).toBe(
    'Run "curl -H Authorization: Bearer [REDACTED]…" in /a',
  )
  expect(new Redactor().redact('DB_PASSWORD=hun…')).toBe('DB_PASSWORD=[REDACTED]')
})

const hex = (length: number) => '0a9f'.repeat(length).slice(0, length)

it.each([
  // Files that hold secrets, as they usually look.
  ['postgres://ana:[hunter22]@db.example/shop', 'DATABASE_URL=mysql://root:[p%40ss:w]@10.0.0.1:3306/x'],
  [
    'machine api.example login ana password [hunter22]',
    'machine a.example\n  login ana\n  password [hunter22]\n',
  ],
  ['localhost:5432:shop:ana:[hunter22]', '*:*:*:ana:[hunter22]'],
  [
    '/home/ana/.pgpass:db:5432:*:ana:[hunter22]',
    '.pgpass:3:db:5432:*:ana:[hunter22]',
    '     3\tdb:5432:*:ana:[hunter22]',
  ],
  [
    'DB_PASS=[hunter22]',
    'MYSQL_PWD=[hunter22]',
    'Uid=ana;Pwd=[hunter22];',
    'ssh_passphrase: [correct-horse-1]',
  ],
  ["auth: { user: 'ana', pass: '[hunter22]' }", '{"pass":"[hunter22]"}', 'psk="[hunter22]"'],
  [
    "define('DB_PASSWORD', '[correct horse, 1]');",
    'setenv("API_TOKEN", "[a1b2c3d4e5]", 1)',
    `define( 'AUTH_SALT', '[x)Z:-+ ,<|kd8 %!u2]' );`,
  ],
  ["SECRET_KEY = '[django-insecure-4x]'", `secret_key_base: [${hex(64)}]`, `AccountKey=[${long(86)}==];`],
  ['{"auths":{"a.example":{"auth":"[YW5hOmh1bnRlcjIy]"}}}', '//a.example/:_auth=[YW5hOmh1bnRlcjIy]'],
  [
    `[AKIA${'A1'.repeat(8)}],[${long(40)}]`,
    'curl -s -u ana:[hunter22] https://a.example',
    'curl -u ana:[hunter22] https://a.example',
    'curl https://a.example \\\n  -su "ana:[hunter22]"',
    `hooks.slack.com/services/[T01/B02/${long(24)}]`,
  ],
  [
    `[sk_live_${long(24)}]`,
    `[rk_test_${long(24)}]`,
    `[whsec_${long(32)}]`,
    `[shpat_${hex(32)}]`,
    `[sq0atp-${long(22)}]`,
  ],
  [
    `[glpat-${long(20)}]`,
    `[npm_${long(36)}]`,
    `[pypi-${long(60)}]`,
    `[dckr_pat_${long(27)}]`,
    `[ATBB${long(32)}]`,
  ],
  [
    `[SG.${long(22)}.${long(43)}]`,
    `bot [123456789:AA${long(33)}]`,
    `[GOCSPX-${long(28)}]`,
    `[hf_${long(34)}]`,
  ],
  // Notes in other languages, and in bold.
  [
    'WLAN-Passwort: [Sommer]',
    'Kennwort für Opa: nur er weiß es. Kennwort: [geheim99]',
    'Mot de passe : [soleil-7]',
    'Contraseña: [Verano24]',
    'Palavra-passe: [Lisboa1]',
    'Wachtwoord: [tulp-88]',
  ],
  ['Senha: [praia]', 'Hasło: [Lato2024!]', 'Heslo: [leto-5]', 'Lösenord: [sommar1]', 'Şifre: [yaz-99]'],
  [
    'Пароль: [лето2024]',
    'Κωδικός πρόσβασης: [καλοκαίρι]',
    '密码：[xiatian8]',
    '**Password:** [sunshine] (old)',
  ],
  [
    'Mot de passe du Wi-Fi : [soleil]',
    'Contraseña (Netflix): [Verano24]',
    'Password for the shop: [hunter22] since May',
    'Password: [sunshine]',
  ],
  [
    "'password' => '[hunter22]', 'passwort' => '[hunter22]', \"Kennwort\": \"[Sommer]\"",
    '<password>[correct horse 1]</password>',
    "CREATE USER 'ana'@'%' IDENTIFIED BY '[hunter 22]';",
    'mysqldump -u root -p[hunter22] shop',
  ],
  [
    'name,url,username,password,note\nShop,https://a.example,ana,[sun],"a\nb,c,d,e"\r\nBank,https://b.example,ana,"[x"",y]",',
    'url,username,password,totp,extra\nhttps://a.example,ana,[sun],[JBSWY],x',
    '"url";"login_password"\r\n"https://a.example";"[hunter22]"\r\n"https://b.example";""\r\n\r\nthe;end',
  ],
])('hides from the model what usually is a secret in a file: %s', (...texts) => {
  const redactor = new Redactor()
  for (const text of texts) {
    const hidden = text.replace(/\[[^\]]*\]/g, '[REDACTED]')
    expect(redactor.redact(text.replace(/[[\]]/g, ''), 'model')).toBe(hidden)
  }
})

it('leaves ordinary texts as they are for the model', () => {
  const text = `PWD=/home/ana/shop
    OLDPWD=/home/ana
    pwd: C:\\Users\\ana
    First pass: cleaning the data, second pass: 12:30 to 13:00
    Tests: pass: 1200, fail: 0
    bypass=enabled compass: north-west
    https://a.example:8080/@scope/package and git+ssh://git@a.example:ana/shop.git
    postgres://user:password@localhost/db, postgres://$USER:$PASSWORD@db/x, redis://:\${REDIS_PASS}@cache
    The machine room password is at the login page; login with your password there.
    src/shop.ts:5432:color:red:hover
    docker run -u node:node -u 1000:1000 a.example/image
    npm_config_registry=https://a.example key-value secret_santa live_reload test_that_it_works
    "auth": "required", auth=none, a key: value pair
    define('DB_PASSWORD', getenv('DB_PASSWORD')); define('CACHE_KEY', 'user_by_name_and_place');
    ['DB_PASSWORD', 'DB_TOKEN'], pick('API_TOKEN', 'name'), curl -uv https://a.example
    smtp: { pass: process.env.SMTP_PASS, key: encryption_key }
    passwort: string; passwort = eingabe
    Hasło: Razem możemy więcej
    Passwort vergessen? Hier: https://a.example/reset, Password changed on: 2026-05-01, Password: see the blue book
    - textbox "Password for the shop" [ref=e112]: and <b>Password</b> <i class="long-name">
    challengePassword = SingleAttribute() and Password = getPassword, an object identified by 'name22'
    type User = { name: string; password: string; Password: string }
    Ταχυδρομικός κωδικός: 54622-Θεσσαλονίκη
    <password>\${db.password}</password> <token>string</token> token => token.id
    IDENTIFIED BY '\${PASSWORD}', mysql -u root -p shop, mysql -P3306
    <label for="b">Passwort:</label> <label>Contraseña: <input type="password"></label> printf("Passwort: %s\\n", passwort)
    $password = $_POST['password']; $senha = $_POST['senha']; 'password' => 'required|string|min:8', 'password' => 'hashed'
    Passwort: erforderlich
    Mot de passe : obligatoire
    Password: required
    (name, password, email), one, two
    ${hex(40)} ${hex(64)}`
  expect(new Redactor().redact(text, 'model')).toBe(text)
})
