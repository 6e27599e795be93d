/**
 * The program that asks Windows to read images. It takes a line for each (an id, a tab and the file in base64) and
 * answers each with a line of JSON, in which texts are base64 as well.
 */
import { isRecord, parseJson, textsOf } from '@shared/json'
import type { OcrUnavailableError } from './engine'

/**
 * The first two shapes tell how the start went: the script sends one of them before it reads any
 * input, and ends after `unavailable`. The other two answer one image each and carry its id. The
 * language comes only with `ready`, since one recogniser serves the whole run.
 */
type HelperLine =
  | { event: 'ready'; language: string | null; languages: string[] }
  | { event: 'unavailable'; reason: OcrUnavailableError['reason']; message: string }
  | { id: string; ok: true; text: string }
  | { id: string; ok: false; error: string }

/** Without a double quote, since it travels as an argument. Windows reads no image that is larger than it says. */
const WINDOWS_OCR_SCRIPT = `
$ErrorActionPreference = 'Stop'

function Encode($text) { [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes([string]$text)) }

function Send($message) {
  [Console]::Out.WriteLine((ConvertTo-Json $message -Compress))
  [Console]::Out.Flush()
}

function Await($operation, $type) {
  $toTask.MakeGenericMethod($type).Invoke($null, @($operation)).GetAwaiter().GetResult()
}

function Read-Text($bytes) {
  $memory = New-Object IO.MemoryStream (, $bytes)
  $stream = [IO.WindowsRuntimeStreamExtensions]::AsRandomAccessStream($memory)
  $decoder = Await ([Windows.Graphics.Imaging.BitmapDecoder]::CreateAsync($stream)) ([Windows.Graphics.Imaging.BitmapDecoder])
  $longest = [Math]::Max($decoder.PixelWidth, $decoder.PixelHeight)
  $largest = [Windows.Media.Ocr.OcrEngine]::MaxImageDimension
  if ($longest -le $largest) {
    $reading = $decoder.GetSoftwareBitmapAsync()
  } else {
    $transform = New-Object Windows.Graphics.Imaging.BitmapTransform
    $transform.ScaledWidth = [uint32][Math]::Max(1, [Math]::Floor($decoder.PixelWidth * $largest / $longest))
    $transform.ScaledHeight = [uint32][Math]::Max(1, [Math]::Floor($decoder.PixelHeight * $largest / $longest))
    $transform.InterpolationMode = 'Fant'
    $reading = $decoder.GetSoftwareBitmapAsync('Bgra8', 'Premultiplied', $transform, 'IgnoreExifOrientation', 'DoNotColorManage')
  }
  $bitmap = Await $reading ([Windows.Graphics.Imaging.SoftwareBitmap])
  $result = Await ($ocr.RecognizeAsync($bitmap)) ([Windows.Media.Ocr.OcrResult])
  @($result.Lines | ForEach-Object { $_.Text }) -join [string][char]10
}

try {
  Add-Type -AssemblyName System.Runtime.WindowsRuntime
  $null = [Windows.Media.Ocr.OcrEngine, Windows.Foundation, ContentType = WindowsRuntime]
  $null = [Windows.Media.Ocr.OcrResult, Windows.Foundation, ContentType = WindowsRuntime]
  $null = [Windows.Graphics.Imaging.BitmapDecoder, Windows.Graphics, ContentType = WindowsRuntime]
  $null = [Windows.Graphics.Imaging.BitmapTransform, Windows.Graphics, ContentType = WindowsRuntime]
  $null = [Windows.Graphics.Imaging.SoftwareBitmap, Windows.Graphics, ContentType = WindowsRuntime]
  $toTask = [WindowsRuntimeSystemExtensions].GetMethods() | Where-Object {
    $_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 -and
    $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncOperation\`1'
  } | Select-Object -First 1
  $ocr = [Windows.Media.Ocr.OcrEngine]::TryCreateFromUserProfileLanguages()
} catch {
  Send @{ event = 'unavailable'; reason = 'failed'; message = (Encode $_.Exception.GetBaseException().Message) }
  exit
}
if ($null -eq $ocr) {
  Send @{ event = 'unavailable'; reason = 'no_language'; message = (Encode 'Windows can read none of the languages of this profile') }
  exit
}
$languages = @([Windows.Media.Ocr.OcrEngine]::AvailableRecognizerLanguages | ForEach-Object { $_.LanguageTag })
Send @{ event = 'ready'; language = $ocr.RecognizerLanguage.LanguageTag; languages = $languages }

while ($null -ne ($line = [Console]::In.ReadLine())) {
  $id, $image = $line.Split([char]9)
  if (-not $image) { continue }
  try {
    $text = Read-Text ([Convert]::FromBase64String($image))
    Send @{ id = $id; ok = $true; text = (Encode $text) }
  } catch {
    Send @{ id = $id; ok = $false; error = (Encode $_.Exception.GetBaseException().Message) }
  }
  # A picture takes 30 MB outside of the memory that the collector watches.
  [GC]::Collect()
}
`

/**
 * The script leaves its standard input to the images and ends when that input is closed. It scales
 * a picture down when its longer side exceeds what the system accepts: if the limit were 10000, a
 * picture of 20000 by 5000 would be read at 10000 by 2500. A side never drops below one pixel,
 * however narrow the picture is.
 */
export function windowsHelperArgs(): string[] {
  // Without the profile, no start-up script of the user can delay the helper or print into its
  // output.
  return ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_OCR_SCRIPT]
}

/** Null for anything else, such as a warning of the program that runs the script. */
export function parseHelperLine(line: string): HelperLine | null {
  const value = parseJson(line.trim())
  if (!isRecord(value)) return null
  const { event, id, ok } = value
  if (event === 'ready') {
    const language = typeof value.language === 'string' ? value.language : null
    // Fields of a wrong type do not spoil the line, since the helper is ready all the same: a
    // language of 3 becomes null, and languages given as the text "fr" become an empty list.
    return { event, language, languages: textsOf(value.languages) }
  }
  if (event === 'unavailable') {
    // An unknown reason counts as `failed`, but its name is not lost: with the reason "odd" and no
    // message, the message becomes "odd". Only when both are missing does it read "unavailable".
    const reason = value.reason === 'no_language' ? 'no_language' : 'failed'
    const named = typeof value.reason === 'string' ? value.reason : ''
    return { event, reason, message: decode(value.message) || named || 'unavailable' }
  }
  // Events were handled above, so a line needs a text as id and a real boolean from here on. This
  // also drops unknown events, which have neither.
  if (typeof id !== 'string' || typeof ok !== 'boolean') return null
  // An empty text is a valid success, for a picture without any writing. An empty error is not
  // useful to anyone, so it gets a general one.
  return ok ? { id, ok, text: decode(value.text) } : { id, ok, error: decode(value.error) || 'OCR failed' }
}

/**
 * Base64 consists of ASCII characters only, so accented letters survive whatever encoding the
 * console of the helper uses. A missing or wrongly typed field gives an empty text, which lets the
 * callers fall back with `||`.
 */
function decode(text: unknown): string {
  return typeof text === 'string' ? Buffer.from(text, 'base64').toString() : ''
}
