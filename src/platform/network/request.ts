export type HttpMethod = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

export interface HttpRequest {
  url: string
  method: HttpMethod
  headers: Record<string, string>
  /** The JSON body; on a GET its fields go into the query. */
  data?: unknown
  timeoutMs: number
  /** Asks for the reply's raw bytes in place of JSON. */
  wantsBytes?: boolean
  /** Receives the running request at once. */
  onTask?: (task: RequestTask) => void
}

export interface RequestTask {
  abort(): void
}

export interface HttpReply {
  status: number
  body: unknown
}

/** One HTTP request. Any status is a reply; it rejects, with the platform's failure, only when none came. */
export function sendRequest(request: HttpRequest): Promise<HttpReply> {
  const { url, method, headers, data, timeoutMs, wantsBytes, onTask } = request
  return new Promise((resolve, reject) => {
    const task = uni.request({
      url,
      // The framework's types lack PATCH; the calls behind them pass it on.
      method: method as UniApp.RequestOptions['method'],
      header: headers,
      data: data as UniApp.RequestOptions['data'],
      ...(wantsBytes ? { dataType: 'text', responseType: 'arraybuffer' } : { dataType: 'json' }),
      timeout: timeoutMs,
      success: reply => resolve({ status: reply.statusCode, body: reply.data }),
      fail: reject,
    })
    onTask?.(task)
  })
}
