/*
 * Filters the HTML in `nodes` by two lists of names and puts the rest in the host. An unlisted
 * element is noted as a fault, an unlisted attribute goes silently.
 */
import type { BuiltIn } from './builtIn'

/** What the element keeps, by its documentation. Any other element goes with all that it holds. */
const TRUSTED_TAGS = `a abbr address article aside b bdi bdo big blockquote br caption center cite code col colgroup dd
  del dir div dl dt em fieldset font footer h1 h2 h3 h4 h5 h6 header hr i img ins label legend li mark nav ol p pre q rt
  ruby s section small span strong sub sup table tbody td tfoot th thead tr tt u ul`.split(/\s+/)
const TRUSTED_ATTRIBUTES = 'class style dir span width height alt src start type colspan rowspan'.split(' ')

export const createRichText = (host: HTMLElement): BuiltIn => ({
  isLeaf: true,
  update({ nodes }, changed) {
    if (!changed('nodes')) return
    // The content of a template is inert: no picture loads and no script runs while it is
    // filtered.
    const template = document.createElement('template')
    template.innerHTML = String(nodes ?? '')
    // This list is static, so removing doesn't disturb the loop. Elements inside a removed one are
    // still visited and noted.
    for (const element of template.content.querySelectorAll('*')) {
      if (!TRUSTED_TAGS.includes(element.localName)) {
        window.notePlatformFault(`rich-text drops <${element.localName}>`)
        element.remove()
      }
      for (const name of element.getAttributeNames()) {
        if (!TRUSTED_ATTRIBUTES.includes(name)) element.removeAttribute(name)
      }
    }
    host.replaceChildren(template.content)
  },
})
