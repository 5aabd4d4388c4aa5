import type { ReactNode } from 'react'
import { settingsRoute } from '../manage/settings/settingsSections.ts'
import { ADD_KEY } from '../store/ownKey.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { whyNoModel } from './modelOffer.ts'

interface GetModelProps {
  readonly className: string
  /** What it says where models can run. */
  readonly children: ReactNode
}

/** The way to a model from another page: to the store, or to the user's own key where no model can run. */
export function GetModel({ className, children }: GetModelProps) {
  const ai = useAppValue('ai')
  const needsKey = ai !== null && whyNoModel(ai) !== null
  const go = () => appStore.go(needsKey ? settingsRoute('model') : { view: 'models' })
  return (
    <button type="button" className={className} onClick={go}>
      {needsKey ? ADD_KEY : children}
    </button>
  )
}
