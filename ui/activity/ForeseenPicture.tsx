import { Picture } from '../kit/index.ts'
import { useReload } from '../store/useReload.ts'

/** What the page looks like that a step would act on. Its place is kept until it comes. */
export function ForeseenPicture({ toolCallId }: { readonly toolCallId: string }) {
  const source = useReload(() => velmora.foreseenPicture(toolCallId)).value
  if (source === null) return <div className="picture" />
  return source && <Picture source={source} what="page" description="The page that this would be done on" />
}
