/*
 * Opens a workbench tab with the skill file that a read call returned, and keeps that tab up to
 * date while the call's output grows. A computed preview is derived from the block;
 * openSkillPreview puts it in a tab and remembers the store's generation and session, and a
 * watcher passes later previews on only while both still match.
 */
import { computed, watch } from 'vue'
import { lastPathPart } from '@/platform/files/fileNames'
import type { TimelineBlock } from '@/services/api/records/runs'
import { useNextStore } from '@/stores/next'
import type { ToolReadPreview } from '@/stores/next/workbench/types'
import { textOf } from '@/utils/values'
import { isPlainPath, MAX_PATH_LENGTH } from '../images/imagePaths'
import { detailOf } from '../model/blockFacts'

const SKILL_ROOT = '/opt/mirt/skills/'

function isSkillPath(path: unknown): path is string {
  // The prefix alone is not enough: "/opt/mirt/skills/../x" starts with the root and yet leads out
  // of it, hence the check of the segments below.
  if (!isPlainPath(path) || !path.startsWith(SKILL_ROOT) || path.length > MAX_PATH_LENGTH) return false
  return !path.split('/').some(segment => segment === '.' || segment === '..')
}

function skillPreviewOf(block: TimelineBlock, runId: string): (ToolReadPreview & { id: string }) | undefined {
  const { path, output, truncated, error } = detailOf(block)
  if (block.kind !== 'tool' || block.name !== 'read' || !runId || !isSkillPath(path)) return undefined
  // The id depends only on the run and the block, so it stays the same while the content grows and
  // the watcher can find the tab again.
  return {
    id: `${runId}:${block.id}`,
    path,
    content: textOf(output) ?? '',
    status: textOf(block.status) ?? 'unknown',
    truncated: truncated === true,
    error: textOf(error),
  }
}

/** Skill files lie outside the workspace, so their tab shows what the agent read, and follows it while it streams. */
export function useSkillPreview(props: { runId: string; block: TimelineBlock }) {
  const next = useNextStore()
  const skillPreview = computed(() => skillPreviewOf(props.block, props.runId))
  let openedIn: { generation: number; sessionId?: string } | undefined

  const tabIdOf = (preview: { id: string }) => `file:tool:${preview.id}`

  function openSkillPreview(): void {
    const toolPreview = skillPreview.value
    if (!toolPreview) return
    openedIn = { generation: next.generation, sessionId: next.session?.id }
    const tab = { id: tabIdOf(toolPreview), title: lastPathPart(toolPreview.path) || toolPreview.path, toolPreview }
    next.openTab(
      { ...tab, kind: 'file', readOnly: true, sourceSessionId: openedIn.sessionId, sourceRunId: props.runId },
      true,
    )
    next.setWorkbenchOpen(true)
  }

  // Before the first opening openedIn is undefined, so updates are ignored. A tab that has been
  // closed is not found and therefore not brought back.
  watch(skillPreview, toolPreview => {
    if (!toolPreview || openedIn?.generation !== next.generation || openedIn.sessionId !== next.session?.id) return
    const tab = next.tabs.find(({ id }) => id === tabIdOf(toolPreview))
    if (tab) next.openTab({ ...tab, toolPreview }, false)
  })

  return { skillPreview, openSkillPreview }
}
