// @vitest-environment node
import { expect, it } from 'vitest'
import { parseMarkdownBlocks, parseMarkdownInline, type MarkdownSpan } from './markup'

/**
 * Neighbouring plain characters must come out as one span: two text spans side by side would not
 * equal the single one that is expected here.
 */
const text = (value: string): MarkdownSpan => ({ type: 'text', text: value })
/**
 * Written out a second time, as the parser keeps its font table to itself: a change there has to
 * be repeated here.
 */
const mono = 'ui-monospace, SFMono-Regular, Menlo, Consolas, monospace'

// Each row holds a source and its complete spans in order. `@[font=constructor](a)` guards the
// own-key check: a plain object inherits `constructor`, so a bare lookup would find a function and
// take it for a font. `\\)` is one backslash and a parenthesis in the source, and the backslash
// stays in the text.
it.each<[string, MarkdownSpan[]]>([
  [
    'a **b** *c* `d`',
    [
      text('a '),
      { type: 'bold', text: 'b' },
      text(' '),
      { type: 'italic', text: 'c' },
      text(' '),
      { type: 'code', text: 'd' },
    ],
  ],
  ['[site](https://a.test)!', [{ type: 'link', text: 'site', url: 'https://a.test' }, text('!')]],
  ['[mail](MAILTO:a@b.test)', [{ type: 'link', text: 'mail', url: 'MAILTO:a@b.test' }]],
  ['![](http://a.test/1.png)', [{ type: 'image', alt: '', url: 'http://a.test/1.png' }]],
  ['@[video](https://a.test/1.mp4)', [{ type: 'video', url: 'https://a.test/1.mp4' }]],
  // An unsafe address leaves the source, in one piece with the text around it.
  ['see [this](javascript:alert) now', [text('see [this](javascript:alert) now')]],
  ['![x](data:image/svg+xml,x)', [text('![x](data:image/svg+xml,x)')]],
  ['@[video](file:///a)', [text('@[video](file:///a)')]],
  ['[a b](https://a.test/x y)', [text('[a b](https://a.test/x y)')]],
  // Styled spans end at the matching parenthesis and nest.
  [
    '@[color=#F00](call(now)) ok',
    [{ type: 'styled', style: { color: '#F00' }, parts: [text('call(now)')] }, text(' ok')],
  ],
  [
    '@[font=mono](a @[size=14px](b))',
    [
      {
        type: 'styled',
        style: { font: mono },
        parts: [text('a '), { type: 'styled', style: { size: 14 }, parts: [text('b')] }],
      },
    ],
  ],
  ['@[size=12](a \\) b)', [{ type: 'styled', style: { size: 12 }, parts: [text('a \\) b')] }]],
  ['@[size=40](big)', [text('@[size=40](big)')]],
  ['@[color=red](a)', [text('@[color=red](a)')]],
  ['@[font=constructor](a)', [text('@[font=constructor](a)')]],
  ['@[size=14](open', [text('@[size=14](open')]],
])('reads %s', (source, spans) => {
  expect(parseMarkdownInline(source)).toEqual(spans)
})

it('makes blocks of lines', () => {
  // The first entry holds two lines parted by `\r\n`, the others are joined by `\n`, so both
  // endings are tried. The two list entries make one list despite the empty line and the different
  // signs. In the `right` line the parenthesis closes too early for alignment, and `not` is no
  // address for a link.
  const source = [
    '# One\r\n### Three',
    '#### Four',
    '- a',
    '',
    '*  **b**',
    '@[center](in (the) middle)',
    '@[right](not) alone',
    '-no entry',
  ].join('\n')
  expect(parseMarkdownBlocks(source)).toEqual([
    { type: 'heading', level: 1, parts: [text('One')] },
    { type: 'heading', level: 3, parts: [text('Three')] },
    { type: 'paragraph', align: 'left', parts: [text('#### Four')] },
    { type: 'list', items: [[text('a')], [{ type: 'bold', text: 'b' }]] },
    { type: 'paragraph', align: 'center', parts: [text('in (the) middle')] },
    { type: 'paragraph', align: 'left', parts: [text('@[right](not) alone')] },
    { type: 'paragraph', align: 'left', parts: [text('-no entry')] },
  ])
  expect(parseMarkdownBlocks(null)).toEqual([])
})
