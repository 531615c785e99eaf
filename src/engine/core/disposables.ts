type Cleanup = (() => void) | { dispose(): void }

/**
 * Collects clean-up functions and disposable objects. `dispose()` runs them in reverse order. It may be called twice and
 * continues if one of them throws. What is added afterwards is disposed at once.
 */
export class Disposables {
  private cleanups: Cleanup[] | null = []

  get disposed() {
    return !this.cleanups
  }

  add<T extends Cleanup>(thing: T): T {
    if (this.cleanups) this.cleanups.push(thing)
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
    const undo = this.cleanups ?? []
    this.cleanups = null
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
