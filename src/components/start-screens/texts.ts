/** Shown before any translation is loaded, so they live in the code. */
export const UNSUPPORTED_BROWSER = {
  en: {
    text: 'This browser or the version used is not supported by QUORL. Please use a different browser or start the app by clicking the "Start QUORL anyway" button.',
    button: 'Start QUORL anyway',
    failure:
      'QUORL could not start in this browser. Please check your internet connection, or open QUORL in the latest version of Chrome, Edge, Firefox or Safari.',
  },
  de: {
    text: 'Dieser Browser oder die verwendete Version wird von QUORL nicht unterstützt. Bitte verwenden Sie einen anderen Browser oder starten Sie die App mit der Schaltfläche „QUORL trotzdem starten“.',
    button: 'QUORL trotzdem starten',
    failure:
      'QUORL konnte in diesem Browser nicht starten. Bitte prüfen Sie Ihre Internetverbindung, oder öffnen Sie QUORL in der neuesten Version von Chrome, Edge, Firefox oder Safari.',
  },
  ru: {
    text: 'Этот браузер или его версия не поддерживается QUORL. Используйте другой браузер или запустите приложение кнопкой «Всё равно запустить QUORL».',
    button: 'Всё равно запустить QUORL',
    failure:
      'Не удалось запустить QUORL в этом браузере. Проверьте подключение к интернету или откройте QUORL в последней версии Chrome, Edge, Firefox или Safari.',
  },
  fr: {
    text: 'Ce navigateur ou la version utilisée n’est pas pris en charge par QUORL. Veuillez utiliser un autre navigateur ou démarrer l’application en cliquant sur le bouton « Démarrer QUORL quand même ».',
    button: 'Démarrer QUORL quand même',
    failure:
      'QUORL n’a pas pu démarrer dans ce navigateur. Vérifiez votre connexion Internet ou ouvrez QUORL dans la dernière version de Chrome, Edge, Firefox ou Safari.',
  },
  es: {
    text: 'QUORL no es compatible con este navegador o con la versión utilizada. Use otro navegador o inicie la aplicación con el botón «Iniciar QUORL de todos modos».',
    button: 'Iniciar QUORL de todos modos',
    failure:
      'QUORL no ha podido iniciarse en este navegador. Compruebe su conexión a internet o abra QUORL en la última versión de Chrome, Edge, Firefox o Safari.',
  },
  it: {
    text: 'Questo browser o la versione utilizzata non è supportata da QUORL. Usi un altro browser oppure avvii l’app con il pulsante «Avvia QUORL comunque».',
    button: 'Avvia QUORL comunque',
    failure:
      'Non è stato possibile avviare QUORL in questo browser. Controlli la connessione a Internet oppure apra QUORL nell’ultima versione di Chrome, Edge, Firefox o Safari.',
  },
  ja: {
    text: 'このブラウザー、またはお使いのバージョンは QUORL に対応していません。別のブラウザーを使用するか、「それでも QUORL を起動」ボタンをクリックしてアプリを起動してください。',
    button: 'それでも QUORL を起動',
    failure:
      'このブラウザーでは QUORL を起動できませんでした。インターネット接続を確認するか、最新バージョンの Chrome、Edge、Firefox、Safari のいずれかで QUORL を開いてください。',
  },
  pt: {
    text: 'Este navegador ou a versão utilizada não é compatível com o QUORL. Use outro navegador ou inicie a aplicação com o botão «Iniciar o QUORL mesmo assim».',
    button: 'Iniciar o QUORL mesmo assim',
    failure:
      'Não foi possível iniciar o QUORL neste navegador. Verifique a ligação à Internet ou abra o QUORL na versão mais recente do Chrome, Edge, Firefox ou Safari.',
  },
  tr: {
    text: 'Bu tarayıcı veya kullanılan sürüm QUORL tarafından desteklenmiyor. Lütfen başka bir tarayıcı kullanın ya da “QUORL’u yine de başlat” düğmesine tıklayarak uygulamayı başlatın.',
    button: 'QUORL’u yine de başlat',
    failure:
      'QUORL bu tarayıcıda başlatılamadı. Lütfen internet bağlantınızı kontrol edin ya da QUORL’u Chrome, Edge, Firefox veya Safari’nin en son sürümünde açın.',
  },
  ar: {
    text: 'هذا المتصفح أو الإصدار المستخدم غير مدعوم من QUORL. يرجى استخدام متصفح آخر أو تشغيل التطبيق بالنقر على زر «تشغيل QUORL على أي حال».',
    button: 'تشغيل QUORL على أي حال',
    failure:
      'تعذّر تشغيل QUORL في هذا المتصفح. يرجى التحقق من اتصالك بالإنترنت أو فتح QUORL في أحدث إصدار من Chrome أو Edge أو Firefox أو Safari.',
  },
}

