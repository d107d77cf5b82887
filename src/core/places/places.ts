/** A country or region. `name` is the English one; it is empty where the native name serves for both. */
export type Place = { native_name: string; name: string; code: string }

/** Reads "code=native name" or "code=native name=English name". */
export function parsePlace(text: string): Place {
  // A line with two parts gets an empty English name from the default: "AD=Andorra" gives the code
  // AD, the native name Andorra and the name "". "AT=Österreich=Austria" fills all three. Whatever
  // follows a third "=" is dropped, so a name can't contain that sign.
  const [code, native_name, name = ''] = text.split('=')
  return { native_name, name, code }
}

/**
 * Accepts anything that has both names, so spoken languages get their labels here too. Austria and
 * Österreich give "Austria (Österreich)"; with an empty English name the native one stands alone.
 * The two are not compared, so equal names that are both given appear twice, as in "Tagalog
 * (Tagalog)".
 */
export function getPlaceLabel({ name, native_name }: Pick<Place, 'name' | 'native_name'>): string {
  return name ? `${name} (${native_name})` : native_name
}

/** In the order of their English names. */
export const COUNTRIES: readonly Place[] = `
AF=افغانستان=Afghanistan
AX=Åland=Åland Islands
AL=Shqipëri=Albania
DZ=الجزائر=Algeria
AS=Amerika Sāmoa=American Samoa
AD=Andorra
AO=Angola
AI=Anguilla
AQ=Antarctica
AG=Antigua and Barbuda
AR=Argentina
AM=Հայաստան=Armenia
AW=Aruba
AU=Australia
AT=Österreich=Austria
AZ=Azərbaycan=Azerbaijan
BS=Bahamas
BH=البحرين=Bahrain
BD=বাংলাদেশ=Bangladesh
BB=Barbados
BY=Беларусь=Belarus
BE=België=Belgium
BZ=Belize
BJ=Bénin=Benin
BM=Bermuda
BT=འབྲུག=Bhutan
BO=Bolivia
BA=Bosna i Hercegovina=Bosnia and Herzegovina
BW=Botswana
BV=Bouvetøya=Bouvet Island
BR=Brasil=Brazil
IO=British Indian Ocean Territory
VG=British Virgin Islands
BN=Negara Brunei Darussalam=Brunei
BG=България=Bulgaria
BF=Burkina Faso
BI=Uburundi=Burundi
KH=កម្ពុជា=Cambodia
CM=Cameroun=Cameroon
CA=Canada
CV=Cabo Verde=Cape Verde
BQ=Caribisch Nederland=Caribbean Netherlands
KY=Cayman Islands
CF=République centrafricaine=Central African Republic
TD=Tchad=Chad
CL=Chile
CN=中国=China
CX=Christmas Island
CC=Cocos (Keeling) Islands
CO=Colombia
KM=Comores=Comoros
CK=Kūki 'Āirani=Cook Islands
CR=Costa Rica
HR=Hrvatska=Croatia
CU=Cuba
CW=Curaçao
CY=Κύπρος=Cyprus
CZ=Česko=Czechia
CD=République démocratique du Congo=Democratic Republic of the Congo
DK=Danmark=Denmark
DJ=جيبوتي=Djibouti
DM=Dominica
DO=República Dominicana=Dominican Republic
EC=Ecuador
EG=مصر=Egypt
SV=El Salvador
GQ=Guinea Ecuatorial=Equatorial Guinea
ER=ኤርትራ=Eritrea
EE=Eesti=Estonia
SZ=eSwatini=Eswatini
ET=ኢትዮጵያ=Ethiopia
FK=Falkland Islands
FO=Føroyar=Faroe Islands
FJ=Viti=Fiji
FI=Suomi=Finland
FR=France
GF=Guyane française=French Guiana
PF=Polynésie française=French Polynesia
TF=Terres australes françaises=French Southern Territories
GA=Gabon
GM=Gambia
GE=საქართველო=Georgia
DE=Deutschland=Germany
GH=Ghana
GI=Gibraltar
GR=Ελλάδα=Greece
GL=Kalaallit Nunaat=Greenland
GD=Grenada
GP=Guadeloupe
GU=Guåhan=Guam
GT=Guatemala
GG=Guernési=Guernsey
GN=Guinée=Guinea
GW=Guiné-Bissau=Guinea-Bissau
GY=Guyana
HT=Haïti=Haiti
HM=Heard and McDonald Islands
HN=Honduras
HK=香港=Hong Kong
HU=Magyarország=Hungary
IS=Ísland=Iceland
IN=भारत=India
ID=Indonesia
IR=ایران=Iran
IQ=العراق=Iraq
IE=Éire=Ireland
IM=Ellan Vannin=Isle of Man
IL=ישראל=Israel
IT=Italia=Italy
CI=Côte d'Ivoire=Ivory Coast
JM=Jamaica
JP=日本=Japan
JE=Jèrri=Jersey
JO=الأردن=Jordan
KZ=Қазақстан=Kazakhstan
KE=Kenya
KI=Kiribati
KW=الكويت=Kuwait
KG=Кыргызстан=Kyrgyzstan
LA=ລາວ=Laos
LV=Latvija=Latvia
LB=لبنان=Lebanon
LS=Lesotho
LR=Liberia
LY=ليبيا=Libya
LI=Liechtenstein
LT=Lietuva=Lithuania
LU=Lëtzebuerg=Luxembourg
MO=澳門=Macao
MG=Madagasikara=Madagascar
MW=Malawi
MY=Malaysia
MV=ދިވެހިރާއްޖެ=Maldives
ML=Mali
MT=Malta
MH=M̧ajeļ=Marshall Islands
MQ=Martinique
MR=موريتانيا=Mauritania
MU=Maurice=Mauritius
YT=Mayotte
MX=México=Mexico
FM=Micronesia
MD=Republica Moldova=Moldova
MC=Monaco
MN=Монгол=Mongolia
ME=Crna Gora=Montenegro
MS=Montserrat
MA=المغرب=Morocco
MZ=Moçambique=Mozambique
MM=မြန်မာ=Myanmar
NA=Namibia
NR=Naoero=Nauru
NP=नेपाल=Nepal
NL=Nederland=Netherlands
NC=Nouvelle-Calédonie=New Caledonia
NZ=Aotearoa=New Zealand
NI=Nicaragua
NE=Niger
NG=Nigeria
NU=Niuē=Niue
NF=Norfolk Island
KP=북한=North Korea
MK=Северна Македонија=North Macedonia
MP=Notte Mariånas=Northern Mariana Islands
NO=Norge=Norway
OM=عمان=Oman
PK=پاکستان=Pakistan
PW=Belau=Palau
PS=فلسطين=Palestine
PA=Panamá=Panama
PG=Papua Niugini=Papua New Guinea
PY=Paraguái=Paraguay
PE=Perú=Peru
PH=Pilipinas=Philippines
PN=Pitcairn Islands
PL=Polska=Poland
PT=Portugal
PR=Puerto Rico
QA=قطر=Qatar
CG=République du Congo=Republic of the Congo
RE=La Réunion=Réunion
RO=România=Romania
RU=Россия=Russia
RW=Rwanda
SH=Saint Helena
KN=Saint Kitts and Nevis
LC=Saint Lucia
PM=Saint-Pierre-et-Miquelon=Saint Pierre and Miquelon
VC=Saint Vincent and Grenadines
WS=Samoa
SM=San Marino
ST=São Tomé e Príncipe=São Tomé and Príncipe
SA=المملكة العربية السعودية=Saudi Arabia
SN=Sénégal=Senegal
RS=Србија=Serbia
SC=Sesel=Seychelles
SL=Sierra Leone
SG=Singapura=Singapore
SK=Slovensko=Slovakia
SI=Slovenija=Slovenia
SB=Solomon Aelan=Solomon Islands
SO=Soomaaliya=Somalia
ZA=South Africa
GS=South Georgia and the South Sandwich Islands
KR=대한민국=South Korea
ES=España=Spain
LK=ශ්‍රී ලංකාව=Sri Lanka
SD=السودان=Sudan
SR=Suriname
SJ=Svalbard og Jan Mayen=Svalbard and Jan Mayen
SE=Sverige=Sweden
CH=Schweiz=Switzerland
SY=سوريا=Syria
TW=台灣=Taiwan
TJ=Тоҷикистон=Tajikistan
TZ=Tanzania
TH=ไทย=Thailand
TL=Timor-Leste
TG=Togo
TK=Tokelau
TO=Tonga
TT=Trinidad and Tobago
TN=تونس=Tunisia
TR=Türkiye=Turkey
TM=Türkmenistan=Turkmenistan
TC=Turks and Caicos Islands
TV=Tuvalu
VI=U.S. Virgin Islands
UG=Uganda
UA=Україна=Ukraine
AE=الإمارات العربية المتحدة=United Arab Emirates
GB=United Kingdom
US=United States
UY=Uruguay
UZ=Oʻzbekiston=Uzbekistan
VU=Vanuatu
VA=Città del Vaticano=Vatican City
VE=Venezuela
VN=Việt Nam=Vietnam
WF=Wallis-et-Futuna=Wallis and Futuna
EH=الصحراء الغربية=Western Sahara
YE=اليمن=Yemen
ZM=Zambia
ZW=Zimbabwe
`
  .trim()
  .split('\n')
  .map(parsePlace)

