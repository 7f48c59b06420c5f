import { apiDelete, apiGet, apiSend, at, type Query } from './calls'

export interface ResearchListOptions {
  limit?: number
  cursor?: string | null
  market?: string
  query?: string
  bindableOnly?: boolean
  includeCounts?: boolean
}

/** Factors and strategies have the same operations under other names. */
const PathWords = {
  factors: { runs: 'factor-analyses', tunings: 'factor-tunings', versions: 'factor-versions', ownRuns: 'analyses' },
  strategies: {
    runs: 'strategy-backtests',
    tunings: 'strategy-tunings',
    versions: 'strategy-versions',
    ownRuns: 'backtests',
  },
}

export function createResearchApi(assets: keyof typeof PathWords) {
  const { runs, tunings, versions, ownRuns } = PathWords[assets]
  return {
    list: ({ limit = 24, cursor, market, query, bindableOnly, includeCounts }: ResearchListOptions = {}) =>
      apiGet(assets, {
        limit,
        cursor,
        market: market === 'all' ? undefined : market,
        q: query?.trim(),
        bindable_only: bindableOnly || undefined,
        include_counts: includeCounts === false ? false : undefined,
      }),
    get: (id: string) => apiGet(at`${assets}/${id}`),
    getSource: (id: string) => apiGet(at`${assets}/${id}/source`),
    create: (body: object) => apiSend(assets, body),
    patch: (id: string, body: object) => apiSend(at`${assets}/${id}`, body, 'PATCH'),
    saveSource: (id: string, body: object) => apiSend(at`${assets}/${id}/source`, body, 'PUT'),
    remove: (id: string) => apiDelete(at`${assets}/${id}`),
    validate: (body: object) => apiSend(`${assets}/validate`, body),

    analyses: (id: string) => apiGet(at`${assets}/${id}/analyses`),
    backtests: (id: string) => apiGet(at`${assets}/${id}/backtests`),
    run: (id: string, body: object) => apiSend(at`${assets}/${id}/${ownRuns}`, body),
    runDetail: (runId: string) => apiGet(at`${runs}/${runId}`),
    createShare: (runId: string) => apiSend(at`${runs}/${runId}/share`, {}),
    revokeShare: (runId: string) => apiDelete(at`${runs}/${runId}/share`),
    cancel: (runId: string) => apiSend(at`${runs}/${runId}/cancel`, {}),

    versions: (id: string) => apiGet(at`${assets}/${id}/versions`),
    version: (versionId: string) => apiGet(at`${versions}/${versionId}`),
    createVersion: (id: string, body: object) => apiSend(at`${assets}/${id}/versions`, body),
    restoreVersion: (id: string, versionId: string, body: object) =>
      apiSend(at`${assets}/${id}/versions/${versionId}/restore`, body),
    restoreAnalysis: (id: string, runId: string, body: object) =>
      apiSend(at`${assets}/${id}/analyses/${runId}/restore`, body),
    restoreBacktest: (id: string, runId: string, body: object) =>
      apiSend(at`${assets}/${id}/backtests/${runId}/restore`, body),
    snapshots: (id: string) => apiGet(at`${assets}/${id}/analysis-snapshots`),
    createSnapshot: (id: string, body: object) => apiSend(at`${assets}/${id}/analysis-snapshots`, body),

    tunings: (id: string) => apiGet(at`${assets}/${id}/tunings`),
    createTuning: (id: string, body: object) => apiSend(at`${assets}/${id}/tunings`, body),
    tuningDetail: (tuningId: string) => apiGet(at`${tunings}/${tuningId}`),
    cancelTuning: (tuningId: string) => apiSend(at`${tunings}/${tuningId}/cancel`, {}),
    rerunTuning: (tuningId: string, requestId: string) =>
      apiSend(at`${tunings}/${tuningId}/rerun`, { request_id: requestId }),
    applyTuning: (tuningId: string, body: object) => apiSend(at`${tunings}/${tuningId}/apply`, body),

    result: (runId: string, field: string, offset = 0, limit = 100, extra?: Query) =>
      apiGet(at`${runs}/${runId}/result`, { field, offset, limit, ...extra }),
    chart: (runId: string, query?: Query) => apiGet(at`${runs}/${runId}/chart`, { max_points: 2000, ...query }),
    symbolChart: (runId: string, symbol: string) => apiGet(at`${runs}/${runId}/symbol-klines`, { symbol }),
    /** The same path in both groups: what a strategy binds are versions of factors. */
    factorVersions: (query: Query) => apiGet('factor-versions', query),
  }
}
