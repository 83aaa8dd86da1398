// npm run bench: measures the production client with an account of 500 chats and 60,000 messages, and prints a table.
// `npm run bench -- scroll` measures only what has "scroll" in its name, `--runs 3` takes fewer repetitions.
import { loadavg } from 'node:os'
import { parseArgs } from 'node:util'
import { installPackages } from '../scripts/packages.mjs'

installPackages()
const { openStage } = await import('./stage.mjs')
const groups = await Promise.all([import('./start.mjs'), import('./cache.mjs'), import('./chat.mjs')])

const { values, positionals } = parseArgs({
  options: { runs: { type: 'string', default: '9' } },
  allowPositionals: true,
})
const wanted = groups
  .flatMap(({ measurements }) => Object.entries(measurements))
  .filter(([name]) => positionals.every((word) => name.includes(word)))

const round = (value) => Number(value.toPrecision(value < 100 ? 2 : 3))
const withUnit = (value, unit) => `${round(value)} ${unit}`.trim()

/** A line is a figure with the most it may be, in its own unit or in floors. */
function format({ what, value, unit = '', most, floor, mostFloors }) {
  const isMissed = value > most || value / floor > mostFloors
  const target = mostFloors ? `${mostFloors} floors` : withUnit(most, unit)
  return [
    what,
    withUnit(value, unit),
    floor ? `${round(value / floor)}` : '',
    target,
    isMissed ? 'missed' : '',
  ]
}

const stage = await openStage(Number(values.runs))
const lines = [['', 'Figure', 'Floors', 'At most', '']]
try {
  for (const [name, measure] of wanted) {
    console.log(`Measuring: ${name} ...`)
    for (const line of await measure(stage)) lines.push(format({ ...line, what: `${name}: ${line.what}` }))
  }
} finally {
  await stage.close()
}
const widths = lines[0].map((_, column) => Math.max(...lines.map((line) => line[column].length)))
console.log()
for (const line of lines)
  console.log(
    line
      .map((cell, column) => cell.padEnd(widths[column]))
      .join('  ')
      .trimEnd(),
  )
console.log(`\nMedians of ${values.runs} runs; the machine's load was ${loadavg()[0].toFixed(1)}.`)
