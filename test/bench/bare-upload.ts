/*
 * Times a whole upload: asking the service for a plan, sending the parts from a child process, and
 * reporting completion. The plan goes to the child through its standard input, and the child's
 * exit code tells whether the parts arrived.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { statSync } from 'node:fs'
import { basename } from 'node:path'
import type { StartedUpload } from '@shared/cloud/uploads'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { time } from './figures'

/**
 * How long a bare program takes to stream a file to the service, which takes a large one only in parts. They come from a
 * process of its own, as those of the application do.
 */
export async function streamBare(
  cloud: TestCloud,
  account: TestAccount,
  path: string,
  contentType: string,
): Promise<number> {
  return time(async () => {
    const file = { filename: basename(path), contentType, sizeBytes: statSync(path).size }
    const { mediaId, multipartUpload } = (await cloud.call<StartedUpload>(account, 'POST', '/upload/start', file)).body
    // With `-e` there is no script name in `process.argv`, so the path is at index 1, where STREAM
    // reads it.
    const child = spawn(process.execPath, ['-e', STREAM, path], { stdio: ['pipe', 'inherit', 'inherit'] })
    // Closing the input matters: the child reads it to the end before it sends anything.
    child.stdin.end(JSON.stringify(multipartUpload))
    const [code] = await once(child, 'exit')
    // A reply other than 200 rejects in the child, and Node ends with a code other than 0 on an
    // unhandled rejection.
    if (code !== 0) throw new Error('The bare requests failed')
    await cloud.call(account, 'POST', '/upload/complete', { mediaId, skipAutoTranscription: true })
  })
}

/**
 * Sends the parts one after another. With 25 bytes in parts of 10, part 3 starts at 20 and ends at
 * 25, so its length is 5. `createReadStream` includes its last byte, hence `end - 1`, here 24.
 */
const STREAM = `
  const { createReadStream, readFileSync, statSync } = require('fs')
  const { parts, partSizeBytes } = JSON.parse(readFileSync(0, 'utf8'))
  const [, path] = process.argv
  const { size } = statSync(path)
  const put = ({ url, partNumber }) => new Promise((resolve, reject) => {
    const start = (partNumber - 1) * partSizeBytes
    const end = Math.min(start + partSizeBytes, size)
    const request = require('http').request(url, { method: 'PUT', headers: { 'Content-Length': end - start } })
    request.on('error', reject).on('response', (reply) => {
      reply.resume().on('end', reply.statusCode === 200 ? resolve : () => reject(new Error(reply.statusCode)))
    })
    createReadStream(path, { start, end: end - 1, highWaterMark: 1024 * 1024 }).pipe(request)
  })
  void (async () => {
    for (const part of parts) await put(part)
  })()`
