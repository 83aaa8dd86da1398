// A browser that translates the page takes its texts out and puts elements in their place. Vue would go on with texts that
// nobody sees: here it gets each one back just before it touches it, and the browser translates it anew.
import { createRenderer, nodeOps, patchProp } from 'vue'

/** What stands in place of each text */
const translations = new WeakMap<Text, ChildNode[]>()

const isTranslation = (node: Node | null): node is ChildNode => node?.nodeName === 'FONT'

function remember(changes: MutationRecord[]): void {
  for (const { removedNodes, addedNodes, previousSibling } of changes) {
    const [text] = removedNodes
    if (!(text instanceof Text)) continue
    // Either it was replaced, or its translation came before it and it went then.
    const inPlace = addedNodes.length ? [...addedNodes] : [previousSibling]
    translations.set(text, inPlace.filter(isTranslation))
  }
}

const observer = new MutationObserver(remember)
observer.observe(document, { childList: true, subtree: true })

/** The same node, back in its place if that was a translation's */
function original<T extends Node>(node: T): T {
  if (node.parentNode || !(node instanceof Text)) return node
  remember(observer.takeRecords())
  const [first, ...others] = translations.get(node) ?? []
  first?.replaceWith(node)
  for (const other of others) other.remove()
  return node
}

const { insert, remove, setText, parentNode, nextSibling } = nodeOps

export const { createApp } = createRenderer<Node, Element>({
  ...nodeOps,
  patchProp,
  insert: (node, parent, anchor) => insert(original(node), parent, anchor && original(anchor)),
  remove: (node) => remove(original(node)),
  setText: (node, text) => setText(original(node), text),
  parentNode: (node) => parentNode(original(node)),
  nextSibling: (node) => nextSibling(original(node)),
})
