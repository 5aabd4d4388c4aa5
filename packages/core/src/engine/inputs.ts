import type { Autonomy } from '../types/agent.ts'
import type { Approval } from '../types/approval.ts'
import type { TaskEvent } from '../types/events.ts'
import type { Execution, Task, TaskBudget, TaskOrigin } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'

/** A request for a new task. What is left out comes from the agent. */
export interface TaskInput {
  readonly intent: string
  readonly title?: string
  readonly successCriteria?: readonly string[]
  readonly agentId?: string
  readonly parentId?: string
  /** The task whose conversation this one goes on with, and with it what the user allowed there. */
  readonly follows?: string
  readonly autonomy?: Autonomy
  readonly budget?: Partial<TaskBudget>
  readonly origin?: TaskOrigin
  readonly execution?: Execution | 'auto'
  /** False stores the task as a draft. */
  readonly start?: boolean
  /** An agent's test run may use a turned-off agent. */
  readonly agentTest?: boolean
}

export interface TaskDetail {
  readonly task: Task
  readonly toolCalls: readonly ToolCall[]
  readonly approvals: readonly Approval[]
  readonly events: readonly TaskEvent[]
  /** Direct children, newest first. */
  readonly subtasks: readonly Task[]
}
