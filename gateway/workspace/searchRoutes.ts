/*
 * Answers three searches that share one matcher: files by path, skills by name and description,
 * research assets by title. Each route gathers the items of the calling user and tells search how
 * to turn one into text; search compares without regard to case and cuts the hits at the limit. An
 * empty query matches everything.
 */
import type { ResearchControls } from '../research'
import { countParameter, entryOf, type Area } from './area'
import { nameOf, parentOf, type File, type Node } from './fileTree'

const HIT_LIMIT = 20
const SKILL_PATH = /^Skills\/(MirtSkills|CustomSkills)\/[^/]+\/SKILL\.md$/

function search<Item>(query: URLSearchParams, items: Item[], textOf: (item: Item) => string) {
  const wanted = (query.get('q') ?? '').trim().toLowerCase()
  const limit = countParameter(query, 'limit', HIT_LIMIT)
  const all = items.filter(item => textOf(item).toLowerCase().includes(wanted))
  // Exactly 20 matches under a limit of 20 are not truncated; 21 are.
  return { hits: all.slice(0, limit), truncated: all.length > limit }
}

const depthOf = (node: Node) => node.path.split('/').length
const isSkill = (node: Node): node is File => node.type === 'file' && SKILL_PATH.test(node.path)

function skillOf({ path, bytes }: File) {
  // Takes the first line that begins with the key, wherever it stands in the file.
  const heading = (key: string) => new RegExp(`^${key}: *(.+)$`, 'm').exec(bytes.toString())?.[1]
  return {
    source: path.startsWith('Skills/MirtSkills/') ? 'official_skill' : 'personal_skill',
    path,
    name: heading('name') ?? nameOf(parentOf(path)),
    description: heading('description') ?? '',
  }
}

/** What a message can refer to: files, skills and research assets. */
export function serveSearch({ routes, filesOf }: Area, research: ResearchControls): void {
  routes.add('GET', 'workspace/search', ({ user, query }) => {
    // Sorting comes before the cut, so files near the root survive the limit. Equal depths keep
    // the order of the walk.
    const nearestFirst = filesOf(user.id)
      .walk()
      .sort((a, b) => depthOf(a) - depthOf(b))
    const { hits, truncated } = search(query, nearestFirst, node => node.path)
    return { entries: hits.map(entryOf), truncated }
  })

  routes.add('GET', 'workspace/skills/search', ({ user, query }) => {
    const skills = filesOf(user.id).walk().filter(isSkill).map(skillOf)
    const { hits, truncated } = search(query, skills, skill => `${skill.name} ${skill.description}`)
    return { items: hits, truncated }
  })

  routes.add('GET', 'asset-references/search', ({ user, query }) => ({
    items: search(query, research.assetsOf(user.id), asset => asset.title).hits,
  }))
}
