/** In escaped text. The lengths are bounded, or a long word would be searched again from each of its letters. */
const WebAddress =
  /\b(?:[a-z][a-z\d+.-]{1,20}:\/\/|www\.)(?:(?!&(?:lt|gt|quot);)[^\s*，。；：、！？（）【】《》“”\ue000\ue001])+/gi
const MailAddress = /[a-z\d][\w.+-]{0,63}@[\w-]+\.[\w.-]+/gi

export function holdsAddress(text: string): boolean {
  return text.includes('://') || text.includes('www.') || text.includes('@')
}

/** Replaces the addresses that stand in a text without being links, such as "https://x.cn/index_detail_000300". */
export function replaceAddresses(text: string, write: (address: string) => string): string {
  if (!holdsAddress(text)) return text
  const replaceOne = (written: string) => {
    // Marks at the end close an emphasis around the address.
    let end = written.length
    while (written[end - 1] === '_' || written[end - 1] === '~') end--
    return write(written.slice(0, end)) + written.slice(end)
  }
  return text.replace(WebAddress, replaceOne).replace(MailAddress, replaceOne)
}