/**
 * Two screens share these entries: DeviceBusyModal takes `title` and `text`, and
 * BrowserRefusesStorage takes only `button` for its reload button. Rewording `button` therefore
 * changes both the label there and nothing in the modal, which has no use for it. Keys are bare
 * language codes in lower case, because textInBrowserLanguage cuts the browser's language at the
 * first hyphen: "pt-BR" becomes "pt-br", then "pt". A key with a region, such as "pt-br", would
 * not be found. A language without an entry, say "nl-NL", gets `en`, so that entry must stay.
 */
export const DUPLICATED_INSTANCE = {
  en: {
    title: 'The device is already in use',
    text: 'This device is already used by another QUORL application. To continue please close the instance already in use!',
    button: 'Try again',
  },
  de: {
    title: 'Das Gerät wird bereits verwendet',
    text: 'Dieses Gerät wird bereits von einer anderen QUORL-Anwendung verwendet. Bitte schließen Sie diese, um fortzufahren!',
    button: 'Erneut versuchen',
  },
  ru: {
    title: 'Устройство уже используется',
    text: 'Это устройство уже используется другим приложением QUORL. Чтобы продолжить, закройте уже запущенное приложение!',
    button: 'Повторить',
  },
  fr: {
    title: 'L’appareil est déjà utilisé',
    text: 'Cet appareil est déjà utilisé par une autre application QUORL. Pour continuer, veuillez fermer celle qui est ouverte !',
    button: 'Réessayer',
  },
  es: {
    title: 'El dispositivo ya está en uso',
    text: 'Otra aplicación de QUORL ya utiliza este dispositivo. Para continuar, cierre la que está en uso.',
    button: 'Reintentar',
  },
  it: {
    title: 'Il dispositivo è già in uso',
    text: 'Questo dispositivo è già usato da un’altra applicazione QUORL. Per continuare, chiuda quella già aperta!',
    button: 'Riprova',
  },
  ja: {
    title: 'この端末はすでに使用中です',
    text: 'この端末は別の QUORL アプリですでに使用されています。続けるには、使用中のアプリを閉じてください。',
    button: '再試行',
  },
  pt: {
    title: 'O dispositivo já está a ser utilizado',
    text: 'Este dispositivo já está a ser utilizado por outra aplicação QUORL. Para continuar, feche a que já está aberta!',
    button: 'Tentar de novo',
  },
  tr: {
    title: 'Cihaz zaten kullanımda',
    text: 'Bu cihaz başka bir QUORL uygulaması tarafından kullanılıyor. Devam etmek için lütfen açık olan uygulamayı kapatın!',
    button: 'Yeniden dene',
  },
  ar: {
    title: 'الجهاز قيد الاستخدام بالفعل',
    text: 'يستخدم تطبيق QUORL آخر هذا الجهاز بالفعل. للمتابعة، يرجى إغلاق التطبيق المفتوح!',
    button: 'إعادة المحاولة',
  },
}

/**
 * ForwardedToMainTab spreads the chosen entry straight into StartMessage, so the field names here
 * are prop names: `title` becomes the heading and `text` the paragraph. Renaming a field means
 * renaming the prop as well. The fallback to English works for a whole entry and not for a single
 * field: if a language had an entry without `title`, its page would have no heading, as
 * StartMessage leaves out an empty one. A new language thus needs both fields at once.
 */
