import { memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { ErrorNote, StatusDot, singlePress } from '../../kit/index.ts'
import { appStore, useAppStore } from '../../store/useAppStore.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { cleanTitle, type StatusInfo, systemName } from '../../text/index.ts'
import type { Go } from '../routes.ts'
import { MAIN_ID } from '../useArrival.ts'

interface BannersProps {
  readonly go: Go
  /** Why the stop shortcut stopped nothing. */
  readonly failure: string | null
}

/** What the user should know whichever view shows, each with what can be done about it. */
export const Banners = memo(function Banners({ go, failure }: BannersProps) {
  const { updates, settings, automationEnabled, foregroundOwnerId, tasks, info } = useAppStore()
  const [postponed, setPostponed] = useState<string | null>(null)
  // One banner's slow request must not hold up another's "Stop".
  const { error, attempt } = useAttempt()

  const ready = updates?.state.phase === 'ready' && updates.canInstall ? updates.state.version : undefined
  const offered = ready === postponed ? undefined : ready
  const notice = updates?.notice
  const trayNoticeMissed = settings?.backgroundNoticeMissed === true
  const damaged = settings?.damagedDatabase
  const quiet =
    !offered && !notice && !trayNoticeMissed && !damaged && automationEnabled && !foregroundOwnerId
  if (quiet && !failure) return null

  const owner = tasks.find(task => task.id === foregroundOwnerId)
  const install = () => attempt(async () => appStore.setUpdates(await velmora.installUpdate()))
  const dismissNotice = () => attempt(async () => appStore.setUpdates(await velmora.dismissUpdateNotice()))
  const dismissTrayNotice = () =>
    attempt(async () => appStore.setSettings(await velmora.updateSettings({ backgroundNoticeMissed: false })))
  const dismissDamage = () =>
    attempt(async () => appStore.setSettings(await velmora.updateSettings({ damagedDatabase: null })))
  return (
    <section className="banners" aria-label="Notices" {...singlePress}>
      {offered && (
        <Banner
          lamp={{ tone: 'ok', lit: true }}
          actions={[
            { label: 'Restart and update', run: install },
            { label: 'Later', run: () => setPostponed(offered) },
          ]}
        >
          <strong>Velmora {offered} is ready.</strong> It is downloaded and verified. Restarting takes a few
          seconds and keeps everything.
        </Banner>
      )}
      {notice?.kind === 'updated' && (
        <Banner lamp={{ tone: 'ok', lit: true }} actions={[{ label: 'Got it', run: dismissNotice }]}>
          <strong>Velmora was updated to {notice.to}.</strong> Your tasks, settings, keys and models were
          kept.
        </Banner>
      )}
      {notice?.kind === 'not_installed' && (
        <Banner
          lamp={{ tone: 'attention', lit: true }}
          actions={[
            { label: 'Updates', run: () => go({ view: 'settings', section: 'updates' }) },
            { label: 'Got it', run: dismissNotice },
          ]}
        >
          <strong>The update to {notice.to} did not install.</strong> Velmora {notice.from} is unchanged.
          {notice.canRetry && ' The verified download is kept, so you can try again.'}
        </Banner>
      )}
      {damaged && (
        <Banner lamp={{ tone: 'attention', lit: true }} actions={[{ label: 'Got it', run: dismissDamage }]}>
          <strong>Velmora’s database was damaged</strong> and has been repaired.{' '}
          {damaged.lost.length > 0
            ? `This could not be read any more: ${new Intl.ListFormat('en').format(damaged.lost)}. Look through your settings before you turn automation on.`
            : 'Nothing was lost.'}{' '}
          The damaged file is kept: {damaged.file}
        </Banner>
      )}
      {trayNoticeMissed && (
        <Banner lamp={{ tone: 'idle' }} actions={[{ label: 'Got it', run: dismissTrayNotice }]}>
          <strong>Velmora kept running in the tray</strong> while its window was closed.{' '}
          {systemName(info) === 'Windows' ? 'Windows' : 'Your system'} could not show its notice, so
          notifications may be off for Velmora.
        </Banner>
      )}
      {!automationEnabled && (
        <Banner
          lamp={{ tone: 'attention', lit: true }}
          actions={[{ label: 'Turn on', run: () => attempt(() => velmora.setAutomationEnabled(true)) }]}
        >
          <strong>Automation is off</strong> — nothing will run until you turn it back on.
        </Banner>
      )}
      {foregroundOwnerId && (
        <Banner
          lamp={{ tone: 'live', lit: true, pulse: true }}
          actions={[
            { label: 'Stop', danger: true, run: () => attempt(() => velmora.pauseTask(foregroundOwnerId)) },
          ]}
        >
          <strong>Velmora is using your mouse and keyboard</strong>
          {owner && (
            <>
              {' — '}
              <button type="button" className="link" onClick={() => go({ view: 'task', taskId: owner.id })}>
                {cleanTitle(owner.title)}
              </button>
            </>
          )}
        </Banner>
      )}
      <ErrorNote error={error ?? failure} />
    </section>
  )
})

interface BannerAction {
  readonly label: string
  readonly danger?: boolean
  readonly run: () => void
}

interface BannerProps {
  readonly lamp: Omit<StatusInfo, 'label'>
  readonly children: ReactNode
  /** What to do first; the others stand back. */
  readonly actions: readonly BannerAction[]
}

function Banner({ lamp, children, actions }: BannerProps) {
  const banner = useRef<HTMLDivElement>(null)
  // It mostly goes by its own button. The view takes the focus, since a second press must not hit another banner.
  useLayoutEffect(
    () => () => {
      const gone = banner.current
      if (gone?.contains(document.activeElement))
        document.getElementById(MAIN_ID)?.focus({ preventScroll: true })
    },
    [],
  )
  return (
    <div ref={banner} className="banner" data-tone={lamp.tone} role="status">
      <StatusDot {...lamp} />
      <p>{children}</p>
      {actions.map(({ label, danger, run }, index) => (
        <button
          key={label}
          type="button"
          className={`button small ${danger ? 'danger' : index > 0 ? 'quiet' : ''}`}
          onClick={run}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
