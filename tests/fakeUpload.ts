/** Replaces XMLHttpRequest: `vi.stubGlobal('XMLHttpRequest', FakeUpload)`. The test decides what the server does. */
export class FakeUpload {
  /** The latest upload. */
  static last: FakeUpload
  address = ''
  status = 0
  responseText = ''
  upload = { onprogress: () => {} }
  onload = () => {}
  onabort = () => {}

  open(_method: string, address: string) {
    this.address = address
    FakeUpload.last = this
  }
  setRequestHeader() {}
  send() {}
  abort() {
    this.onabort()
  }
  respond(status: number, response: object) {
    Object.assign(this, { status, responseText: JSON.stringify(response) })
    this.onload()
  }
}
