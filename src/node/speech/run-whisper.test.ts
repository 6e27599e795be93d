import { expect, test } from 'vitest'
import { fromFolderOf } from './run-whisper'

test('on Windows the name of the person is in no path that the engine gets', () => {
  const data = 'C:\\Users\\Łukasz\\AppData\\Roaming\\Quorvel Desktop'
  const args = ['-m', `${data}\\models\\small.bin`, '--prompt', 'C: and D:', '-f', 'D:\\Sounds\\a.wav']
  const plain = ['-m', '..\\models\\small.bin', '--prompt', 'C: and D:', '-f', 'D:\\Sounds\\a.wav']
  expect(fromFolderOf(`${data}\\bin\\whisper-cli.exe`, args)).toEqual(plain)
})
