/*
 * Parses a table of spoken languages once when the module loads and derives two views from it: a
 * record for lookups by code and a sorted list of choices. The choices put the languages of the
 * interface itself ahead of the others, with each group in the order of its labels.
 */
import { Language } from '../language/languages'
import { getPlaceLabel } from './places'

type SpokenLanguage = {
  /** Lower-case code of a country where it is spoken. */
  flag: string
  /**
   * English name; empty when the line has only three parts.
   */
  name: string
  native_name: string
  /**
   * Upper-case code of the language, not of a country: CA is Catalan here but Canada among the
   * countries.
   */
  code: string
}

/** "code=flag=native name=English name" */
export const SPOKEN_LANGUAGES: readonly SpokenLanguage[] = `
EN=gb=English
ZH=cn=中文=Chinese
HI=in=हिन्दी=Hindi
ES=es=Español=Spanish, Castilian
AR=ae=العربية=Arabic
PT=pt=Português=Portuguese
RU=ru=Русский=Russian
JA=jp=日本語=Japanese
FR=fr=Français=French
DE=de=Deutsch=German
AZ=az=Azərbaycan dili=Azerbaijani
MS=my=Bahasa Melayu=Malay
CA=es=Català=Catalan
CS=cz=Čeština=Czech
DA=dk=Dansk=Danish
ET=ee=Eesti=Estonian
EU=es=Euskara=Basque
TO=to=Lea fakatonga=Tongan
HR=hr=Hrvatski=Croatian
ID=id=Bahasa Indonesia=Indonesian
IT=it=Italiano=Italian
SW=tz=Kiswahili=Swahili
HU=hu=Magyar=Hungarian
MT=mt=Malti=Maltese
NL=nl=Nederlands=Dutch
NO=no=Norsk=Norwegian
UZ=uz=Oʻzbek=Uzbek
PL=pl=Polski=Polish
RO=ro=Română=Romanian
SQ=al=Shqip=Albanian
SK=sk=Slovenčina=Slovak
SL=si=Slovenščina=Slovenian
FI=fi=Suomi=Finnish
SV=se=Svenska=Swedish
VI=vn=Tiếng Việt=Vietnamese
TR=tr=Türkçe=Turkish
TK=tm=Türkmençe=Turkmen
TL=ph=Tagalog=Tagalog
EL=gr=Ελληνικά=Greek
BE=by=Беларуская=Belarusian
BG=bg=Български=Bulgarian
KK=kz=Қазақ тілі=Kazakh
MK=mk=Македонски=Macedonian
SR=rs=Српски=Serbian
UK=ua=Українська=Ukrainian
KA=ge=ქართული=Georgian
HY=am=Հայերեն=Armenian
HE=il=עברית=Hebrew
UR=pk=اردو=Urdu
FA=ir=فارسی=Persian
MR=in=मराठी=Marathi
PA=in=ਪੰਜਾਬੀ=Punjabi
GU=in=ગુજરાતી=Gujarati
TE=in=తెలుగు=Telugu
KN=in=ಕನ್ನಡ=Kannada
BN=bd=বাংলা=Bengali
TH=th=ไทย=Thai
KM=kh=ខ្មែរ=Khmer
KO=kr=한국어=Korean
`
  .trim()
  .split('\n')
  .map(line => {
    // The flag stands second, so parsePlace can't read these lines. "EN=gb=English" has no fourth
    // part: the name becomes "" and the label plain "English".
    const [code, flag, native_name, name = ''] = line.split('=')
    return { flag, name, native_name, code }
  })

/**
 * The keys are upper case, so "DE" finds German and "de" doesn't.
 */
export const SPOKEN_LANGUAGES_BY_CODE: Readonly<Record<string, SpokenLanguage | undefined>> = Object.fromEntries(
  SPOKEN_LANGUAGES.map(language => [language.code, language]),
)

/**
 * Compared below with codes turned to lower case, so that a value "de" matches DE.
 */
const INTERFACE_LANGUAGES: readonly string[] = Object.values(Language)

/** The interface languages first, then by label. */
export const SPOKEN_LANGUAGE_OPTIONS = SPOKEN_LANGUAGES.map(language => ({
  isPreferred: INTERFACE_LANGUAGES.includes(language.code.toLowerCase()),
  label: getPlaceLabel(language),
  value: language.code,
  code: language.flag,
})).sort(
  (a, b) => Number(b.isPreferred) - Number(a.isPreferred) || a.label.toLowerCase().localeCompare(b.label.toLowerCase()),
)
