import { accountSite } from '../account/accountSite.ts'
import { NoAccounts } from '../account/NoAccounts.tsx'
import { ErrorNote, Mark, singlePress, takeFocus } from '../kit/index.ts'
import { modelOffer, whyNoModel } from '../models/modelOffer.ts'
import { useAppValue } from '../store/useAppStore.ts'

/** What Velmora is, before anything has to be decided. */
export function IntroStep({ error, onNext }: { readonly error: string | null; readonly onNext: () => void }) {
  const ai = useAppValue('ai')
  const account = useAppValue('account')
  const site = accountSite(account)
  const ownModel = ai?.models.find(({ builtIn }) => builtIn)
  return (
    <section className="welcome-step" data-step="welcome" {...singlePress}>
      <Mark state="idle" size={112} />
      <h1 ref={takeFocus} tabIndex={-1}>
        Your devices. Your models.
        <br />
        One connected AI.
      </h1>
      <p className="lede">
        {site
          ? 'Velmora runs AI models on the computers you own and lets your phone and your other devices use them. It can also do tasks'
          : 'Velmora does tasks'}{' '}
        on this computer — with your permission, where you can watch it, and within limits you set.
      </p>
      <ol aria-label="How it works">
        {ownModel?.variants.some(({ available }) => available) ? (
          <li>
            <strong>Velmora’s own model comes with it.</strong> It downloads by itself and runs on this
            computer; add others in Models.
          </li>
        ) : ai && whyNoModel(ai) ? (
          <li>
            <strong>Add your own Anthropic key.</strong> It brings Claude to your tasks, and is kept on this
            computer.
          </li>
        ) : !ai?.recommendation ? (
          // Nobody knows yet what this computer can run.
          <li>
            <strong>Choose your AI.</strong> It reads what you ask and works out every step.
          </li>
        ) : !modelOffer(ai) ? (
          <li>
            <strong>Choose your model.</strong> Use your own Anthropic key, or a model that runs on this
            computer.
          </li>
        ) : (
          <li>
            <strong>Get a free model.</strong> It suits this computer and runs on it; add others in Models.
          </li>
        )}
        {site ? (
          <>
            <li>
              <strong>Sign in,</strong> so your phone and other computers can reach it through {site}.
            </li>
            <li>
              <strong>Use it anywhere:</strong> the web app, this app, or any OpenAI-compatible client.
            </li>
          </>
        ) : (
          <li>
            <strong>Say what you want</strong> in your own words, and see each step as it happens.
          </li>
        )}
      </ol>
      {account && !site && <NoAccounts />}
      <ErrorNote error={error} />
      <button type="button" className="button large primary" data-step-action onClick={onNext}>
        Get started
      </button>
    </section>
  )
}
