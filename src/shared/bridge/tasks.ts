import type {
  Approval,
  CompletedCount,
  ConversationPart,
  Effort,
  PolicyRule,
  Task,
  TaskEvent,
  TaskState,
  ToolCall,
  ToolCategory,
} from '@velmora/core/types'

/** A task as it leaves the main process: without what only the model needs, and redacted. */
export type TaskView = Omit<Task, 'systemPrompt' | 'toolSpecs' | 'pendingNotes'>

export type ToolCallView = ToolCall & {
  /** The result text was cut for the page. */
  readonly resultTruncated: boolean
}

/**
 * Nothing that can act is hidden: only known secrets are masked, and the texts among `action.targets` are whole,
 * however long. Where the page cuts one, it says how much is missing.
 */
export type ApprovalView = Approval & {
  /** Why Velmora asks, in one sentence. */
  readonly reason: string
  /** What approving opens beyond the step, in one sentence. */
  readonly opens?: string
  /** What else to know, each beginning with "Note: ": it may have happened already, or a path leads elsewhere. */
  readonly notes: readonly string[]
}

/** What was said in an earlier task of the conversation, and how many steps it took. */
export type EarlierPart = Omit<ConversationPart, 'steps'> & { readonly steps: number }

export interface TaskDetailView {
  readonly task: TaskView
  /** The agent's id once it is deleted. */
  readonly agentName: string
  readonly toolCalls: readonly ToolCallView[]
  readonly approvals: readonly ApprovalView[]
  readonly events: readonly TaskEvent[]
  readonly subtasks: readonly TaskView[]
  /** The conversation that the task goes on with, oldest first. */
  readonly earlier: readonly EarlierPart[]
  /** The tasks that already go on from this one. */
  readonly followUps: readonly TaskView[]
}

/** The autonomies that the page may ask for. */
export type PageAutonomy = 'suggest' | 'guided'

export interface CreateTaskRequest {
  readonly intent: string
  readonly successCriteria?: readonly string[]
  readonly autonomy?: PageAutonomy
  readonly budgetUsd?: number
  readonly agentId?: string
  /** The task whose conversation this one goes on with. */
  readonly follows?: string
}

export interface TaskQuery {
  readonly states?: readonly TaskState[]
  readonly limit?: number
}

export interface DoneQuery {
  /** A task that left something undone counts as failed. */
  readonly state?: FinishedState
  /** The last one that is known. */
  readonly after?: Pick<TaskView, 'id' | 'updatedAt'>
}

export type FinishedState = 'completed' | 'failed' | 'cancelled'

/** As many finished tasks one request gives. */
export const DONE_PAGE = 200

export interface TaskPreview {
  readonly computer: { readonly label: string; readonly hostname: string; readonly os: string }
  readonly agent: {
    readonly id: string
    readonly name: string
    readonly model: string
    readonly effort: Effort
  }
  readonly toolGroups: readonly {
    readonly category: ToolCategory
    readonly label: string
    readonly tools: number
  }[]
  readonly mayUseForeground: boolean
  readonly starting: readonly string[]
  readonly unavailable: readonly { readonly title: string; readonly detail: string }[]
  readonly autonomy: PageAutonomy
  readonly budgetUsd: number
  readonly asksFirst: string
  readonly model: { readonly ok: true } | { readonly ok: false; readonly reason: string }
  readonly automationEnabled: boolean
  readonly stopShortcut: string
}

/** The task states whose open questions are listed. */
export const QUESTION_STATES: readonly TaskState[] = ['awaiting_clarification', 'paused']

export interface OpenQuestion {
  readonly taskId: string
  readonly taskTitle: string
  readonly taskState: TaskState
  readonly toolCallId: string
  /** In the agent's words. */
  readonly question: string
  /** What is typed is only passed on if the user says that it is something else. */
  readonly wantsSecret: boolean
  readonly options: readonly string[]
  readonly askedAt: string
  /** The address of the page that it came up on. */
  readonly page: string | null
}

export interface TaskMethods {
  createTask(input: CreateTaskRequest): Promise<TaskView>
  startTask(taskId: string): Promise<TaskView>
  pauseTask(taskId: string): Promise<TaskView>
  resumeTask(taskId: string): Promise<TaskView>
  cancelTask(taskId: string): Promise<TaskView>
  /** Ends a program that a step waits for. The task goes on. */
  stopProgram(toolCallId: string): Promise<void>
  /** With `isNoSecret`, the user says so of an answer to a question that may ask for one. */
  answerClarification(taskId: string, answer: string, isNoSecret: boolean): Promise<TaskView>
  /** Tells an open task something, which its agent reads as soon as it can. */
  writeToTask(taskId: string, text: string): Promise<TaskView>
  /** The newest first. Without `states`, those that haven't ended are there however old they are. */
  listTasks(query?: TaskQuery): Promise<readonly TaskView[]>
  /** Finished tasks, the latest first, a page at a time. */
  listDoneTasks(query: DoneQuery): Promise<readonly TaskView[]>
  /** How many tasks were completed, ever and since that time. */
  countDoneTasks(since: string): Promise<CompletedCount>
  getTaskDetail(taskId: string): Promise<TaskDetailView | null>
  /** One step with all of its text, which a task's detail has only the beginning of. */
  getToolCall(toolCallId: string): Promise<ToolCallView | null>
  previewTask(input: {
    readonly autonomy: PageAutonomy
    readonly budgetUsd?: number
    readonly agentId?: string
  }): Promise<TaskPreview>
  listOpenQuestions(): Promise<readonly OpenQuestion[]>
  stopAll(): Promise<void>
  setAutomationEnabled(enabled: boolean): Promise<void>
  isAutomationEnabled(): Promise<boolean>
}

export interface QuestionMethods {
  /** Shows the user the page that the task's question came up on. Ends when they close it or the question is over. */
  openQuestionPage(taskId: string): Promise<void>
}

export interface ApprovalMethods {
  listPendingApprovals(): Promise<readonly ApprovalView[]>
  /** What the page or window looks like that a waiting step would act on, as an address; empty once that is gone. */
  foreseenPicture(toolCallId: string): Promise<string>
  decideApproval(
    approvalId: string,
    decision: 'approve' | 'reject',
    options?: {
      readonly note?: string
      readonly remember?: boolean
      readonly folder?: boolean
      readonly alike?: boolean
    },
  ): Promise<ApprovalView>
  listRules(): Promise<readonly PolicyRule[]>
  deleteRule(ruleId: string): Promise<readonly PolicyRule[]>
}
