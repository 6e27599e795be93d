/** Everyday English words, which a transcript most likely means as they stand. Regular endings are left off. */
const COMMON_WORDS = new Set(
  `able about above accept access account across act action actual add address admin after afternoon again against age
  agenda agent ago agree ahead air all allow almost alone along already also always among amount and another answer any
  anyone anything app apple apply approach approve april area argue arm around arrive art article ask assume attack
  attention august author available avoid away baby back bad bag balance ball band bank bar base basic bear beat because
  become bed been before began begin behind being believe bell below benefit best better between big bill bird bit black
  block blood blue board boat body bold bolt book border born both bottom bought box boy brain branch brand bread break
  bridge brief bright bring broad broke brother brought brown budget bug build built business busy but button buy call
  calm came camera camp can cancel canvas capital car card care career carry case cash cast catch cause cell center
  central certain chain chair challenge chance change channel charge chart chase chat cheap check child choice choose
  church circle city claim class clean clear click client clock close cloud club coach code coffee cold collect college
  color come comment common community company compare complete computer concern confirm connect consider contact contain
  content continue contract control cook cool copy core corner correct cost could count country couple course court
  cover craft create credit cross culture cup current cursor customer cut dark data date daughter day dead deal dear
  decide decision deep degree deliver demand depend describe design desk detail develop did die differ different
  difficult dinner direct discord discover discuss doctor document does dog dollar done door double doubt down draft
  draw dream dress drink drive drop dry during each early earth ease east easy eat edge effect effort eight either else
  email employee end energy engine enjoy enough enter entire equal error even evening event ever every everyone
  everything exact example excel expect experience expert explain express eye face fact factor fail fair fall family far
  farm fast father fault feature feed feel feet fell felt few field fight figure file fill film final finance find fine
  finish fire firm first fish fit five fix flat floor flow fly focus follow food foot for force forest forget form
  forward found four frame frank free fresh friday friend from front full fun function fund further future game garden
  gate gave general get gift girl give glad glass goal gold gone good got government grace grade grand grant great green
  ground group grow growth guess guest guide guy had hair half hall hand handle hang happen happy hard has have head
  health hear heard heart heat heavy held hello help her here high hill him hire his history hit hold hole home hope
  horse hospital host hot hotel hour house how however huge human hundred hunt idea image imagine impact important
  improve include increase industry information inside instead interest internal interview into invest issue item its
  job join judge july jump june just keep kept key kid kind king kitchen knew know lake land language large last late
  laugh launch law lay lead learn least leave left legal less let letter level lie life lift light like limit line
  linear link list listen little live load local lock long look loop lose loss lost lot loud love low luck lunch machine
  made mail main major make man manage many map march mark market master match material matter may maybe mean meant
  measure media medical meet member memory men mention message met method middle might mile milk million mind mine
  minute miss mix mode model modern moment monday money month more morning most mother motion mouth move movie much
  music must name nation natural nature near need network never new next nice night nine none normal north not note
  nothing notice notion now number object offer office official often oil okay old once one only open operation option
  order other our out outlook outside over own pack page paid pain paint pair paper parent park part partner party pass
  past path patient pattern pay peace people per percent perfect perform perhaps period person phase phone pick picture
  piece pitch place plain plan plane plant platform play please plus point police policy poor popular port position
  positive possible post power practice prepare present president press pressure pretty price print private probably
  problem process produce product professional profit program progress project promise proper protect prove provide
  public pull purpose push put quality quarter question quick quiet quite quote race radio rain raise ran range rate
  rather reach react read ready real reason receive recent record red reduce region relate release remain remember
  remove rent repeat reply report request require research resource respond response rest result return revenue review
  rich ride right ring rise risk river road rock role roll room root rose round route rule run rust safe said sale salt
  same sample saturday save saw say scale scene schedule school science scope score screen sea search season seat second
  section secure security see seem seen sell send senior sense sent series serious serve service session set seven
  several shall shape share sharp she sheet shell shift ship shop short shot should show side sign signal similar simple
  since sing single sister sit site situation six size sketch skill skin sky slack sleep slide slow small smart smile
  snow social soft software sold solid solution solve some someone something son song soon sorry sort sound source south
  space spark speak special speech speed spend spent split spoke sport spot spring sprint square stack staff stage stand
  standard star start state station status stay steam step stick still stock stone stop store storm story straight
  strategy stream street stress strike string strip stripe strong structure student study stuff style subject success
  such sugar suggest summary summer sun sunday supply support suppose sure surface swift switch system table take taken
  talk target task taste tax teach team tech technology tell ten term test text than thank that the their them theme
  then theory there these they thing think third this those though thought thousand thread three through throw thursday
  ticket time tiny title today together told tomorrow tone tonight too took tool top topic total touch tough tour toward
  town track trade traffic train travel treat tree trend trial trip trouble truck true trust truth try tuesday turn two
  type under understand union unit until update upon use user usual value various version very video view visit voice
  vote wait walk wall want war warm was watch water wave way weak wear weather web wednesday week weight welcome well
  went were west what wheel when where whether which while white who whole why wide wife wild will win wind window wine
  winter wire wise wish with within without woman women wonder wood word work world worry worse worth would write
  written wrong wrote yard yeah year yellow yes yesterday yet you young your zero zone zoom`.split(/\s+/),
)

/** What stands before the apostrophe of "don't" is read as a word, and may be somebody's name. */
const NEGATED_VERBS = new Set(['don', 'won', 'haven', 'aren', 'shan'])

/**
 * Takes one ending from the end of a word. The match that starts furthest left wins, so "boxes"
 * loses "es" and not just "s". Only one ending goes: "meeting" becomes "meet" and is found, but
 * "meetings" becomes "meeting", which is not in the list, and does not count as common.
 */
const ENDING_RE = /(?:ing|ed|er|es|ly|s)$/

/** `word` is in lower case. */
export function isCommonWord(word: string): boolean {
  // These have to be asked for first. None of them is in the big list, and none has an ending to
  // strip, so the steps below would call each of them uncommon. With true, `judge` does not treat
  // a lone "don" that has the letters of a term "Don" as a confident match.
  if (NEGATED_VERBS.has(word)) return true
  // A word without such an ending comes back unchanged, and the last line relies on that equality
  // to tell the two cases apart. Nothing guards the length of the stem: "ing" leaves an empty
  // text, which is harmless, as the list holds no empty entry.
  const stem = word.replace(ENDING_RE, '')
  // The word itself stays among the forms because the list has words that only look inflected:
  // "during" would be cut to "dur". The others undo what an ending does to the spelling. "worked"
  // gives "work" as the bare stem, "making" gives "mak" and with the "e" back "make", "companies"
  // gives "compani" and then "company", "stopped" gives "stopp" and then "stop". A form need not
  // be a real word; "worke" simply misses the list. The order does not matter, since one hit is
  // enough.
  const forms = [word, stem, `${stem}e`, stem.replace(/i$/, 'y'), stem.replace(/(.)\1$/, '$1')]
  // The repaired forms count only when an ending was really taken off. Otherwise "jun" would pass
  // as "june" and "carr" as "car", and names like these would be taken for everyday words. That
  // matters to the callers in `judge`: when all words of a span are common, a match of the same
  // letters is no longer confident, and a single common word that merely sounds like a short term
  // is not matched at all. A wider rule here therefore means fewer corrections made without
  // asking, and a narrower one means more.
  return (stem === word ? [word] : forms).some((form) => COMMON_WORDS.has(form))
}
