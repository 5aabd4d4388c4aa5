export interface CouncilMethods {
  startCouncil(input: { readonly question: string }): Promise<{ readonly id: string }>
}
