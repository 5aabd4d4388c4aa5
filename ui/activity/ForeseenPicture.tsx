import { Picture } from '../kit/index.ts'
import { useReload } from '../store/useReload.ts'

/** What the page looks like that a step would act on; nothing for the steps that act on none. */
export function ForeseenPicture({ toolCallId }: { readonly toolCallId: string }) {
  const source = useReload(() => velmora.foreseenPicture(toolCallId)).value
  return source && <Picture source={source} what="page" description="The page that this would be done on" />
}
