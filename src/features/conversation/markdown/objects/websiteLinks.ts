import { recordsIn, textOf, type UnknownRecord } from '@/utils/values'
import { unescapeLabel } from '../../model/links/markdownLink'
import { matchesOutsideCode, type TextMatch } from './matches'

export interface WebsiteLink {
  url: string
  label: string
  /** Tried first. */
  icon: string
  fallbackIcon: string
}

/** Link texts that say nothing, in lower case; the site's name shows instead. */
const GenericLinkLabels = new Set(
  `link, website, web page, source, original source, read more, learn more, click, click here, open, here, visit,
  official website, official page, 网页, 网站, 来源, 链接, 点击, 点击查看, 点击这里, 访问网站, 官方网站, 官方页面,
  原文, 原文链接, 原文連結, 阅读原文, 閱讀原文, 查看原文, 了解更多`.split(/,\s+/),
)

const MAX_HOST_LENGTH = 253
const PrivateSuffix =
  /\.(?:localhost|local|localdomain|internal|lan|home|home\.arpa|test|invalid|example|corp|intranet|private|onion)$/
const HostLabel = /^[a-z0-9](?:[a-z0-9-]*[a-z0-9])?$/
/** Also matches escapes, to step over them: a search from each of many escaped brackets would take quadratic time. */
const LinkShape =
  /\\[\\[]|\[((?:[^\\[\]\r\n]|\\.)*)\]\((https?:\/\/[^\s()<>]+(?:\([^\s()<>]*\)[^\s()<>]*)*)(?:\s+"[^"\r\n]*")?\)/gi

/** A chip loads its site's icon unasked, so an answer must not be able to aim one at the user's own network. */
export function parsePublicWebUrl(url: unknown): { hostname: string; protocol: string } | undefined {
  const match = typeof url === 'string' && !/[\s<>"\\]/.test(url) && /^(https?):\/\/([^/?#]+)/i.exec(url)
  if (!match) return undefined

  const hostname = match[2].toLowerCase().replace(/\.$/, '')
  if (hostname.length > MAX_HOST_LENGTH || PrivateSuffix.test(hostname)) return undefined
  const labels = hostname.split('.')
  const isName = labels.length > 1 && labels.every(label => HostLabel.test(label)) && /\.[a-z][^.]*$/.test(hostname)
  return isName ? { hostname, protocol: match[1].toLowerCase() } : undefined
}

function websiteLink(url: string, hostname: string, text: string, sources: UnknownRecord[]): WebsiteLink {
  const source =
    sources.find(entry => entry.url === url) ??
    sources.find(entry => parsePublicWebUrl(entry.url)?.hostname === hostname)
  const saysNothing = !text || GenericLinkLabels.has(text.toLowerCase()) || /^https?:\/\//i.test(text)
  const fallbackIcon = `https://${hostname}/favicon.ico`
  const siteIcon = textOf(source?.site_icon_url) ?? ''
  return {
    url,
    label: textOf(source?.site_name)?.trim() || (saysNothing ? hostname : text),
    icon: parsePublicWebUrl(siteIcon)?.protocol === 'https' ? siteIcon : fallbackIcon,
    fallbackIcon,
  }
}

/** `sources` are the pages that the run visited, as the gateway reports them. */
export function findWebsiteLinks(text: string, sources?: unknown): (TextMatch & { website: WebsiteLink })[] {
  return matchesOutsideCode(text, LinkShape).flatMap(({ start, end, groups: [label, url] }) => {
    const hostname = parsePublicWebUrl(url)?.hostname
    if (!hostname || text[start - 1] === '!' || text[start - 1] === '\\') return []
    return { start, end, website: websiteLink(url, hostname, unescapeLabel(label).trim(), recordsIn(sources)) }
  })
}
