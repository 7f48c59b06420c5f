/** One workspace for each user, shared by uploads, searches, downloads and the agent's runs. */
import { SampleUsers } from '../accounts/accounts'
import type { Routes } from '../core/routes'
import type { ResearchControls } from '../research'
import { serveDownloads, servePreviews } from './downloadRoutes'
import { serveContent, serveTree } from './fileRoutes'
import { FileTree } from './fileTree'
import { fillWorkspace } from './samples'
import { serveSearch } from './searchRoutes'
import { serveUploads } from './uploads'

export type WorkspaceControls = ReturnType<typeof createWorkspace>

export function createWorkspace({ routes, research }: { routes: Routes; research: ResearchControls }) {
  const trees = new Map<number, FileTree>()

  /** What is changed through it changes behind the client's back. */
  function filesOf(userId: number): FileTree {
    const known = trees.get(userId)
    if (known) return known
    const files = new FileTree()
    fillWorkspace(files, userId === SampleUsers[0].id)
    trees.set(userId, files)
    return files
  }

  const area = { routes, filesOf }
  serveTree(area)
  serveContent(area)
  serveSearch(area, research)
  serveDownloads(area)
  servePreviews(area)
  return { filesOf, ...serveUploads(area) }
}
