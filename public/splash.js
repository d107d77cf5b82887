// Loads what an older browser lacks, before the app starts. The build has named both.
;(() => {
  // Read at once, because the browser knows the current script only while that script first runs,
  // not in a later callback. Where it is unknown, the empty object leaves both names undefined and
  // nothing more is loaded.
  const { needs, fallbacks } = (document.currentScript || {}).dataset || {}
  // Follows a dotted path down from window: "Array.prototype.at" looks up Array, then prototype,
  // then at. Once a step is missing, the && hands the empty value on instead of reading from it,
  // which would throw.
  const isThere = path => path.split('.').reduce((place, name) => place && place[name], window)
  // A single missing feature is enough to load the fallbacks. Written while the page is still
  // being parsed, the script tag lands right behind this one and blocks the parser, so the
  // fallbacks are there before later parts of the page are read.
  if (needs && !needs.split(' ').every(isThere)) document.write(`<script src="${fallbacks}"></script>`)
})()

// Greets in the browser's language while the app loads.
;(() => {
  const title = document.querySelector('#dashboard .title')
  const text = document.querySelector('#dashboard .text')
  // On a page without these two elements there is nothing to greet in.
  if (!title || !text) return

  // Regions in which a language is chosen. The first entry that fits wins: Switzerland is greeted in German.
  const subCodes = {
    de: ['AT', 'CH', 'LU', 'BE', 'LI'],
    ru: ['BY', 'KZ', 'KG', 'MD'],
    fr: 'CA CH BE LU MC CD CI SN CM MG CG NE ML TG GA BF GN'.split(' '),
    es: 'MX AR CO CL PE VE EC GT CU DO HN PY SV NI CR PA UY BO GQ'.split(' '),
    it: ['CH', 'SM', 'VA'],
    ja: ['JP'],
    pt: ['BR', 'AO', 'MZ', 'GW', 'CV', 'ST', 'GQ', 'TL'],
    tr: ['CY'],
    ar: 'AE EG IQ DZ MA TN LY SD YE SY LB KW OM QA BH JO PS MR TD DJ'.split(' '),
  }

  // The order within a language counts, as the texts are picked by position: greeting, privacy,
  // failed start, browser too old. A language needs an entry here under the same code as in
  // subCodes, and "en" must stay as the one used when none fits.
  const texts = {
    en: [
      'Thank you for using Quorl!',
      'Between Quorl users, your confidential information is always transmitted encrypted, through private and secure channels. Only the sender and the recipient store this data.',
      'Quorl could not start. Please check your internet connection and open Quorl again.',
      'Quorl cannot start in this browser. Please update it.',
    ],
    de: [
      'Danke für Ihren Besuch bei Quorl!',
      'Zwischen Benutzern von Quorl werden Ihre vertraulichen Informationen immer verschlüsselt über private und sichere Kanäle übertragen. Nur Absender und Empfänger speichern diese Daten.',
      'Quorl konnte nicht starten. Bitte prüfen Sie Ihre Internetverbindung und öffnen Sie Quorl erneut.',
      'Quorl kann in diesem Browser nicht starten. Bitte aktualisieren Sie ihn.',
    ],
    es: [
      'Gracias por utilizar Quorl!',
      'Entre usuarios de Quorl, su información confidencial se transmite siempre cifrada, por canales privados y seguros. Solo el remitente y el destinatario guardan estos datos.',
      'Quorl no ha podido iniciarse. Compruebe su conexión a internet y vuelva a abrir Quorl.',
      'Quorl no puede iniciarse en este navegador. Actualícelo.',
    ],
    ru: [
      'Спасибо за использование Quorl!',
      'Между пользователями Quorl ваша конфиденциальная информация всегда передаётся в зашифрованном виде по закрытым и защищённым каналам. Эти данные хранятся только у отправителя и получателя.',
      'Не удалось запустить Quorl. Проверьте подключение к интернету и откройте Quorl снова.',
      'Quorl не запускается в этом браузере. Обновите его.',
    ],
    fr: [
      "Merci d'utiliser Quorl !",
      'Entre utilisateurs de Quorl, vos informations confidentielles sont toujours transmises chiffrées, par des canaux privés et sécurisés. Seuls l’expéditeur et le destinataire conservent ces données.',
      'Quorl n’a pas pu démarrer. Vérifiez votre connexion Internet et ouvrez Quorl à nouveau.',
      'Quorl ne peut pas démarrer dans ce navigateur. Veuillez le mettre à jour.',
    ],
    it: [
      'Grazie per aver scelto Quorl!',
      'Tra utenti di Quorl, le sue informazioni riservate vengono sempre trasmesse cifrate, attraverso canali privati e sicuri. Solo il mittente e il destinatario conservano questi dati.',
      'Non è stato possibile avviare Quorl. Controlli la connessione a Internet e riapra Quorl.',
      'Quorl non può avviarsi in questo browser. Lo aggiorni.',
    ],
    ja: [
      'Quorlをご利用いただきありがとうございます！',
      'Quorlの利用者同士では、お客様の機密情報は常に暗号化され、非公開の安全な経路で送信されます。このデータを保存するのは送信者と受信者だけです。',
      'Quorlを起動できませんでした。インターネット接続を確認して、もう一度Quorlを開いてください。',
      'このブラウザーではQuorlを起動できません。ブラウザーを更新してください。',
    ],
    pt: [
      'Obrigado por usar o Quorl!',
      'Entre utilizadores do Quorl, as suas informações confidenciais são sempre transmitidas de forma encriptada, através de canais privados e seguros. Apenas o remetente e o destinatário guardam estes dados.',
      'Não foi possível iniciar o Quorl. Verifique a sua ligação à Internet e volte a abrir o Quorl.',
      'O Quorl não consegue iniciar neste navegador. Atualize-o.',
    ],
    tr: [
      "Quorl'ı kullandığınız için teşekkürler!",
      'Quorl kullanıcıları arasında gizli bilgileriniz her zaman şifrelenmiş olarak, özel ve güvenli kanallar üzerinden iletilir. Bu verileri yalnızca gönderen ve alıcı saklar.',
      'Quorl başlatılamadı. Lütfen internet bağlantınızı kontrol edip Quorl’u yeniden açın.',
      'Quorl bu tarayıcıda başlatılamıyor. Lütfen tarayıcınızı güncelleyin.',
    ],
    ar: [
      'شكرًا لاستخدامك Quorl!',
      'بين مستخدمي Quorl، تُنقل معلوماتك السرية دائمًا مشفّرة عبر قنوات خاصة وآمنة. ولا يحتفظ بهذه البيانات سوى المرسِل والمستلم.',
      'تعذّر بدء تشغيل Quorl. يرجى التحقق من اتصالك بالإنترنت ثم فتح Quorl من جديد.',
      'لا يمكن تشغيل Quorl في هذا المتصفح. يرجى تحديثه.',
    ],
  }

  // Language, perhaps a script, region. What follows a single letter ("en-u-ca-gregory") is no region.
  const tag = /^([a-z]+)(?:-[a-z]{3,4})*(?:-([a-z]{2})(?![a-z]))?/.exec((navigator.language || '').toLowerCase()) || []
  // The lists above are in capitals, while the tag was lowered for the pattern: "pt-BR" gives "br"
  // and then "BR". In "zh-Hant-TW" the script is passed over and the region is "TW". A tag without
  // a region fits none of the lists.
  const region = (tag[2] || '').toUpperCase()
  // Goes through the entries in their written order and takes the first that fits by language or
  // by region, so an earlier region beats a later language. "nl-BE" gives "de", since BE stands
  // there before it does under "fr", and "pt-GQ" gives "es". "en-US" fits nothing and falls back
  // to "en".
  const language = Object.keys(subCodes).find(code => code === tag[1] || subCodes[code].includes(region)) || 'en'

  // Tells screen readers and the browser's choice of fonts which language the new texts are in.
  document.getElementById('dashboard').lang = language
  title.textContent = texts[language][0]
  text.textContent = texts[language][1]
  // What the app says here if it can't start.
  text.dataset.failure = texts[language][2]
  // A browser that is too old for the app's own script never comes to that.
  window.addEventListener('error', ({ error }) => {
    // Code that the browser can't parse arrives here with a SyntaxError. Some events carry no
    // error object, such as the notice about a ResizeObserver loop; they say nothing about the
    // browser's age and leave the text alone.
    if (error) text.textContent = texts[language][3]
  })
})()
