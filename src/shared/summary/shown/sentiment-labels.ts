/** The fixed words of the sentiment and the action items, in the languages of the interface. */

const FIELDS = [
  'overallSentiment',
  'keyFactors',
  'toneChanges',
  'notableSentiments',
  'byTopic',
  'byParticipant',
  'veryPositive',
  'positive',
  'mixed',
  'neutral',
  'negative',
  'veryNegative',
  'due',
  'priority',
  'priorityHigh',
  'priorityMedium',
  'priorityLow',
  'context',
] as const

/**
 * The type follows from FIELDS, so a name added there becomes a required key here and a valid
 * field in the code that localizes. The compiler does not check the strings in WORDS against it:
 * each language needs a word for the new field, at the same position.
 */
export type SentimentLabels = Record<(typeof FIELDS)[number], string>

/** In the order of `FIELDS`. The English words are those that the prompts ask for. */
const WORDS: Record<string, string> = {
  en: 'Overall Sentiment|Key Factors|Tone Changes|Notable Sentiments|By Topic|By Participant|Very positive|Positive|Mixed|Neutral|Negative|Very negative|Due|Priority|High|Medium|Low|Context',
  ar: 'الانطباع العام|العوامل الرئيسية|تغيرات النبرة|انطباعات لافتة|حسب الموضوع|حسب المشارك|إيجابي جدًا|إيجابي|مختلط|محايد|سلبي|سلبي جدًا|الموعد|الأولوية|عالية|متوسطة|منخفضة|السياق',
  da: 'Samlet stemning|Vigtigste faktorer|Skift i tonen|Bemærkelsesværdige stemninger|Efter emne|Efter deltager|Meget positiv|Positiv|Blandet|Neutral|Negativ|Meget negativ|Frist|Prioritet|Høj|Mellem|Lav|Sammenhæng',
  de: 'Gesamtstimmung|Hauptfaktoren|Stimmungswechsel|Auffällige Stimmungen|Nach Thema|Nach Teilnehmer|Sehr positiv|Positiv|Gemischt|Neutral|Negativ|Sehr negativ|Fällig|Priorität|Hoch|Mittel|Niedrig|Zusammenhang',
  es: 'Tono general|Factores clave|Cambios de tono|Tonos destacados|Por tema|Por participante|Muy positivo|Positivo|Mixto|Neutro|Negativo|Muy negativo|Fecha límite|Prioridad|Alta|Media|Baja|Contexto',
  fi: 'Yleinen tunnelma|Tärkeimmät tekijät|Sävyn muutokset|Huomattavat tunnelmat|Aiheittain|Osallistujittain|Erittäin myönteinen|Myönteinen|Vaihteleva|Neutraali|Kielteinen|Erittäin kielteinen|Määräaika|Tärkeys|Korkea|Keskitaso|Matala|Tausta',
  fr: 'Ambiance générale|Facteurs clés|Changements de ton|Ambiances marquantes|Par sujet|Par participant|Très positif|Positif|Mitigé|Neutre|Négatif|Très négatif|Échéance|Priorité|Haute|Moyenne|Basse|Contexte',
  hi: 'समग्र भावना|मुख्य कारण|लहजे में बदलाव|उल्लेखनीय भावनाएँ|विषय के अनुसार|प्रतिभागी के अनुसार|बहुत सकारात्मक|सकारात्मक|मिश्रित|तटस्थ|नकारात्मक|बहुत नकारात्मक|नियत तिथि|प्राथमिकता|उच्च|मध्यम|निम्न|संदर्भ',
  id: 'Suasana keseluruhan|Faktor utama|Perubahan nada|Suasana yang menonjol|Menurut topik|Menurut peserta|Sangat positif|Positif|Campuran|Netral|Negatif|Sangat negatif|Tenggat|Prioritas|Tinggi|Sedang|Rendah|Konteks',
  it: 'Tono generale|Fattori chiave|Cambi di tono|Toni degni di nota|Per argomento|Per partecipante|Molto positivo|Positivo|Misto|Neutro|Negativo|Molto negativo|Scadenza|Priorità|Alta|Media|Bassa|Contesto',
  ja: '全体の雰囲気|主な要因|雰囲気の変化|目立った感情|トピック別|参加者別|とても肯定的|肯定的|賛否混在|中立|否定的|とても否定的|期限|優先度|高|中|低|背景',
  ko: '전체 분위기|주요 요인|어조 변화|두드러진 감정|주제별|참가자별|매우 긍정적|긍정적|엇갈림|중립적|부정적|매우 부정적|기한|우선순위|높음|보통|낮음|맥락',
  nb: 'Samlet stemning|Viktigste faktorer|Endringer i tonen|Merkbare stemninger|Etter emne|Etter deltaker|Svært positiv|Positiv|Blandet|Nøytral|Negativ|Svært negativ|Frist|Prioritet|Høy|Middels|Lav|Sammenheng',
  nl: 'Algemene sfeer|Belangrijkste factoren|Veranderingen van toon|Opvallende stemmingen|Per onderwerp|Per deelnemer|Heel positief|Positief|Gemengd|Neutraal|Negatief|Heel negatief|Deadline|Prioriteit|Hoog|Gemiddeld|Laag|Context',
  pl: 'Ogólny nastrój|Kluczowe czynniki|Zmiany tonu|Wyraźne nastroje|Według tematu|Według uczestnika|Bardzo pozytywny|Pozytywny|Mieszany|Neutralny|Negatywny|Bardzo negatywny|Termin|Priorytet|Wysoki|Średni|Niski|Kontekst',
  pt: 'Tom geral|Fatores principais|Mudanças de tom|Tons marcantes|Por tópico|Por participante|Muito positivo|Positivo|Misto|Neutro|Negativo|Muito negativo|Prazo|Prioridade|Alta|Média|Baixa|Contexto',
  ru: 'Общее настроение|Основные факторы|Изменения тона|Заметные настроения|По темам|По участникам|Очень положительное|Положительное|Смешанное|Нейтральное|Отрицательное|Очень отрицательное|Срок|Приоритет|Высокий|Средний|Низкий|Контекст',
  sv: 'Övergripande stämning|Viktigaste faktorer|Förändringar i tonen|Märkbara stämningar|Per ämne|Per deltagare|Mycket positiv|Positiv|Blandad|Neutral|Negativ|Mycket negativ|Förfaller|Prioritet|Hög|Medel|Låg|Sammanhang',
  tr: 'Genel hava|Başlıca etkenler|Ton değişiklikleri|Öne çıkan duygular|Konuya göre|Katılımcıya göre|Çok olumlu|Olumlu|Karışık|Nötr|Olumsuz|Çok olumsuz|Son tarih|Öncelik|Yüksek|Orta|Düşük|Bağlam',
  zh: '整体氛围|关键因素|语气变化|值得注意的情绪|按主题|按参与者|非常积极|积极|褒贬不一|中性|消极|非常消极|截止日期|优先级|高|中|低|背景',
}

