export interface AgentSummary {
  readonly id: string
  readonly name: string
  readonly enabled: boolean
}

export interface AgentMethods {
  listAgents(): Promise<readonly AgentSummary[]>
}
