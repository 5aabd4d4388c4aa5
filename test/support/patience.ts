/** How long the tests wait for what has to come. On a computer with other work, everything takes many times as long. */
export const PATIENCE = { timeout: 60_000, interval: 50 }
