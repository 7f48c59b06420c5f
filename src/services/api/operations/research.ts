/*
 * Builds the calls for factors and for strategies with one function, given the path words of the
 * group. A call fills in its path, sends the request and in most cases passes the reply to a
 * reader, which gives a typed record or throws and so rejects the promise. The search for
 * instruments stands apart and belongs to neither group.
 */
import { acknowledged, listIn } from '../listReply'
import type { ListedInstrument, ResearchRun, ResultField, TuningBatch } from '../records/research'
import { apiDelete, apiGet, apiSend, at, type Query } from './calls'
import {
  nextCursorOf,
  readAsset,
  readEquityChart,
  readIdentified,
  readKlines,
  readList,
  readListPage,
  readRecord,
  readResultPage,
  readSavedSource,
  readShare,
  readSnapshot,
  readVersion,
  readWholeVersion,
} from './researchReplies'

/**
 * `bindableOnly` matters only when true and `includeCounts` only when false; with the opposite
 * value `list` sets the parameter to undefined, as if the option had not been given.
 */
interface ResearchListOptions {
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

/**
 * A run that carries both names keeps its `id`; one with only `run_id: 7` gets the id '7'.
 */
const readRun = (reply: unknown): ResearchRun => readIdentified(reply, 'id', 'run_id')
/**
 * An entry with neither name gets an empty id, and `readList` then leaves it out.
 */
const readRuns = (reply: unknown) => ({ runs: readList(reply, 'runs', readRun) })
const readTuning = (reply: unknown): TuningBatch => readIdentified(reply, 'id', 'tuning_id')

/**
 * Asks for at most ten instruments. A symbol sent as a number becomes text, so 510300 gives
 * '510300', and a missing symbol or name becomes ''.
 */
export async function searchEtfs(q: string): Promise<ListedInstrument[]> {
  const reply = await apiGet<{ items: object[] }>('market/instruments', { market: 'etf', limit: 10, q })
  return listIn(reply, 'items').map(item => readRecord(item, { symbol: '', name: '' }))
}

/**
 * `assets` serves as the first part of most paths and also as the name of the list in the reply to
 * `list`. The functions use the words picked here and no `this`, so they can be taken off the
 * object and called alone.
 */
export function createResearchApi(assets: keyof typeof PathWords) {
  const { runs, tunings, versions, ownRuns } = PathWords[assets]
  return {
    // With `{ market: 'all', query: ' ma ' }` the market becomes undefined, `q` is 'ma' and
    // `limit` is 24. A query of blanks becomes an empty text, not undefined.
    list: ({ limit = 24, cursor, market, query, bindableOnly, includeCounts }: ResearchListOptions = {}) =>
      apiGet(assets, {
        limit,
        cursor,
        market: market === 'all' ? undefined : market,
        q: query?.trim(),
        bindable_only: bindableOnly || undefined,
        include_counts: includeCounts === false ? false : undefined,
      }).then(reply => readListPage(reply, assets)),
    // Rejects when the id or one of the two revisions is missing, because later saves depend on
    // them. `getSource` and `patch` hold to the same rule.
    get: (id: string) => apiGet(at`${assets}/${id}`).then(readAsset),
    getSource: (id: string) => apiGet(at`${assets}/${id}/source`).then(readAsset),
    // The new id may stand under any of the three names, and the first that is filled wins. With
    // none of them the id is '', which the caller has to check.
    create: (body: object) =>
      apiSend(assets, body).then(reply => readIdentified(reply, 'id', 'factor_id', 'strategy_id')),
    patch: (id: string, body: object) => apiSend(at`${assets}/${id}`, body, 'PATCH').then(readAsset),
    // Asks less of the reply than `patch`: only `source_revision` must be there. A failed
    // validation arrives inside the record and does not reject.
    saveSource: (id: string, body: object) => apiSend(at`${assets}/${id}/source`, body, 'PUT').then(readSavedSource),
    remove: (id: string) => apiDelete(at`${assets}/${id}`).then(acknowledged),
    // No reader follows, so the caller gets whatever `apiSend` gives.
    validate: (body: object) => apiSend(`${assets}/validate`, body),

    // The last word is fixed here and in `backtests`, whichever group was chosen; only `run` picks
    // its word through `ownRuns`.
    analyses: (id: string) => apiGet(at`${assets}/${id}/analyses`).then(readRuns),
    backtests: (id: string) => apiGet(at`${assets}/${id}/backtests`).then(readRuns),
    // `run_id` comes before `id`, the reverse of `readRun`: the reply `{ id: 'other', run_id: 7 }`
    // must give the run '7', not 'other'.
    run: (id: string, body: object) =>
      apiSend(at`${assets}/${id}/${ownRuns}`, body).then(reply => readIdentified(reply, 'run_id', 'id')),
    // A run is addressed by its own id alone, as in `factor-analyses/7`, without the asset it
    // belongs to.
    runDetail: (runId: string) => apiGet(at`${runs}/${runId}`).then(readRun),
    createShare: (runId: string) => apiSend(at`${runs}/${runId}/share`, {}).then(readShare),
    revokeShare: (runId: string) => apiDelete(at`${runs}/${runId}/share`).then(acknowledged),
    cancel: (runId: string) => apiSend(at`${runs}/${runId}/cancel`, {}).then(readRun),

    versions: (id: string) =>
      apiGet(at`${assets}/${id}/versions`).then(reply => ({ versions: readList(reply, 'versions', readVersion) })),
    // In the list a version without an id is left out; asked for by itself, it is an error.
    version: (versionId: string) => apiGet(at`${versions}/${versionId}`).then(readWholeVersion),
    createVersion: (id: string, body: object) => apiSend(at`${assets}/${id}/versions`, body).then(acknowledged),
    restoreVersion: (id: string, versionId: string, body: object) =>
      apiSend(at`${assets}/${id}/versions/${versionId}/restore`, body).then(acknowledged),
    restoreAnalysis: (id: string, runId: string, body: object) =>
      apiSend(at`${assets}/${id}/analyses/${runId}/restore`, body).then(acknowledged),
    restoreBacktest: (id: string, runId: string, body: object) =>
      apiSend(at`${assets}/${id}/backtests/${runId}/restore`, body).then(acknowledged),
    // A snapshot may be known by its run alone: `{ run_id: 'r' }` gets the id 'r' and an empty
    // name.
    snapshots: (id: string) =>
      apiGet(at`${assets}/${id}/analysis-snapshots`).then(reply => ({
        snapshots: readList(reply, 'snapshots', readSnapshot),
      })),
    createSnapshot: (id: string, body: object) => apiSend(at`${assets}/${id}/analysis-snapshots`, body),

    tunings: (id: string) =>
      apiGet(at`${assets}/${id}/tunings`).then(reply => ({ tunings: readList(reply, 'tunings', readTuning) })),
    createTuning: (id: string, body: object) => apiSend(at`${assets}/${id}/tunings`, body),
    tuningDetail: (tuningId: string) => apiGet(at`${tunings}/${tuningId}`).then(readTuning),
    cancelTuning: (tuningId: string) => apiSend(at`${tunings}/${tuningId}/cancel`, {}).then(readTuning),
    // The caller supplies the request id; none is made here.
    rerunTuning: (tuningId: string, requestId: string) =>
      apiSend(at`${tunings}/${tuningId}/rerun`, { request_id: requestId }).then(readTuning),
    applyTuning: (tuningId: string, body: object) => apiSend(at`${tunings}/${tuningId}/apply`, body).then(acknowledged),

    // `extra` is spread last, so a `limit` or `offset` in it wins over the argument. The reader
    // still goes by the argument `field`: 'account_summary' is read as one record, while for the
    // others `items` must be a list or missing.
    result: (runId: string, field: ResultField, offset = 0, limit = 100, extra?: Query) =>
      apiGet(at`${runs}/${runId}/result`, { field, offset, limit, ...extra }).then(reply =>
        readResultPage(reply, field),
      ),
    // 2000 points unless the query names another `max_points`. An empty reply rejects.
    chart: (runId: string, query?: Query) =>
      apiGet(at`${runs}/${runId}/chart`, { max_points: 2000, ...query }).then(readEquityChart),
    symbolChart: (runId: string, symbol: string) =>
      apiGet(at`${runs}/${runId}/symbol-klines`, { symbol }).then(readKlines),
    /** The same path in both groups: what a strategy binds are versions of factors. */
    factorVersions: (query: Query) =>
      apiGet('factor-versions', query).then(reply => ({
        versions: readList(reply, 'versions', readVersion),
        next_cursor: nextCursorOf(reply),
      })),
  }
}
