/** One workspace for each user, shared by uploads, searches, downloads and the agent's runs. */
import { SampleUsers } from '../accounts/accounts'
import type { Routes } from '../core/routes'
import type { ResearchControls } from '../research'
import { serveDocuments, serveDownloads } from './downloadRoutes'
import { serveContent, serveTree } from './fileRoutes'
import { FileTree } from './fileTree'
import { createCopies } from './copies'
import { serveOperations } from './operationRoutes'
import { servePreviews } from './previews/previewRoutes'
import { fillWorkspace } from './samples'
import { addResearchFolder } from './samples/researchFolder'
import { serveSearch } from './searchRoutes'
import { serveUploads } from './uploads'

export type WorkspaceControls = ReturnType<typeof createWorkspace>

export function createWorkspace({ routes, research }: { routes: Routes; research: ResearchControls }) {
  const trees = new Map<number, FileTree>()
  // One instance for all users. The operations must start copies on the same one that filesOf
  // finishes, or a slow copy would never fall due.
  const copies = createCopies()

  /** What is changed through it changes behind the client's back. */
  function filesOf(userId: number): FileTree {
    // Finishes the due copies of all users, before the tree is handed out, so that the caller sees
    // their results.
    copies.finishDue()
    const known = trees.get(userId)
    if (known) return known
    const files = new FileTree()
    // The first sample user is filled differently from the others, and alone gets the research
    // folder.
    fillWorkspace(files, userId === SampleUsers[0].id)
    if (userId === SampleUsers[0].id) addResearchFolder(files, copies)
    // Stored only once it is filled: if filling throws, no half-filled tree is kept and the next
    // call starts afresh.
    trees.set(userId, files)
    return files
  }

  const area = { routes, filesOf }
  serveTree(area)
  serveContent(area)
  serveSearch(area, research)
  serveDownloads(area)
  serveDocuments(area)
  servePreviews(area)
  serveOperations(area, copies)
  // Hands out filesOf too, so that code outside the routes works on the same trees as they do.
  return { filesOf, interruptNextCopy: copies.interruptNext, ...serveUploads(area) }
}
