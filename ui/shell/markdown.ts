import DOMPurify from 'dompurify'
import { Marked } from 'marked'

/** In longer paragraphs signs of emphasis stay as they are: 60 KB of them would take a minute, with the window frozen. */
const MAX_EMPHASISED = 10_000

const marked = new Marked({
  gfm: true,
  tokenizer: { emStrong: (rest) => (rest.length > MAX_EMPHASISED ? undefined : false) },
  renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') },
})

/**
 * Markdown as HTML that may be put into the page. It comes from strangers: nothing in it may run, ask for
 * input, restyle the page or fetch anything. Links keep their addresses; whoever shows them opens them
 * outside. What can't be read as Markdown stays plain text.
 */
export function renderMarkdown(markdown: string): string {
  if (!markdown) return ''
  try {
    return render(markdown)
  } catch (error) {
    // A thousand quotations inside each other, for one, are too many.
    console.warn('[markdown]', error)
    const plain = document.createElement('pre')
    plain.textContent = markdown
    return plain.outerHTML
  }
}

function render(markdown: string): string {
  return purifier().sanitize(marked.parse(markdown, { async: false }), {
    USE_PROFILES: { html: true },
    FORBID_TAGS: [
      'style',
      'form',
      'input',
      'button',
      'select',
      'textarea',
      'base',
      'meta',
      'link',
      'audio',
      'video',
      'source',
      'picture',
    ],
    FORBID_ATTR: ['style', 'srcset', 'background', 'poster', 'id', 'name', 'class'],
  })
}

let instance: ReturnType<typeof DOMPurify> | undefined

function purifier() {
  if (!instance) {
    instance = DOMPurify(window)
    instance.addHook('afterSanitizeAttributes', (element) => {
      const source = element.getAttribute('src')
      const words = element.getAttribute('alt') ?? ''
      // What is not fetched leaves its words: an empty frame would look like a fault.
      if (source !== null && !source.startsWith('data:image/')) element.replaceWith(words)
      // A picture without words for it is decoration.
      if (element.tagName === 'IMG') element.setAttribute('alt', words)
      // A click that nobody handles must not replace the application.
      if (element.tagName === 'A' && element.hasAttribute('href')) {
        element.setAttribute('target', '_blank')
        element.setAttribute('rel', 'noopener noreferrer')
      }
    })
  }
  return instance
}
