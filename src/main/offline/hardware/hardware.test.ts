/*
 * Runs the hardware probes on a made-up computer whose programs answer from a table of fixed
 * outputs. `Hardware` gets its platform, architecture and program runner from that computer, so
 * probe order, parsing and fallbacks run without real programs. Processor and memory figures still
 * come from the computer that runs the tests, so no case expects them.
 */
import { expect, test } from 'vitest'
import { Hardware } from './hardware'
import { countLinuxCores } from './physical-cores'

/** The keys are a program's name, optionally followed by its first argument. Any other program is missing. */
function computer(platform: NodeJS.Platform, outputs: Record<string, string>, arch = 'x64') {
  const started: string[] = []
  async function run(command: string, [first]: string[]) {
    // Noted before the lookup, so a missing program counts as started too.
    started.push(command)
    const output = outputs[`${command} ${first}`] ?? outputs[command]
    if (output === undefined) throw Object.assign(new Error('missing'), { code: 'ENOENT' })
    return output
  }
  return { hardware: new Hardware({ platform, arch, run }), started }
}

/**
 * The audio device names AMD but is not a display class, so it must be passed over. Of the other
 * two, NVIDIA outranks Intel although it is listed second.
 */
const LSPCI = `00:02.0 VGA compatible controller: Intel Corporation UHD Graphics 630
00:1f.3 Audio device: AMD Starship
01:00.0 3D controller: NVIDIA Corporation TU117M`

// Only the listed fields are compared. A program that fails leaves the detection undetermined,
// while one that runs and lists no adapter makes it `none`. In the `vulkaninfo` case on Linux the
// heaps are 256 and 4096 MiB, which gives 4 GB; the last size lacks DEVICE_LOCAL and is ignored.
test.each<[string, NodeJS.Platform, Record<string, string>, object]>([
  ['no program', 'win32', {}, { gpu: null, gpuDetection: 'undetermined', platformLabel: 'win' }],
  ['no adapter', 'linux', { lspci: '00:1f.3 Audio device: Intel' }, { gpu: null, gpuDetection: 'none' }],
  [
    'nvidia-smi',
    'win32',
    { 'nvidia-smi': 'NVIDIA GeForce RTX 3080 Ti, 12288\r\n' },
    { gpu: { vendor: 'nvidia', name: 'NVIDIA GeForce RTX 3080 Ti', vramGB: 12 }, hasAccelerator: true },
  ],
  [
    'integrated graphics',
    'win32',
    { wmic: '\r\nName=Intel(R) UHD Graphics 770\r\n' },
    { gpu: { vendor: 'intel' }, hasAccelerator: false, gpuDetection: 'detected' },
  ],
  [
    'the table before vulkaninfo',
    'win32',
    { 'powershell.exe': 'Intel(R) Iris(R) Xe\r\nAMD Radeon RX 7800 XT', vulkaninfo: 'size = 99999999999 DEVICE_LOCAL' },
    { gpu: { vendor: 'amd', vramGB: 16 } },
  ],
  [
    'the card beside integrated graphics, with its largest heap',
    'linux',
    { lspci: LSPCI, vulkaninfo: 'size = 268435456 DEVICE_LOCAL\nsize = 4294967296 DEVICE_LOCAL\nsize = 99999999999' },
    { gpu: { name: 'NVIDIA Corporation TU117M', vramGB: 4 } },
  ],
  [
    'an Intel Mac',
    'darwin',
    { system_profiler: '{"SPDisplaysDataType":[{"sppci_model":"Radeon Pro 560","spdisplays_vram":"1536 MB"}]}' },
    { gpu: { vendor: 'amd', vramGB: 1.5 }, platformLabel: 'mac' },
  ],
])('%s', async (_, platform, outputs, expected) => {
  expect(await computer(platform, outputs).hardware.detectHardware()).toMatchObject(expected)
})

// With `system_profiler` missing, the adapter comes from the platform and architecture alone.
test('Apple Silicon has an accelerator without any probe, and never starts nvidia-smi', async () => {
  const { hardware, started } = computer('darwin', {}, 'arm64')
  expect(await hardware.detectHardware()).toMatchObject({ gpu: { vendor: 'apple' }, hasAccelerator: true })
  expect(await hardware.getFreeVramMbNow()).toBeUndefined()
  expect(started).not.toContain('nvidia-smi')
})

test('total video memory is probed once, free memory every time', async () => {
  const { hardware, started } = computer('linux', { 'nvidia-smi': '8192\n24576\n12288\n' })
  expect([await hardware.getReliableVramMb(), await hardware.getReliableVramMb()]).toEqual([24576, 24576])
  await Promise.all([hardware.getFreeVramMbNow(), hardware.getFreeVramMbNow()])
  // One start for the total, whose promise the second call shares, and one for each reading of
  // free memory.
  expect(started).toHaveLength(3)
})

// Windows prints one figure for each processor package, so 16 and 16 make 32. Header lines count
// as 0, and a sum of 0 becomes null.
test.each<[NodeJS.Platform, Record<string, string>, number | null]>([
  ['darwin', { sysctl: '10\n' }, 10],
  ['darwin', {}, null],
  ['win32', { 'powershell.exe': '16\r\n16\r\n' }, 32],
  ['win32', { wmic: 'NumberOfCores\n---\nNumberOfCores=8\nNumberOfCores=8' }, 16],
  ['win32', { wmic: 'NumberOfCores=0' }, null],
])('physical cores on %s from %o', async (platform, outputs, cores) => {
  expect(await computer(platform, outputs).hardware.detectPhysicalCores()).toBe(cores)
})

test('on Linux, the threads of one core count once', () => {
  // Eight threads spread over packages 0 and 1 with cores 0 and 1 in each: threads 5 and 7 are
  // both package 1, core 1.
  const thread = (number: number) =>
    `processor\t: ${number}\nphysical id\t: ${number >> 2}\ncore id\t\t: ${number % 2}\n\n`
  expect(countLinuxCores([0, 1, 2, 3, 4, 5, 6, 7].map(thread).join(''))).toBe(4)
  // Without core ids the processor number tells the cores apart, and the block without a processor
  // line is skipped.
  expect(countLinuxCores('processor\t: 0\n\nprocessor\t: 1\n\nHardware\t: BCM2711\n')).toBe(2)
})
