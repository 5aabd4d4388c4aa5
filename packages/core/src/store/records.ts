import type { TranscriptMessage } from '../agent/contract.ts'
import type { ApprovalState } from '../types/approval.ts'
import type { TaskState } from '../types/task.ts'

/** Conditions on tasks; what is absent is no condition. */
export interface TaskFilter {
  readonly states?: readonly TaskState[]
  readonly agentId?: string
  readonly rootId?: string
  /** Null selects the tasks without a parent. */
  readonly parentId?: string | null
  /** The task that they go on from. */
  readonly follows?: string
  readonly limit?: number
}

export interface ApprovalFilter {
  readonly states?: readonly ApprovalState[]
  readonly taskId?: string
}

export interface UsageFilter {
  /** Entries at or after this time. */
  readonly since: string
  readonly agentId?: string
  readonly taskId?: string
  readonly category?: string
}

export interface MemoryFilter {
  /** Null or absent selects the shared memories. */
  readonly agentId?: string | null
  readonly limit?: number
}

export interface StoredMessage {
  /** Position in the task's transcript, from 0. */
  readonly seq: number
  readonly message: TranscriptMessage
}

export interface ObservationRow {
  readonly id: string
  /** The local date as year-month-day. */
  readonly day: string
  /** Sealed by its owner. */
  readonly data: string
}

/** What a device of the user's ordered, and what it was answered. */
export interface DeviceOrder {
  readonly deviceId: string
  /** The device gives each order another one. */
  readonly nonce: string
  readonly at: string
  readonly signature: string
  /** As JSON text. */
  readonly answer: string
}
