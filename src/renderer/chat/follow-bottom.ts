/** Further from the end than this, the reader has left it. */
const FOLLOW_THRESHOLD_PX = 80

/** Where a scroll box stands: `below` is what is left under the view. */
interface Spot {
  top: number
  below: number
}

/** A button of the content that was pressed just now. */
interface Press {
  button: Element
  /** Where it stood in the view. */
  top: number
  /** What it opens or closes is inside of this. */
  row: Element
  /** How high the row was. */
  height: number
}

/**
 * Whether the end is followed after a scroll notice. Only coming closer to it, and moving down for
 * that, is a return: rows that are measured again move the top and the total together.
 */
export function keepFollowing(following: boolean, before: Spot | null, now: Spot): boolean {
  if (now.below > FOLLOW_THRESHOLD_PX) return false
  return following || !before || (now.top > before.top && now.below < before.below)
}

/**
 * Keeps a scroll box at its end while the content grows, until the reader leaves. Only gestures and
 * scroll notices end it: what grows moves the end away from the view without anybody leaving. What a
 * press opens or closes is its reader's doing, who stays with the pressed button.
 */
export class BottomFollower {
  following = true
  /** As the last scroll notice found it. */
  #spot: Spot | null = null
  #total = 0
  #jumping = false
  #press: Press | null = null
  /** The end is followed again once nothing is selected any more. */
  #selecting = false

  /** The reader turned upwards. */
  leave(): void {
    this.following = false
    this.#selecting = false
  }

  /** Whatever comes next at the end is for the reader. */
  follow(box: HTMLElement): void {
    this.following = true
    this.#jumping = false
    this.stick(box)
  }

  /** Before the content answers the press, by which it may open or close pages of text. */
  pressed(box: HTMLElement, button: Element): void {
    const row = button.closest('[data-vrow]') ?? button
    const press = { button, top: topIn(box, button), row, height: heightOf(row) }
    this.#press = press
    // What it opens is there in the next frame. Later changes aren't its doing.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        if (this.#press === press) this.#press = null
      }),
    )
  }

  /** The reader stays where the press was. */
  keepPress(box: HTMLElement): void {
    if (!this.#press) return
    const { button, top, row, height } = this.#press
    this.#press = null
    const grown = heightOf(row) - height
    if (grown > top) {
      // At the end of the conversation nothing of what was in sight would be left there.
      this.leave()
      this.scrolled(box)
    } else if (grown < 0 && !this.following && button.isConnected) {
      box.scrollTop += topIn(box, button) - top
      // What was opened at the end, and led away from it, is closed again.
      this.following = spotOf(box).below <= FOLLOW_THRESHOLD_PX
    }
  }

  /** It is about to be moved, though that may take until the next frame. */
  startJump(): void {
    this.following = false
    this.#jumping = true
  }

  endJump(): void {
    this.#jumping = false
  }

  /** For a moment at which more or other content stands in the box. */
  contentChanged(box: HTMLElement): void {
    // Keys pressed on the page reach every conversation, also one that didn't move by them.
    const untouched = !this.#spot || (this.#spot.below <= 1 && box.scrollTop === this.#spot.top)
    // Text that moves away can't be selected to its end.
    if (isSelectedIn(box)) {
      this.#selecting ||= this.following
      this.following = false
      return
    }
    if ((untouched || this.#selecting) && !this.#jumping) this.following = true
    this.#selecting = false
    this.stick(box)
  }

  stick(box: HTMLElement): void {
    // While a turn runs, something new often arrives before the sizes are told.
    this.keepPress(box)
    if (this.following) box.scrollTop = box.scrollHeight
    this.#total = box.scrollHeight
  }

  scrolled(box: HTMLElement): void {
    // The notice may be of an earlier move, and the content have grown since.
    const grown = box.scrollHeight > this.#total && box.scrollTop >= (this.#spot?.top ?? 0)
    if (grown) this.stick(box)
    const now = spotOf(box)
    this.following = keepFollowing(this.following, this.#spot, now)
    this.#spot = now
    this.#jumping = false
  }
}

function isSelectedIn(box: HTMLElement): boolean {
  const selection = document.getSelection()
  return selection?.isCollapsed === false && box.contains(selection.anchorNode)
}

function spotOf(box: HTMLElement): Spot {
  return { top: box.scrollTop, below: box.scrollHeight - box.scrollTop - box.clientHeight }
}

function heightOf(element: Element): number {
  return element.getBoundingClientRect().height
}

function topIn(box: HTMLElement, element: Element): number {
  return element.getBoundingClientRect().top - box.getBoundingClientRect().top
}