/**
 * A Map answers only for codes that were put in, so "constructor" finds nothing, while a plain
 * object would reach an inherited property. Of two countries with the same code the later would
 * win.
 */
const countriesByCode = new Map(COUNTRIES.map(country => [country.code, country]))

/**
 * Holds the same Place objects as COUNTRIES, for callers that need the two names apart instead of
 * a finished label.
 */
export const COUNTRIES_BY_CODE: Readonly<Record<string, Place | undefined>> = Object.fromEntries(countriesByCode)

/**
 * Gives the label with both names, not the English name alone: "DE" becomes "Germany
 * (Deutschland)" and "AD" just "Andorra". Codes are matched exactly, so "de" gives undefined.
 * translateCountry knows these labels, so a change to their form must reach both.
 */
export function getCountryName(code: string): string | undefined {
  const country = countriesByCode.get(code)
  // Passes undefined on for an unknown code; getPlaceLabel would throw when taking it apart.
  return country && getPlaceLabel(country)
}

/**
 * Filled by loadRegions and read through getRegion. The key joins both codes, such as "AT-9" for
 * Vienna, because a region's code is unique only within its country.
 */
const regionsByCode = new Map<string, Place>()

/** The regions are a large table, fetched after sign-in; until then no region is known. */
export async function loadRegions(): Promise<void> {
  // A filled map means that the work is done. Calls that overlap before the import is finished all
  // get past this line, but they write the same entries under the same keys. After a failed import
  // the map is still empty, so a later call tries again.
  if (regionsByCode.size) return
  // An import at the top would load the table together with this module.
  const { REGIONS } = await import('./regions')
  // The default lets a country without a list pass; one with an empty list adds nothing either.
  for (const [country, regions = []] of Object.entries(REGIONS)) {
    // Nothing is awaited inside the loops, so no other code sees the map half filled and its size
    // can stand for the whole table.
    for (const region of regions) regionsByCode.set(`${country}-${region.code}`, region)
  }
}

/** Needs `loadRegions` once. */
export const getRegion = (country: string, region: string) => regionsByCode.get(`${country}-${region}`)

/** Empty for an unknown region. */
export function getRegionName(country: string, region: string): string {
  // Undefined for every region until loadRegions has finished, so an empty result can also mean
  // that the table isn't there yet.
  const place = getRegion(country, region)
  return place ? getPlaceLabel(place) : ''
}