export const FORWARDED_TO_MAIN_TAB = {
  en: {
    title: 'QUORL is already running in another tab.',
    text: 'Please close this tab. Then click on the other tab where QUORL is already running.',
  },
  de: {
    title: 'QUORL läuft bereits in einem anderen Tab.',
    text: 'Bitte schließen Sie diesen Tab. Klicken Sie dann auf den anderen Tab, in dem QUORL bereits läuft.',
  },
  ru: {
    title: 'QUORL уже запущен в другой вкладке.',
    text: 'Закройте эту вкладку и перейдите на ту, где QUORL уже запущен.',
  },
  fr: {
    title: 'QUORL est déjà ouvert dans un autre onglet.',
    text: 'Veuillez fermer cet onglet, puis cliquer sur l’autre onglet où QUORL est déjà ouvert.',
  },
  es: {
    title: 'QUORL ya está abierto en otra pestaña.',
    text: 'Cierre esta pestaña y haga clic en la otra, donde QUORL ya está abierto.',
  },
  it: {
    title: 'QUORL è già aperto in un’altra scheda.',
    text: 'Chiuda questa scheda, poi faccia clic sull’altra in cui QUORL è già aperto.',
  },
  ja: {
    title: 'QUORL は別のタブですでに実行中です。',
    text: 'このタブを閉じて、QUORL が実行中の別のタブをクリックしてください。',
  },
  pt: {
    title: 'O QUORL já está aberto noutro separador.',
    text: 'Feche este separador e clique no outro, em que o QUORL já está aberto.',
  },
  tr: {
    title: 'QUORL zaten başka bir sekmede çalışıyor.',
    text: 'Lütfen bu sekmeyi kapatın. Ardından QUORL’un çalıştığı diğer sekmeye tıklayın.',
  },
  ar: {
    title: 'يعمل QUORL بالفعل في تبويب آخر.',
    text: 'يرجى إغلاق هذا التبويب، ثم النقر على التبويب الآخر الذي يعمل فيه QUORL.',
  },
}

/**
 * BrowserRefusesStorage spreads the chosen entry into StartMessage after it has set `icon`, so a
 * field named `icon` in an entry would replace the exclamation mark. The button is the child of
 * that page and is labelled from DUPLICATED_INSTANCE, picked by the same language code. A language
 * added here but not there would show its own title and text above an English button, so the two
 * tables should cover the same codes. The text asks for a change in the browser's settings, and
 * the button then reloads the page to try again.
 */
export const STORAGE_REFUSED = {
  en: {
    title: 'Storage is blocked',
    text: 'QUORL has to store messages while it runs, and this browser doesn’t allow it. Please allow cookies and site data for this page in the browser’s settings.',
  },
  de: {
    title: 'Der Speicher ist gesperrt',
    text: 'QUORL muss Nachrichten speichern, solange es läuft, und dieser Browser lässt das nicht zu. Bitte erlauben Sie in den Einstellungen des Browsers Cookies und Websitedaten für diese Seite.',
  },
  ru: {
    title: 'Хранилище заблокировано',
    text: 'Во время работы QUORL должен сохранять сообщения, а этот браузер не разрешает этого. Разрешите в настройках браузера файлы cookie и данные сайта для этой страницы.',
  },
  fr: {
    title: 'Le stockage est bloqué',
    text: 'QUORL doit enregistrer les messages pendant son utilisation, et ce navigateur ne le permet pas. Veuillez autoriser les cookies et les données de site pour cette page dans les paramètres du navigateur.',
  },
  es: {
    title: 'El almacenamiento está bloqueado',
    text: 'QUORL tiene que guardar los mensajes mientras se usa, y este navegador no lo permite. Permita las cookies y los datos del sitio para esta página en los ajustes del navegador.',
  },
  it: {
    title: 'L’archiviazione è bloccata',
    text: 'QUORL deve salvare i messaggi mentre è in uso, e questo browser non lo consente. Consenta i cookie e i dati dei siti per questa pagina nelle impostazioni del browser.',
  },
  ja: {
    title: '保存がブロックされています',
    text: 'QUORL は使用中にメッセージを保存する必要がありますが、このブラウザーでは許可されていません。ブラウザーの設定で、このページの Cookie とサイトデータを許可してください。',
  },
  pt: {
    title: 'O armazenamento está bloqueado',
    text: 'O QUORL tem de guardar mensagens enquanto é utilizado, e este navegador não o permite. Permita os cookies e os dados do site para esta página nas definições do navegador.',
  },
  tr: {
    title: 'Depolama engellenmiş',
    text: 'QUORL çalışırken mesajları kaydetmek zorundadır ve bu tarayıcı buna izin vermiyor. Lütfen tarayıcının ayarlarında bu sayfa için çerezlere ve site verilerine izin verin.',
  },
  ar: {
    title: 'التخزين محظور',
    text: 'يحتاج QUORL إلى حفظ الرسائل أثناء تشغيله، وهذا المتصفح لا يسمح بذلك. يرجى السماح بملفات تعريف الارتباط وبيانات الموقع لهذه الصفحة في إعدادات المتصفح.',
  },
}
