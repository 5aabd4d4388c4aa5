import { Component, type ReactNode, startTransition } from 'react'
import { FetchError } from './lazyScreen.tsx'

interface Props {
  readonly children: ReactNode
}

interface State {
  readonly failed: boolean
}

/** A screen that can't be fetched, or fails while it is drawn, takes neither the rail nor the stop button with it. */
export class ScreenGuard extends Component<Props, State> {
  override readonly state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown): void {
    if (error instanceof FetchError) error.forget()
  }

  /** What failed in one section of a screen says nothing about the next. */
  override componentDidUpdate({ children }: Props, { failed }: State): void {
    if (failed && this.state.failed && children !== this.props.children) this.setState({ failed: false })
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children
    return (
      <div className="empty">
        <h1>This page could not be shown.</h1>
        <p>Try again. If that doesn’t help, restart Velmora.</p>
        <button
          type="button"
          className="button"
          onClick={() => startTransition(() => this.setState({ failed: false }))}
        >
          Try again
        </button>
      </div>
    )
  }
}
