import type { WorkspaceTab } from '@/stores/next/workbench/types'
import { isOfficialSkillPath } from '../pathRules'

const TEXT_PATH = /\.(py|txt|md|markdown|json|log|yaml|yml|toml|ini|sql|js|ts|html|css|xml)$/i

/** Any other file is previewed, unless the user opens it as text. */
export const isTextPath = (path: string) => TEXT_PATH.test(path)
export const isMarkdownPath = (path: string) => /\.(md|markdown)$/i.test(path)
export const typeLabelOf = (path: string) => path.slice(path.lastIndexOf('.') + 1).toUpperCase() || 'TEXT'

export const isReadOnlyTab = (tab: WorkspaceTab) => Boolean(tab.readOnly) || isOfficialSkillPath(tab.path)

/** A run may announce a file's text without its version. Such a text is trusted no more than a restored one. */
export const isUnvalidated = (tab: WorkspaceTab) => Boolean(tab.needsValidation) || !tab.etag
