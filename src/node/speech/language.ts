/** Whisper's languages. `whisper-cli` takes and reports the code, `whisper-server` reports the name. */
const LANGUAGES = `
  af:afrikaans am:amharic ar:arabic as:assamese az:azerbaijani ba:bashkir be:belarusian bg:bulgarian bn:bengali
  bo:tibetan br:breton bs:bosnian ca:catalan cs:czech cy:welsh da:danish de:german el:greek en:english es:spanish
  et:estonian eu:basque fa:persian fi:finnish fo:faroese fr:french gl:galician gu:gujarati ha:hausa haw:hawaiian
  he:hebrew hi:hindi hr:croatian ht:haitian_creole hu:hungarian hy:armenian id:indonesian is:icelandic it:italian
  ja:japanese jw:javanese ka:georgian kk:kazakh km:khmer kn:kannada ko:korean la:latin lb:luxembourgish ln:lingala
  lo:lao lt:lithuanian lv:latvian mg:malagasy mi:maori mk:macedonian ml:malayalam mn:mongolian mr:marathi ms:malay
  mt:maltese my:myanmar ne:nepali nl:dutch nn:nynorsk no:norwegian oc:occitan pa:punjabi pl:polish ps:pashto
  pt:portuguese ro:romanian ru:russian sa:sanskrit sd:sindhi si:sinhala sk:slovak sl:slovenian sn:shona so:somali
  sq:albanian sr:serbian su:sundanese sv:swedish sw:swahili ta:tamil te:telugu tg:tajik th:thai tk:turkmen tl:tagalog
  tr:turkish tt:tatar uk:ukrainian ur:urdu uz:uzbek vi:vietnamese yi:yiddish yo:yoruba yue:cantonese zh:chinese`

/** Other codes and names of the same languages. */
const ALIASES = 'no:nb no:nob he:iw id:in yi:ji jw:jv tl:fil tl:filipino zh:cmn zh:mandarin my:burmese da:dansk'

const CODES = new Map(
  `${LANGUAGES} ${ALIASES}`
    .trim()
    .split(/\s+/)
    .flatMap((pair): [string, string][] => {
      const [code = '', name = ''] = pair.split(':')
      return [
        [code, code],
        [name.replace('_', ' '), code],
      ]
    }),
)

/**
 * Turns any language code or name into the code that whisper knows, else `auto`. Every language passes through here
 * on its way to an engine: for an unknown one, whisper ends without an error and without a transcript.
 */
export function engineLanguage(language: string | null | undefined): string {
  const [base = ''] = (language ?? '').trim().toLowerCase().split(/[-_]/)
  return CODES.get(base) ?? 'auto'
}
