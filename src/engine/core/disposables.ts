type Cleanup = (() => void) | { dispose(): void }

/**
 * Keeps the undo of everything that was made. `dispose` runs it in reverse; it may be called twice,
 * carries on when one step throws, and whatever is owned afterwards is undone at once.
 */
export class Disposables {
  private undo: Cleanup[] | null = []

  get disposed() {
    return !this.undo
  }

  add<T extends Cleanup>(thing: T): T {
    if (this.undo) this.undo.push(thing)
    else run(thing)
    return thing
  }

  listen(
    target: EventTarget,
    type: string,
    listener: (event: never) => void,
    options?: AddEventListenerOptions,
  ) {
    target.addEventListener(type, listener as EventListener, options)
    this.add(() => target.removeEventListener(type, listener as EventListener, options))
  }

  dispose() {
    const undo = this.undo ?? []
    this.undo = null
    for (const step of undo.reverse()) {
      try {
        run(step)
      } catch (error) {
        console.error(error)
      }
    }
  }
}

const run = (step: Cleanup) => (typeof step === 'function' ? step() : step.dispose())