/**
 * Built once, when the module loads, by pairing the words of each language with FIELDS by
 * position. In German, index 8 of the words is "Gemischt" and index 8 of FIELDS is "mixed", so the
 * label for mixed is "Gemischt".
 */
export const SENTIMENT_LABELS: Record<string, SentimentLabels> = Object.fromEntries(
  Object.entries(WORDS).map(([language, words]) => {
    // The bar separates the words, so no word may contain one. A word left out in the middle moves
    // all later ones up by one field, and a list that is too short leaves the last fields
    // undefined. The cast below hides both from the compiler, so count 18 words when a language is
    // added or changed.
    const texts = words.split('|')
    return [language, Object.fromEntries(FIELDS.map((field, index) => [field, texts[index]])) as SentimentLabels]
  }),
)

/**
 * This is the same object as the entry in the table, not a copy. isEnglishOnly compares by
 * identity and depends on that; with a copy here, "en" would no longer count as English.
 */
const ENGLISH = SENTIMENT_LABELS.en as SentimentLabels

/** `pt-BR` takes the words of `pt`. A language without its own gets the English ones. */
export function sentimentLabelsOf(language: string): SentimentLabels {
  // Case and region are ignored: "PT-br" and "pt_BR" both become "pt". A code such as "cs", which
  // has no row, falls through to ENGLISH. The caller gets the shared object of the table, so a
  // change to it would show up everywhere that language is used.
  return SENTIMENT_LABELS[language.toLowerCase().split(/[-_]/)[0] ?? ''] ?? ENGLISH
}

/**
 * True for "en" and "en-GB", and also for a language without a row, because both end at the same
 * object. The functions that localize use this to return early and leave the English words in
 * place, so an unlisted language shows the stored text instead of a partly translated one.
 */
export function isEnglishOnly(language: string): boolean {
  return sentimentLabelsOf(language) === ENGLISH
}
