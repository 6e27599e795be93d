/*
 * Checks with sample paths that `fromFolderOf` hides personal and folder names.
 */
import { expect, test } from 'vitest'
import { fromFolderOf } from './run-whisper'

test('on Windows neither the name of the person nor that of a chosen folder is in what the engine gets', () => {
  const data = 'C:\\Users\\Łukasz\\AppData\\Roaming\\Quorvel Desktop'
  const sound = `${data}\\sound\\a.wav`
  // The prompt has no backslash after `C:`, so it stays as it is; `d:` and `D:` count as one
  // drive.
  const args = ['-m', 'd:\\Głos\\small.bin', '--vad-model', 'D:\\Głos\\vad.bin', '--prompt', 'C: and D:', '-f', sound]
  expect(fromFolderOf(`${data}\\bin\\whisper-cli.exe`, args)).toEqual({
    ways: ['-m', 'D:small.bin', '--vad-model', 'D:vad.bin', '--prompt', 'C: and D:', '-f', '..\\sound\\a.wav'],
    folders: { '=C:': `${data}\\bin`, '=D:': 'd:\\Głos' },
  })
})
