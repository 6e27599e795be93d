/** The small words of the application's languages, which every sentence has, so that they tell nothing of a question. */
const STOP_WORDS = [
  // English
  `a about all also am an and any are as at be because been but by can could did do does for from get had has have he her
  him his how i if in into is it its just know like me might my no not of on one or our out said say says she should so
  some tell than that the their them then there these they this those to told too up us was we were what when where
  which who whom whose why will with would you your yes please find show give talk talked discuss discussed anything
  record recorded much many go goes going want wants let`,
  // German
  `aber alle als am an auch auf aus bei bin bis das dass dem den der des die diese dieser doch du ein eine einen einem
  einer er es für gab gibt habe haben hat hatte hatten ich ihr im ist ja kann man mein mir mit nach nicht noch nun nur ob oder
  sagte sagen sich sie sind so über um und uns von vor war waren warum was wann welche welcher wem wen wer werden wie wir
  wird wo worden wurde wurden zu zum zur viel viele wieviel`,
  // French
  `au aux avec ce ces cette comment combien dans de des dit dire du elle en est et eu il ils je la le les leur lui ma
  mais me mes moi mon ne nos notre nous on ont ou où par pas pour pourquoi qu quand que quel quelle quels quelles qui quoi
  sa sans se ses son sont sur ta te tes toi ton tu un une vos votre vous été était`,
  // Spanish, Portuguese, Italian
  `al algo con cómo como cuál cuándo cuando cuánto dijo del donde dónde el ella ellos en entre era es esa ese eso esta
  este esto fue ha hay la las le les lo los más me mi no nos nuestro o para pero por porque qué que quién quien se ser si
  sin sobre son su sus también te tiene un una uno y ya ao aos com da das de depois dele dela disse do dos e ela ele em
  foi isso isto já mais mas meu minha na nas não nem no nós o os ou pela pelo qual quais quando quem são sua suas seu seus
  também tem uma você che chi ci come cosa cui da dai dal dalla dei del della delle detto di dove è erano ha hanno ho i il
  in io la le lei li lo loro lui ma mi mio ne nel nella noi non o per perché più quale quali quando quanto questa questo
  se si sia sono su sul sulla suo ti tra tu un voi abbiamo cuánta cuántos cuántas quanti quante quanta quanto quantos quantas`,
  // Dutch, Danish, Norwegian, Swedish, Finnish
  `aan al als bij dan dat de deze die dit door een en er had hebben heeft het hij hoe hun ik in is je kan maar me met
  mijn naar niet nog of om onze ook op over te toen tot uit van veel voor waar waarom was wat we wel werd wie wij wordt ze
  zei zich zij zijn zou af at blev da den der deres det dig din eller en er et for fra få ham han har havde hende hun
  hvad hvem hvilken hvor hvordan hvorfor hvornår ikke jeg kan man med men mig min mit når og også om op os på sagde sig
  skal som til ud var vi vil være att av blev de dem den det du där efter ett från för han hans har hon hur hvis i inte
  jag kan man med men mig mot ni när nu och om oss på sa sade sin ska som så till under upp ut vad var varför vem vi
  vilken vilka är över hva hvilke noe når ble ja että en ei hän he ja jos joka kun kuka kuin mikä kuinka paljonko hoeveel veel mange mycket många miksi milloin missä
  mitä me minä mutta ne niin nyt oli olivat on ovat se sekä sinä tai te tämä vai`,
  // Polish, Turkish, Indonesian
  `ale co czy czemu dla do gdzie go i ich ile jak jaka jaki jakie jako je jego jej jest już kiedy kto która które który
  ma mi mnie my na nam nas nie o od on ona oni po pod przez się są ta tak tam te tego ten to tu ty w was we z za ze że
  żeby był była było byli ama bana ben bir biz bu çok da daha de değil diye en gibi hangi her için ile ise kadar kim kimin
  mi mı mu mü nasıl ne neden nerede niçin o olan olarak oldu onlar sen siz şu ve veya ya ada adalah akan apa apakah atau
  bagaimana bagi bahwa berapa bisa dalam dan dapat dari dengan di dia ini itu juga kami kamu kapan karena ke kepada kita
  mana mengapa mereka oleh pada saya sebagai siapa tentang tidak untuk yang`,
  // Russian
  `а без был была были было в вам вас весь во вот все всё вы где да для до его ее её если есть ещё же за и из или им их к
  как какая какие какой ко когда кто ли меня мне мы на нас не него нет ни но ну о об он она они от по под почему при про с
  сказал сказала сколько со так там то тоже только ты у уже чего чем что чтобы эта эти это этот я`,
  // Arabic, Hindi
  `أن إلى أو أي أين الذي التي ما ماذا متى من هل هذا هذه هو هي و في على عن كيف لماذا لم لا مع كان كانت قال قالت كم
  और का की के को क्या क्यों कब कहाँ कहा कैसे कौन में से है हैं था थी थे हम ने पर यह वह जो तो भी एक इस उस मैं`,
  // Korean, Japanese, Chinese
  `무엇 무엇을 뭐 뭐가 누가 누구 언제 어디 어디서 어떻게 왜 우리 우리가 그 이 저 것 그리고 대해 대한 어떤 했어 했나요 했습니까
  何 誰 何時 何処 私 私達 我们 我們 你们 他们 什么 什麼 怎么 怎麼 为什么 為什麼 哪里 哪裡 哪个 谁 是否 没有 我 你 他 她 的 了 是 在 有 和`,
]

/**
 * One set serves all languages, so a word added for one is dropped from questions in every other:
 * "war", listed as German, is also skipped in an English question. Repeats between the lists merge
 * here. Splitting at any white space lets the lists wrap over lines, but an entry can only be a
 * single word. askTerms compares words with a folded copy, so "für" is written with its accent and
 * still matches "fur". Runs of Han characters and their pairs are compared with this set as it
 * stands, so each written form, such as 什么 and 什麼, needs its own entry.
 */
export const stopWords: ReadonlySet<string> = new Set(STOP_WORDS.flatMap((words) => words.split(/\s+/)))
