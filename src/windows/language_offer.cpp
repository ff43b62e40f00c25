#include "windows/language_offer.h"

#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstdlib>

namespace {

const LLanguageOffer kOffers[] = {
    {"de", "11.06", "Möchten Sie die deutsche Version von Orvelle herunterladen und installieren?",
        "Auf Deutsch (V 11.06) herunterladen und installieren", "Installer wird heruntergeladen",
        "Deutscher Installer wird heruntergeladen"},
    {"es", "11.05", "¿Desea descargar e instalar la versión de Orvelle en Español?",
        "Descargar e instalar en Español (v 11.05)", "Descargando instalador", "Descargando instalador en Español"},
    {"fr", "11.05", "Souhaitez-vous télécharger et installer la version française de Orvelle?",
        "Télécharger et installer en français (v 11.05)", "Téléchargement du fichier d'installation",
        "Téléchargement du fichier d'installation version française"},
    {"it", "11.07", "Si desidera scaricare e installare la versione Italiana di Orvelle?",
        "Scarica e installa in Italiano (v 11.07)", "Scaricamento file di installazione in corso",
        "Scaricamento file di installazione in Italiano in corso"},
    {"ja", "11.07", "日本語版のOrvelleをダウンロードしてインストールしますか？",
        "日本語版をダウンロードしてインストールする (v 11.07)", "インストーラをダウンロード中",
        "日本語版インストーラをダウンロード中"},
    {"ko", "11.04", "Orvelle 다운로드 및 설치를 한글 버전으로 하시겠습니까?", "다운로드 및 설치를 한글 (v 11.04)",
        "설치자 다운로딩", "한글 설치자 다운로딩"},
    {"nl", "11.08", "Wilt u de Nederlandse versie van Orvelle downloaden en installeren?",
        "Downloaden en installeren in het Nederlands (v 11.08)", "Installatieprogramma downloaden",
        "Nederlands installatieprogramma downloaden"},
};

} // namespace

const LLanguageOffer* LFindLanguageOffer(std::string_view language)
{
    const auto offer = std::find_if(std::begin(kOffers), std::end(kOffers),
        [language](const LLanguageOffer& row) { return LCompareNoCase(row.language, language) == 0; });
    return offer == std::end(kOffers) ? nullptr : offer;
}

std::string LGetDesktopLanguage()
{
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* const value = std::getenv(variable);
        if (!value || !*value)
            continue;
        const std::string_view locale = value; // "de_DE.UTF-8"
        const std::string_view language = locale.substr(0, locale.find_first_of("_.@"));
        return language == "C" || language == "POSIX" ? "en" : std::string(language);
    }
    return "en";
}

std::string LLanguagePackage(const LLanguageOffer& offer)
{
    return std::string("orvelle-") + offer.language;
}
