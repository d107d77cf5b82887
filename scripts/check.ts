import { spawn } from 'node:child_process'

/** The command, and what lets it write what it can mend. */
const CHECKS: [name: string, command: string[], mending?: string][] = [
  ['Types', ['tsc']],
  ['Styles', ['stylelint', '{src,study-query,gallery}/**/*.css'], '--fix'],
  ['Lint', ['oxlint', '--type-aware', '--deny-warnings'], '--fix'],
  ['Format', ['biome', 'format'], '--write'],
]

/** Runs a program of an installed package; its output is kept together, so that the checks can run side by side. */
function run([program, ...args]: string[]): Promise<{ code: number | null; output: string }> {
  return new Promise((resolve, reject) => {
    let output = ''
    const child = spawn(`node_modules/.bin/${program}`, args, {
      // With CI set, the linter colours even a log file.
      env: { ...process.env, CI: undefined, ...(process.stdout.isTTY && { FORCE_COLOR: '1' }) },
      shell: process.platform === 'win32',
    })
    for (const stream of [child.stdout, child.stderr]) stream.setEncoding('utf8').on('data', text => (output += text))
    child.on('error', reject).on('close', code => resolve({ code, output }))
  })
}

async function check(name: string, command: string[]) {
  const start = performance.now()
  const { code, output } = await run(command)
  const seconds = ((performance.now() - start) / 1000).toFixed(1)
  console.log(`${code === 0 ? '' : output}${name}: ${code === 0 ? 'fine' : 'FAILED'} (${seconds} s)`)
  if (code !== 0) process.exitCode = 1
}

if (process.argv.includes('--fix')) {
  // One after the other: they write the same files.
  for (const [name, command, mending] of CHECKS) if (mending) await check(name, [...command, mending])
} else await Promise.all(CHECKS.map(([name, command]) => check(name, command)))
