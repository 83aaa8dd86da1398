// Keeps the folders of src/ in layers, and the files there and in service/ free of import cycles.
// A file may import from its own folder and from folders of a lower layer; what it needs from above it asks for
// through a registration that wiring.ts fills. Types alone may come from any layer: they are gone at run time.
import { readdirSync, readFileSync, existsSync, statSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const src = resolve(dirname(fileURLToPath(import.meta.url)), '../src')

const layers = [
  ['catalogue'],
  ['core'],
  ['data'],
  ['messages'],
  ['runtime'],
  ['auth', 'people'],
  ['social'],
  ['contacts'],
  ['calls'],
  ['communities'],
  ['bubbles'],
  ['conversation_extras'],
  ['conversation'],
  ['chat_home'],
  ['settings'],
  ['labs'],
]
const layerOf = new Map(layers.flatMap((names, rank) => names.map((name) => [name, rank])))

const files = [src, resolve(src, '../service')]
  .flatMap((folder) => readdirSync(folder, { recursive: true }).map((name) => join(folder, name)))
  .filter((name) => /\.(ts|vue)$/.test(name) && !/\.(test|d)\.ts$/.test(name))

function resolveImport(from, specifier) {
  const base = specifier.startsWith('@/')
    ? join(src, specifier.slice(2))
    : specifier.startsWith('.')
      ? resolve(dirname(from), specifier)
      : null
  if (!base) return null
  const found = [base, `${base}.ts`, `${base}.vue`, join(base, 'index.ts')].find(
    (name) => existsSync(name) && statSync(name).isFile(),
  )
  return found && /\.(ts|vue)$/.test(found) ? found : null
}

// `import(...)` is left out on purpose: what is loaded later cannot make a cycle at start.
const statement = /^\s*(?:import|export)\s+(?:[\w*\s{},$]+?\s+from\s+)?['"]([^'"]+)['"]/gm
const isOfTypes = /^\s*(?:import|export)\s+(?:type\b|\{(?:\s*type\s[^,}]+,?)+\s*\})/
const graph = new Map(
  files.map((file) => [
    file,
    [...readFileSync(file, 'utf8').matchAll(statement)]
      .map(([text, specifier]) => ({
        target: resolveImport(file, specifier),
        typesOnly: isOfTypes.test(text),
      }))
      .filter(({ target }) => target),
  ]),
)

const problems = []
const folder = (file) => relative(src, file).split('/')[0]
for (const [file, targets] of graph) {
  const own = layerOf.get(folder(file))
  if (own === undefined) continue // main.ts, App.vue, wiring.ts see everything
  for (const { target, typesOnly } of targets) {
    if (typesOnly) continue
    const other = layerOf.get(folder(target))
    if (folder(target) !== folder(file) && (other === undefined || other >= own))
      problems.push(
        `${relative(src, file)} must not import ${relative(src, target)}: that folder lies above it`,
      )
  }
}

const state = new Map()
function visit(file, path) {
  if (state.get(file) === 'done') return
  if (state.get(file) === 'open') {
    const cycle = [...path.slice(path.indexOf(file)), file].map((name) => relative(src, name))
    problems.push(`import cycle: ${cycle.join(' -> ')}`)
    return
  }
  state.set(file, 'open')
  for (const { target } of graph.get(file) ?? []) visit(target, [...path, file])
  state.set(file, 'done')
}
for (const file of graph.keys()) visit(file, [])

for (const problem of problems) console.error(problem)
if (problems.length) process.exit(1)
