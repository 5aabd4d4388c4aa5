export const DEVICE_PERMISSIONS = ['view', 'start', 'approve', 'approve_consequential', 'manage'] as const
export type DevicePermission = (typeof DEVICE_PERMISSIONS)[number]

/**
 * What a device must be allowed for each command. Stopping everything needs no more than to see it; approving
 * something consequential is judged with the command itself.
 */
export const COMMAND_PERMISSION = {
  subscribe: 'view',
  create_task: 'start',
  start_task: 'start',
  pause_task: 'start',
  resume_task: 'start',
  cancel_task: 'start',
  answer: 'approve',
  approve: 'approve',
  reject: 'approve',
  stop_all: 'view',
  set_automation: 'manage',
  push_subscribe: 'view',
  push_unsubscribe: 'view',
  push_test: 'view',
  rotate_key: 'view',
} as const satisfies Readonly<Record<string, DevicePermission>>

export type CommandType = keyof typeof COMMAND_PERMISSION

export function isCommandType(type: unknown): type is CommandType {
  return typeof type === 'string' && Object.hasOwn(COMMAND_PERMISSION, type)
}
