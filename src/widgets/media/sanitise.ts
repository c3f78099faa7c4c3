import DOMPurify from 'dompurify'
import { parseAddress } from '../../../shared/basics/address'
import { text } from '../../../shared/texts'
import { directLines } from './line-directions'

/**
 * The allowed style properties: text and boxes, but nothing that positions an element over the page or
 * loads a file.
 */
const safeStyle =
  /^(color|background-color|font(-\w+)*|text-(align|decoration|indent|transform)(-\w+)*|line-height|letter-spacing|vertical-align|white-space(-\w+)*|list-style-type|((min|max)-)?(width|height)|(margin|padding|border)(-\w+)*|float|clear|display)$/

const purifier = DOMPurify(window)

purifier.addHook('afterSanitizeAttributes', node => {
  if ('style' in node) keepSafeStyles(node as HTMLElement)
  if (node.nodeName === 'A' && node.hasAttribute('href')) {
    node.setAttribute('target', '_blank')
    node.setAttribute('rel', 'noopener noreferrer')
  }
  if (node.nodeName === 'IFRAME') keepSafeFrame(node)
})

/**
 * Makes HTML from people and the content safe. Formatting, tables, pictures, MathML and HTTPS frames
 * are kept; scripts, event handlers and forms are removed. All HTML must go through this function. The lines get the
 * direction of the language.
 */
export function sanitise(markup: string, language = ''): DocumentFragment {
  return purifier.sanitize(directLines(markup, language), {
    USE_PROFILES: { html: true, mathMl: true },
    ADD_TAGS: ['iframe'],
    ADD_ATTR: ['allowfullscreen', 'target'],
    FORBID_TAGS: ['style', 'form', 'input', 'button', 'textarea', 'select', 'option', 'dialog'],
    ALLOW_DATA_ATTR: false,
    SANITIZE_NAMED_PROPS: true,
    RETURN_DOM_FRAGMENT: true,
  })!
}

function keepSafeStyles(element: HTMLElement) {
  if (!element.hasAttribute('style')) return
  for (const property of [...element.style]) {
    const value = element.style.getPropertyValue(property)
    if (!safeStyle.test(property) || /^initial$|url|image|\(.*\(/i.test(value)) {
      element.style.removeProperty(property)
    }
  }
  if (element.style.length === 0) element.removeAttribute('style')
}

/** The security policy of the page lists the hosts whose frames the browser loads. */
function mayBeFramed({ origin }: URL) {
  const policy = document.querySelector<HTMLMetaElement>('meta[http-equiv=Content-Security-Policy]')
  const [, hosts] = /frame-src ([^;]*)/.exec(policy?.content ?? '') ?? []
  return hosts === undefined || hosts.split(' ').includes(origin)
}

/**
 * Removes frames from our own address, since they could escape their sandbox, and replaces those that
 * the browser would refuse by links.
 */
function keepSafeFrame(frame: Element) {
  const source = frame.getAttribute('src') ?? ''
  const address = parseAddress(source)
  if (address?.protocol !== 'https:' || address.origin === location.origin) {
    frame.remove()
    return
  }
  if (!mayBeFramed(address)) {
    const link = document.createElement('a')
    Object.assign(link, { href: address.href, target: '_blank', rel: 'noopener noreferrer' })
    link.textContent = text('seeDetails')
    frame.replaceWith(link)
    return
  }
  frame.setAttribute('src', address.href)
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-presentation allow-popups')
  frame.setAttribute('loading', 'lazy')
}
