/*
 * Turns what the engine and platform layers report about the device into the short strings that
 * the backend and the analytics take. The operating system and the language each have two forms:
 * the one without a parameter reads the device and passes the value to the other, which does the
 * mapping and depends only on its argument. Both mappings search a constant table, and the
 * functions share no mutable state, so they can be called in any order. A value that can't be
 * mapped doesn't stop the caller: each lookup has a fallback result.
 */
#include "game/backend/backend_helpers.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/system/device.h"
#include "game/core/time/time_provider_service.h"
#include "game/util/string_extension.h"
#include "platform/advertising_id.h"
#include "platform/crash_reports.h"

namespace Vexo::BackendHelpers {

namespace {
// Can't be mistaken for a language in the table below, as all codes there consist of letters.
constexpr const char* unknownLanguageCode = "00";

/// Each entry is "English name=code", between semicolons.
constexpr std::string_view languageCodes =
    ";Abkhazian=ab;Afar=aa;Afrikaans=af;Akan=ak;Albanian=sq;Amharic=am;Arabic=ar;Aragonese=an;"
    "Armenian=hy;Assamese=as;Avaric=av;Avestan=ae;Aymara=ay;Azerbaijani=az;Bambara=bm;Bashkir=ba;"
    "Basque=eu;Belarusian=be;Bengali=bn;Bihari languages=bh;Bislama=bi;Bokmål, Norwegian=nb;"
    "Bosnian=bs;Breton=br;Bulgarian=bg;Burmese=my;Castilian=es;Catalan=ca;Central Khmer=km;Chamorro=ch;"
    "Chechen=ce;Chewa=ny;Chichewa=ny;Chinese=zh;Chuang=za;Church Slavic=cu;Church Slavonic=cu;"
    "Chuvash=cv;Cornish=kw;Corsican=co;Cree=cr;Croatian=hr;Czech=cs;Danish=da;Dhivehi=dv;Divehi=dv;"
    "Dutch=nl;Dzongkha=dz;English=en;Esperanto=eo;Estonian=et;Ewe=ee;Faroese=fo;Fijian=fj;Finnish=fi;"
    "Flemish=nl;French=fr;Fulah=ff;Gaelic=gd;Galician=gl;Ganda=lg;Georgian=ka;German=de;Gikuyu=ki;"
    "Greek=el;Greenlandic=kl;Guarani=gn;Gujarati=gu;Haitian=ht;Haitian Creole=ht;Hausa=ha;Hebrew=he;"
    "Herero=hz;Hindi=hi;Hiri Motu=ho;Hungarian=hu;Icelandic=is;Ido=io;Igbo=ig;Indonesian=id;"
    "Interlingue=ie;Inuktitut=iu;Inupiaq=ik;Irish=ga;Italian=it;Japanese=ja;Javanese=jv;Kalaallisut=kl;"
    "Kannada=kn;Kanuri=kr;Kashmiri=ks;Kazakh=kk;Kikuyu=ki;Kinyarwanda=rw;Kirghiz=ky;Komi=kv;Kongo=kg;"
    "Korean=ko;Kuanyama=kj;Kurdish=ku;Kwanyama=kj;Kyrgyz=ky;Lao=lo;Latin=la;Latvian=lv;"
    "Letzeburgesch=lb;Limburgan=li;Limburger=li;Limburgish=li;Lingala=ln;Lithuanian=lt;Luba=lu;"
    "Luxembourgish=lb;Macedonian=mk;Malagasy=mg;Malay=ms;Malayalam=ml;Maldivian=dv;Maltese=mt;Manx=gv;"
    "Maori=mi;Marathi=mr;Marshallese=mh;Moldavian=ro;Moldovan=ro;Mongolian=mn;Nauru=na;Navaho=nv;"
    "Navajo=nv;Ndebele, North=nd;Ndebele, South=nr;Ndonga=ng;Nepali=ne;North Ndebele=nd;"
    "Northern Sami=se;Norwegian=no;Norwegian Bokmål=nb;Norwegian Nynorsk=nn;Nuosu=ii;Nyanja=ny;"
    "Nynorsk, Norwegian=nn;Occidental=ie;Occitan=oc;Ojibwa=oj;Old Bulgarian=cu;Old Church Slavonic=cu;"
    "Old Slavonic=cu;Oriya=or;Oromo=om;Ossetian=os;Ossetic=os;Pali=pi;Panjabi=pa;Pashto=ps;Persian=fa;"
    "Polish=pl;Portuguese=pt;Punjabi=pa;Pushto=ps;Quechua=qu;Romanian=ro;Romansh=rm;Rundi=rn;"
    "Russian=ru;Samoan=sm;Sango=sg;Sanskrit=sa;Sardinian=sc;Scottish Gaelic=gd;Serbian=sr;Shona=sn;"
    "Sichuan Yi=ii;Sindhi=sd;Sinhala=si;Sinhalese=si;Slovak=sk;Slovenian=sl;Somali=so;"
    "Sotho, Southern=st;South Ndebele=nr;Spanish=es;Sundanese=su;Swahili=sw;Swati=ss;Swedish=sv;"
    "Tagalog=tl;Tahitian=ty;Tajik=tg;Tamil=ta;Tatar=tt;Telugu=te;Thai=th;Tibetan=bo;Tigrinya=ti;"
    "Tonga(Tonga Islands)=to;Tsonga=ts;Tswana=tn;Turkish=tr;Turkmen=tk;Twi=tw;Uighur=ug;Ukrainian=uk;"
    "Urdu=ur;Uyghur=ug;Uzbek=uz;Valencian=ca;Venda=ve;Vietnamese=vi;Volapük=vo;Walloon=wa;Welsh=cy;"
    "Western Frisian=fy;Wolof=wo;Xhosa=xh;Yiddish=yi;Yoruba=yo;Zhuang=za;Zulu=zu;";
}  // namespace

// The fallback logs an error on each call, so repeated calls on a device without an advertising id
// repeat the message.
std::string GetDeviceAdvertisingIdentifier() {
  if (const auto id = Platform::Provided<Platform::IAdvertisingId>::Get().Get()) return *id;
  Engine::Log::Error("no advertising id: the device id is used instead");
  return Engine::Device::Id();
}

std::string GetOperatingSystem() { return GetOperatingSystem(Engine::Device::System()); }

std::string GetOperatingSystem(std::string system) {
  // The search below is case-sensitive and its keywords are in lower case, so "Windows 11" would
  // match nothing without this step.
  system = StringExtension::ToLower(system);
  // The first keyword found anywhere in the text wins, so the order matters: "Linux; Android 14"
  // gives "android" only because that entry comes before "linux". "iPadOS 17" needs the "ipad"
  // entry, as "ipados 17" doesn't contain "ios".
  constexpr std::pair<std::string_view, const char*> namesByKeyword[] = {
      {"windows", "windows"}, {"mac", "mac"},         {"iphone", "ios"},  {"ipad", "ios"},
      {"ios", "ios"},         {"android", "android"}, {"linux", "linux"},
  };
  for (const auto& [keyword, name] : namesByKeyword)
    if (system.find(keyword) != system.npos) return name;
  // Reached on each call with an unmatched name, including an empty one, which is then returned
  // empty.
  Platform::ReportCrash("Was not able to determine OS properly",
                        "Returning " + system + " as I was not able to determine the OS properly");
  return system;
}

std::string GetIso8601TimeStamp() { return ToIso8601(QIV::ServerNow()); }

std::string_view GetIso6391Language() { return GetIso6391Language(Engine::Device::Language()); }

// The name must match an entry exactly, including upper and lower case; "german" gives "00". The
// result points into constant text and not into the argument, so it stays valid after the name is
// destroyed.
std::string_view GetIso6391Language(std::string_view englishName) {
  // The delimiters on both sides prevent partial matches: a bare "Sami=" would be found inside
  // "Northern Sami=se". They are also why the table must begin with a semicolon, or its first
  // entry could not be found.
  const std::string entryStart = ';' + std::string(englishName) + '=';
  const auto position = languageCodes.find(entryStart);
  if (position == languageCodes.npos) return unknownLanguageCode;
  // The match begins at the semicolon, so its full length is skipped: for "German", ";German=" has
  // 8 characters, and the 2 after them are "de". Each code in the table must therefore have
  // exactly two letters.
  return languageCodes.substr(position + entryStart.size(), 2);
}

std::string_view GetOnlineStatus() {
  switch (Engine::Device::Network()) {
    case Engine::Reachability::WiFi: return OnlineStatusWifi;
    case Engine::Reachability::Mobile: return OnlineStatusCellular;
    // Leaves the switch for the return below, which also covers any value without a case, so an
    // unexpected state counts as offline.
    case Engine::Reachability::None: break;
  }
  return OnlineStatusOffline;
}

}  // namespace Vexo::BackendHelpers
