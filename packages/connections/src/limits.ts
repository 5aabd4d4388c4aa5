/** How much may be entered about a connection; texts are counted in characters. */
export const CONNECTION_LIMITS = {
  service: 60,
  /** Folders, websites or programs. */
  entries: 20,
  arguments: 30,
  argument: 500,
  tokenVariable: 60,
  variables: 20,
  variable: 1_000,
  headerName: 60,
  headerValue: 200,
  /** What the user does by hand. */
  steps: 2_000,
} as const

/** What the environment variable is called that brings a server its token. */
export const TOKEN_VARIABLE = /^[A-Z][A-Z0-9_]+$/
