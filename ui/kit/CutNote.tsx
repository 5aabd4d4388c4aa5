/** Stands below an answer that ends in the middle. */
export function CutNote() {
  return <p className="hint">This answer reached its longest length, so its end is missing.</p>
}
