import './featured.css'
import { useAppValue } from '../store/useAppStore.ts'
import { GetModel } from './GetModel.tsx'

/** In place of the store, which would only lead to refusals. */
export function NoModels({ why }: { readonly why: string }) {
  const hasKey = useAppValue('apiKey')?.set === true
  return (
    <div className="models">
      <section className="featured">
        <div>
          <p className="kicker">Models</p>
          <h1>No model can run on this computer</h1>
          <p className="lede">
            {why} Tasks, the council and the code workspace work with your own Anthropic key.
          </p>
          {!hasKey && (
            <div className="actions">
              <GetModel className="button primary">Open Models</GetModel>
            </div>
          )}
        </div>
      </section>
    </div>
  )
}
