import { useEffect, useState } from 'react'
import type { PluginView, ProjectTask, TaskKind } from '../../../src/shared/bridge/index.ts'
import { Icon, type IconName, singlePress } from '../../kit/index.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { nameOf } from '../files/paths.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'
import { runCommandFor } from './runCommandFor.ts'
import { runPluginCommand } from './runPluginCommand.ts'

interface Props {
  readonly api: WorkbenchApi
  readonly activePath: string | null
  readonly plugins: readonly PluginView[]
}

const TEST_REQUEST =
  'Run this project’s tests. If any fail, find the cause and fix them, then run them again until they pass.'

/** In the order in which they are shown. */
const RUN_GROUP_LABELS: Readonly<Record<TaskKind, string>> = {
  test: 'Tests',
  run: 'Run',
  dev: 'Dev servers',
  build: 'Build',
  lint: 'Check',
  script: 'Scripts',
}

const RUN_ICONS: Readonly<Record<TaskKind, IconName>> = {
  test: 'flask',
  run: 'play',
  dev: 'globe',
  build: 'box',
  lint: 'check',
  script: 'terminal',
}

/** Everything that can be run here: the open file, what the project offers, and the plug-ins' tests. */
export function RunPanel({ api, activePath, plugins }: Props) {
  const [tasks, setTasks] = useState<readonly ProjectTask[] | null>(null)
  const platform = useAppValue('info')?.platform ?? ''
  useEffect(() => {
    velmora.code('tasks').then(setTasks, () => setTasks([]))
  }, [])
  const command = activePath && runCommandFor(activePath, platform)
  const label = activePath && `Run ${nameOf(activePath)}`
  const pluginTests = plugins
    .filter(plugin => plugin.enabled)
    .flatMap(plugin =>
      plugin.commands.filter(({ kind }) => kind === 'test').map(each => ({ plugin, command: each })),
    )
  return (
    <div className="pane-list run-panel" {...singlePress}>
      {command && label && (
        <BigButton
          icon="play"
          title={label}
          hint={command}
          onClick={() => api.runInTerminal(command, label)}
        />
      )}
      <BigButton
        icon="sparkle"
        title="Test and fix with AI"
        hint="Runs the tests, fixes what fails (agent)"
        onClick={() => api.askAi(TEST_REQUEST, 'agent')}
      />
      {tasks?.length === 0 && pluginTests.length === 0 && (
        <p className="hint">
          No scripts or tests found here yet. Turn on a test plugin (pytest, Vitest, Jest) or ask the AI to
          add tests.
        </p>
      )}
      {Object.entries(RUN_GROUP_LABELS).map(([kind, group]) => {
        const own = tasks?.filter(task => task.kind === kind) ?? []
        if (own.length === 0) return null
        return (
          <section key={kind}>
            <h3 className="group-label">{group}</h3>
            {own.map(task => (
              <button
                key={task.id}
                type="button"
                className="row"
                title={task.command}
                onClick={() => api.runInTerminal(task.command, task.label)}
              >
                <Icon name={RUN_ICONS[task.kind]} size={15} />
                <span className="grow">{task.label}</span>
                <span className="hint">{task.source}</span>
              </button>
            ))}
          </section>
        )
      })}
      {pluginTests.length > 0 && (
        <section>
          <h3 className="group-label">From plugins</h3>
          {pluginTests.map(({ plugin, command: test }) => (
            <button
              key={`${plugin.id}:${test.id}`}
              type="button"
              className="row"
              title={test.command}
              onClick={() => ignoreFailure(runPluginCommand(plugin.id, test.id, api))}
            >
              <Icon name="flask" size={15} />
              <span className="grow">
                {plugin.name}: {test.title}
              </span>
            </button>
          ))}
        </section>
      )}
    </div>
  )
}

interface BigButtonProps {
  readonly icon: IconName
  readonly title: string
  readonly hint: string
  readonly onClick: () => void
}

function BigButton({ icon, title, hint, onClick }: BigButtonProps) {
  return (
    <button type="button" className="card run-button" onClick={onClick}>
      <Icon name={icon} size={17} />
      <span>
        <b>{title}</b>
        <span className="hint">{hint}</span>
      </span>
    </button>
  )
}
