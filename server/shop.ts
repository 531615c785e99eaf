import { rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { type EndpointName, findEndpoint } from '../src/net/endpoints'
import type { ApiResponse } from '../src/net/types'
import { sampleRecords } from './accounts'
import { readBody } from './body'
import { type definePages, type PageRequest, ApiError, type ShopRequest } from './endpoint'
import type { DrawOptions } from './car'
import { Files } from './files'
import { loadKeys } from './keys'
import { joinModules } from './modules'
import { drawInChildProcess } from './drawingProcess'
import { Records } from './records'
import { removeAccount } from './removeAccount'
import { sendFile, mimeTypeOf } from './send'
import { accountOf, requireApproved, requireSignedIn } from './sessions'
import { checkSignature } from './signature'
import { steerCommands } from './steerCommands'
import type { RecordedRequest, Steering } from './steering'

export interface ShopOptions {
  /** 0 chooses a free port. */
  port?: number
  /** Folder for keys and drawn pictures. Several shops may share it. */
  dataFolder?: string
  /** Options for tests: pictures are drawn smaller, and only on request. */
  drawing?: Pick<DrawOptions, 'scale' | 'isOnDemandOnly'>
  /** Folder for the records and uploads of this shop. */
  stateFolder?: string
  /** Lets tests hold, change and read responses. */
  steering?: Steering
  log?: (line: string) => void
}

type AnyHandler = (request: ShopRequest) => unknown
type PageTable = ReturnType<typeof definePages>

const here = import.meta.dirname
/**
 * Lets an endpoint return either bare data or a full response. All three keys must be present: an
 * object with only `code` and `msg` counts as data and gets wrapped itself.
 */
const isWrapped = (value: unknown): value is ApiResponse =>
  typeof value === 'object' && value !== null && 'code' in value && 'msg' in value && 'data' in value

/** Endpoints that need no sign-in. */
const PUBLIC_ENDPOINTS = new Set<EndpointName>([
  'getTimestamp',
  'checkUpdate2',
  'checkSession',
  'sendSms',
  'login',
  'qrcodeIsOn',
  'requestQrcode',
  'checkQrcode',
  'logout',
])

/** True for a `Host` or `Origin` header that names this machine, with any port. */
const isLocal = (address = '') => /^(https?:\/\/)?(127\.0\.0\.1|localhost)(:\d+)?$/i.test(address)

/** How long a response waits for the size of a file. */
const FILE_SIZE_TIMEOUT_MS = 300

/**
 * Resolves once the server listens and rejects if listening fails, for example because the port is
 * taken. The default of `stateFolder` lies inside `dataFolder`, so shops that share a data folder
 * also share their records unless each one passes its own state folder.
 */
export async function startShop({
  port = 0,
  dataFolder = '.data',
  drawing,
  stateFolder = join(dataFolder, 'shop'),
  steering,
  log = () => {},
}: ShopOptions = {}) {
  const keys = loadKeys(dataFolder)
  const pictures = { ...drawing, cacheDir: join(dataFolder, 'pictures') }
  const records = new Records(join(stateFolder, 'records'), sampleRecords)
  const files = new Files(join(stateFolder, 'files'))
  // Handlers are looked up by endpoint name, pages by a key made of method and path.
  const [handlers, pages] = await Promise.all([
    joinModules<Record<string, AnyHandler>>(join(here, 'endpoints')),
    joinModules<PageTable>(join(here, 'pages')),
  ])
  const collection: ShopRequest['collection'] = (name) => records.collection(name)
  /** Returns an uploaded file, or else the picture that is drawn for this path. */
  async function loadFile(path: string, jobOptions: Parameters<typeof drawInChildProcess>[2]) {
    const stored = await files.read(path)
    return stored ? { body: stored, type: mimeTypeOf(path) } : drawInChildProcess(path, pictures, jobOptions)
  }
  const services = {
    collection,
    storeFile: (path: string, content: Buffer) => files.store(path, content),
    // Does not reject: a failed load, a missing file and a timeout all give 0, so 0 can also mean
    // "not known yet". Losing the race does not cancel the load, which goes on in the background.
    // `ref: false` keeps the timer from holding the process open.
    fileSize: (path: string) =>
      Promise.race([
        loadFile(path, { isBackground: true }).then(
          (content) => content?.body.length ?? 0,
          () => 0,
        ),
        setTimeout(FILE_SIZE_TIMEOUT_MS, 0, { ref: false }),
      ]),
    removeAccount: (id: number) => removeAccount(records, files, id),
  }

  // Stays undefined without steering, so `/steer/` paths then fall through to the later steps like
  // any other path.
  const commands =
    steering &&
    steerCommands(steering, files, collection, pictures, () => {
      // Records and uploads both lie below this folder, so one deletion resets both. `force` lets
      // it succeed when the folder does not exist yet.
      rmSync(stateFolder, { recursive: true, force: true })
      records.clearCache()
    })

  // Returns the answer with an optional HTTP status. An empty object tells the caller to cut the
  // connection. An `ApiError` goes out with status 200 and its own code in the body; other errors
  // become a 500 whose details appear only on the console.
  async function handleEndpoint(request: IncomingMessage, path: string, query: URLSearchParams) {
    const found = findEndpoint(path, request.method)
    // Reached for unknown paths below `/app/`, which the caller passes on without a match.
    if (!found) return { status: 404, answer: { code: 0, msg: '接口不存在', data: null } }
    try {
      const { raw, body } = await readBody(request, query)
      // Runs before the signature and sign-in checks, so a steered result goes out even for a
      // request that would fail them. The body has to be read first because it is part of the
      // recorded request.
      const action = await steering?.intercept(recordedRequest(request, found.name, path, query, body))
      if (action?.do === 'silence') return {}
      if (action?.do === 'status')
        return { status: action.status, answer: { code: 0, msg: `状态 ${action.status}`, data: null } }
      // Fields of the steered answer win over these defaults: `{ code: 0 }` gives code 0, an empty
      // message and null data.
      if (action?.do === 'answer') return { answer: { code: 1, msg: '', data: null, ...action.answer } }

      // Old signatures are valid here: the app asks for the server's time because the device's clock may be wrong.
      checkSignature(request.headers, keys, { anyTime: found.name === 'getTimestamp' })
      const handler = handlers[found.name]
      if (!handler) throw new ApiError(0, '示例门店暂未提供该功能')
      const sessionKey = String(request.headers.sessionkey ?? '')
      const account = accountOf(collection, sessionKey)
      if (!PUBLIC_ENDPOINTS.has(found.name)) requireSignedIn({ account })
      const result = await handler({
        ...services,
        body,
        raw,
        query,
        account,
        sessionKey,
        segments: found.segments,
        contentType: request.headers['content-type'] ?? '',
        // Approval is checked only when a handler calls this; the check above asks just for a
        // signed-in account.
        requireAccount: () => requireApproved({ account }),
        origin: `http://${request.headers.host}`,
      })
      // An undefined result becomes null, because `JSON.stringify` would otherwise leave out the
      // `data` key.
      return { answer: isWrapped(result) ? result : { code: 1, msg: '', data: result ?? null } }
    } catch (error) {
      if (error instanceof ApiError) return { answer: { code: error.code, msg: error.message, data: null } }
      console.error(`${found.name}:`, error)
      return { status: 500, answer: { code: 0, msg: '服务器内部错误', data: null } }
    }
  }

  /** Handles a request and returns a line for the log, if any. */
  async function handleRequest(request: IncomingMessage, response: ServerResponse): Promise<string | void> {
    // The sign-in code and the keys of this shop are public. Without this check, any website that is open in the same
    // browser could use its accounts. Checking `Host` also stops websites whose name resolves to 127.0.0.1.
    const { host, origin = host } = request.headers
    // Without an `Origin` header, `Host` stands in for it, so such a request is judged by `Host`
    // alone.
    if (!isLocal(host) || !isLocal(origin)) return void response.writeHead(403).end()

    // Splits at the first question mark only: `/a?b=1?c` gives `/a` and `b=1?c`. The capture group
    // is what keeps the query in the result.
    const [rawPath = '', search = ''] = request.url!.split(/\?(.*)/s)
    const path = rawPath.replace(/\/{2,}/g, '/')
    const query = new URLSearchParams(search)
    // HEAD is looked up as GET, so pages and files answer it too; Node leaves out the body.
    const method = request.method === 'HEAD' ? 'GET' : request.method!

    const command = commands && /^\/steer\/(\w+)$/.exec(path)?.[1]
    // `hasOwn` keeps inherited names such as `constructor` from being taken for commands.
    if (command && Object.hasOwn(commands, command)) {
      const { body } = await readBody(request, query)
      const result = await (commands as Record<string, (body: unknown) => unknown>)[command]!(body)
      response.setHeader('Content-Type', 'application/json')
      return void response.end(JSON.stringify(result ?? null))
    }

    // `GET /x` is looked up as `GET x`. Pages are answered before the CORS header below is set, so
    // scripts of another origin cannot read them.
    const page = pages[`${method} ${path.slice(1)}` as keyof PageTable]
    if (page) {
      // Stricter than `isLocal`, which accepts any port: a post must come from this very origin,
      // and one without an `Origin` header is refused.
      if (method === 'POST' && request.headers.origin !== `http://${request.headers.host}`)
        return void response.writeHead(403).end()
      const { body } = await readBody(request, query)
      const pageRequest: PageRequest = {
        ...services,
        body,
        query,
        segments: [],
        origin: `http://${request.headers.host}`,
      }
      const { status = 200, type = 'text/html', body: text } = await page(pageRequest)
      response.statusCode = status
      response.setHeader('Cache-Control', 'no-store')
      return void response.setHeader('Content-Type', `${type}; charset=utf-8`).end(text)
    }

    // The app runs on another port, which is another origin.
    response.setHeader('Access-Control-Allow-Origin', '*')
    // Browsers send a preflight without the app's own headers, so it must be answered before the
    // signature and sign-in checks.
    if (method === 'OPTIONS') {
      response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, DELETE')
      response.setHeader(
        'Access-Control-Allow-Headers',
        request.headers['access-control-request-headers'] ?? '*',
      )
      // In seconds: a browser may reuse the preflight answer for up to two hours.
      response.setHeader('Access-Control-Max-Age', 7200)
      return void response.writeHead(204).end()
    }

    // The prefix test sends unknown `/app/` paths here as well, so they get a JSON error instead
    // of starting a drawing job.
    if (path.startsWith('/app/') || findEndpoint(path, method)) {
      const { status = 200, answer } = await handleEndpoint(request, path, query)
      // No answer means silence: the client sees a broken connection, not an HTTP error.
      if (!answer) return void response.destroy()
      response.writeHead(status, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' })
      response.end(steering?.toJson(answer) ?? JSON.stringify(answer))
      // Gives `/app/x code 1` for a success with an empty message, whose trailing space is
      // trimmed, and `/app/x status 404 …` for another status.
      return `${path} ${status === 200 ? `code ${answer.code}` : `status ${status}`} ${answer.msg}`.trimEnd()
    }
    if (method !== 'GET') return void response.writeHead(405).end()
    return handleFile(request, response, path, query)
  }

  async function handleFile(
    request: IncomingMessage,
    response: ServerResponse,
    rawPath: string,
    query: URLSearchParams,
  ) {
    // Malformed escapes such as `%zz` throw a `URIError` here, which the server callback turns
    // into status 400.
    const path = decodeURIComponent(rawPath).slice(1)
    const action = await steering?.intercept(recordedRequest(request, path, rawPath, query))
    if (action?.do === 'silence') return void response.destroy()
    // Any action other than silence or a status ends as 404, since a JSON answer does not fit a
    // file.
    if (action) return void response.writeHead(action.do === 'status' ? action.status : 404).end()

    // A closed connection lowers the priority of the drawing job.
    const connection = new AbortController()
    response.once('close', () => connection.abort())
    const content = await loadFile(path, { requestClosed: connection.signal })
    if (!content) {
      response.writeHead(404, { 'Cache-Control': 'no-store' }).end()
      return `${path} not found`
    }
    // "no-cache" makes browsers revalidate their copy, because an upload may replace a drawn picture at any time.
    await sendFile(request, response, content, { 'Cache-Control': 'no-cache' })
  }

  // Shared by all requests. Only direct repeats are dropped: A, A, B, A is logged as A, B, A.
  let lastLine = ''
  const server = createServer(async (request, response) => {
    try {
      const line = await handleRequest(request, response)
      if (line && line !== lastLine) log((lastLine = line)) // Polling would fill the log with equal lines.
    } catch (error) {
      const isMalformed = error instanceof URIError
      if (!isMalformed) console.error(`${request.url?.split('?')[0]}:`, error)
      // Once headers are sent the status can no longer change, so the response is just ended.
      if (!response.headersSent) response.writeHead(isMalformed ? 400 : 500)
      response.end()
    }
  })
  server.keepAliveTimeout = 60_000
  await new Promise<void>((resolve, reject) =>
    server.once('error', reject).listen(port, '127.0.0.1', resolve),
  )
  // With port 0 the real port is known only after listening, so it is read back from the server.
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    origin,
    keys,
    ...services,
    close() {
      // `server.close` waits for running connections, so they are cut first to keep a slow
      // response from delaying it.
      server.closeAllConnections()
      return new Promise<void>((resolve) => server.close(() => resolve()))
    },
  }
}

/**
 * `target` is the endpoint name for endpoints and the decoded path for files, which have an empty
 * body. A repeated query name keeps its last value: `a=1&a=2` becomes `{ a: '2' }`.
 */
const recordedRequest = (
  request: IncomingMessage,
  target: string,
  path: string,
  query: URLSearchParams,
  body: Record<string, unknown> = {},
): RecordedRequest => ({
  target,
  path,
  body,
  method: request.method!,
  query: Object.fromEntries(query),
  headers: request.headers as Record<string, string>,
})
