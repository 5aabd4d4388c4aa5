import { Component, type ReactNode } from 'react'

interface Props {
  readonly children: ReactNode
}

/** A screen that fails while it is drawn takes neither the rail nor the stop button with it. */
export class ScreenGuard extends Component<Props, { readonly failed: boolean }> {
  override readonly state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children
    return (
      <div className="empty">
        <h1>This page could not be shown.</h1>
        <p>Open another page and come back. If that doesn’t help, restart Velmora.</p>
      </div>
    )
  }
}
