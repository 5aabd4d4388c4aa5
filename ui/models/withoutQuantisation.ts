/** "Qwen3 8B" for "Qwen3 8B Q4_K_M". */
export function withoutQuantisation(label: string): string {
  return label.replace(/\s+(?:Q\d\w*|MXFP4)$/i, '')
}
