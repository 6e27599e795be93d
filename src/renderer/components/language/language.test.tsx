import { loadUiLanguage, previewUiLanguage } from '@renderer/lib/i18n'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { LanguageIcon } from './LanguageFlag'
import { LanguageSelect } from './LanguageSelect'
import { getLanguageCountryCode, getLanguageMeta, languageOptionLabel } from './labels'
import { getQwen3TargetLanguageCode, getQwen3TargetLanguageLabel, LANGUAGES } from './languages'

test.each([
  [null, 'Unknown', '??', ''],
  ['AUTO', 'Auto-detect', 'Auto', ''],
  ['ja', 'Japanese', 'JA', 'jp'],
  ['en-GB', 'English', 'EN', 'gb'],
  ['de_ch', 'German', 'DE', 'de'],
  ['xyz', 'XYZ', 'XYZ', ''],
])('%s is shown as %s', (code, label, short, countryCode) => {
  expect(getLanguageMeta(code)).toEqual({ label, short, countryCode })
})

test('an English name finds its flag too, and every offered language has its picture', () => {
  expect(['French', 'Auto-detect'].map(getLanguageCountryCode)).toEqual(['fr', ''])
  const { container } = render(LANGUAGES.map(({ value }) => <LanguageIcon key={value} value={value} />))
  expect(container.querySelectorAll('img')).toHaveLength(LANGUAGES.length - 1)
})

test('names follow the UI language, but prompts keep the English ones', async () => {
  await loadUiLanguage('de')
  previewUiLanguage('de')
  onTestFinished(() => previewUiLanguage(null))

  expect(getLanguageMeta('fr')).toMatchObject({ label: 'Französisch', short: 'FR' })
  expect(languageOptionLabel({ value: 'en_uk', label: 'English (UK)' })).toContain('Vereinigtes Königreich')
  expect([getQwen3TargetLanguageLabel('nl'), getQwen3TargetLanguageCode('Dutch')]).toEqual(['Dutch', 'nl'])
})

test('the picker tells automatic detection from nothing chosen', async () => {
  const onChange = vi.fn()
  const options = LANGUAGES.slice(0, 3).reverse()
  const { rerender } = render(
    <LanguageSelect value={undefined} placeholder="Choose" options={options} onChange={onChange} />,
  )
  await page.getByText('Choose').click()
  await page.getByRole('option').first().click()
  expect(onChange.mock.calls).toEqual([['']])

  rerender(<LanguageSelect value="" placeholder="Choose" options={options} onChange={onChange} />)
  await expect.element(page.getByRole('combobox')).toHaveTextContent('Auto-detect')
})
