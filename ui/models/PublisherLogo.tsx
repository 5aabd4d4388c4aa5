import gemma from '@lobehub/icons-static-svg/icons/gemma.svg'
import ibm from '@lobehub/icons-static-svg/icons/ibm.svg'
import liquid from '@lobehub/icons-static-svg/icons/liquid.svg'
import mistral from '@lobehub/icons-static-svg/icons/mistral.svg'
import openai from '@lobehub/icons-static-svg/icons/openai.svg'
import qwen from '@lobehub/icons-static-svg/icons/qwen.svg'
import type { ModelView } from '../../src/shared/bridge/index.ts'
import { Mark } from '../kit/index.ts'
import { type Maker, makerKey, monogram } from './publisher.ts'

/** Marks of one colour, drawn in that of the text around them. The own model has the product's mark. */
const PUBLISHER_LOGOS: Readonly<Record<Exclude<Maker, 'velmora'>, string>> = {
  qwen,
  gemma,
  ibm,
  mistral,
  openai,
  liquid,
}

/** The tile that stands for a model's publisher, beside its name. */
export function PublisherLogo({ model, large }: { readonly model: ModelView; readonly large?: boolean }) {
  const maker = makerKey(model)
  return (
    <span className="logo" data-maker={maker ?? 'other'} data-large={large || undefined} aria-hidden>
      {maker === 'velmora' && <Mark state="idle" size={large ? 28 : 20} />}
      {maker === null && monogram(model)}
      {maker && maker !== 'velmora' && <i style={{ maskImage: `url("${PUBLISHER_LOGOS[maker]}")` }} />}
    </span>
  )
}
