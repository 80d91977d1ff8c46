import { Component, type ReactNode } from 'react'

interface BoundaryProps {
  /** What is drawn. Once it is another, drawing it is tried again. */
  of: unknown
  instead(reason: string): ReactNode
  children: ReactNode
}

/**
 * Keeps a failure to where it happens: React would take the whole window off the screen for one row
 * that it can't draw, and again whenever its session is opened.
 */
export class Boundary extends Component<BoundaryProps, { reason: string | null }> {
  override state = { reason: null }

  static getDerivedStateFromError(error: unknown) {
    return { reason: String(error) }
  }

  override componentDidUpdate(before: BoundaryProps) {
    if (before.of !== this.props.of && this.state.reason !== null) this.setState({ reason: null })
  }

  override render(): ReactNode {
    const { reason } = this.state
    return reason === null ? this.props.children : this.props.instead(reason)
  }
}
