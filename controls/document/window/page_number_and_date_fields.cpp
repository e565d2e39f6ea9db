/*
 * Produces the text of a field, either as a placeholder in angle brackets or with its real value
 * for printing. The kind selects the source: the clock, the page number passed in, a text read
 * from the infobase, or the query behind the page. An infobase text that can't be read becomes
 * empty, and an unknown kind becomes "<>". Dates and times are formatted for the user's country.
 */
#include "controls/document/window/page_number_and_date_fields.h"

#include <cstdio>
#include <ctime>

#include "controls/base/library_startup.h"
#include "controls/document/view/strings.enu.h"
#include "platform/desk/desktop.h"
#include "platform/mixed_text.h"
#include "query/conversion/query_translation_dispatcher.h"
#include "uikit/base/locale_resources.h"

namespace document {
namespace {

// The order must match the names that start at `msg::kPageNumberName`, because
// `GetFieldPlaceholder` finds a name by its distance from `kPageNumber`.
enum Kind : uint8_t { kPageNumber = 1, kDate, kTime, kTitle, kLocation, kAuthor, kRevisionDate, kQuery };

std::string ReadProperty(tagTAV* infobase, const char* name) {
  uint32_t size = 0;
  if (!infobase || Tav_GetPropertySizeA(infobase, nullptr, 0, name, &size) != TAV_OK) return {};
  std::string value(size, 0);
  if (Tav_ReadPropertyA(infobase, nullptr, 0, name, value.data(), size, nullptr) != TAV_OK) return {};
  // Cuts off the trailing null characters. If there is nothing else, the search returns `npos`,
  // and adding 1 gives a length of 0.
  return value.substr(0, value.find_last_not_of('\0') + 1);
}

std::string ReadText(int32_t (*get)(tagTAV*, char*), tagTAV* infobase) {
  char text[TAV_PATH_SIZE] = {};
  return infobase && get(infobase, text) == TAV_OK ? text : "";
}

// Converts a date to the format of the user's country. Infobases store it in US format, such as "9/05/2026
// 1:07:00 PM". A date in any other format is returned unchanged.
std::string ToLocalDate(const std::string& date) {
  // The -1 lets `mktime` find out whether daylight saving time applied.
  std::tm time{.tm_isdst = -1};
  char half = 0;
  if (std::sscanf(date.c_str(), "%d/%d/%d %d:%d:%d %cM", &time.tm_mon, &time.tm_mday, &time.tm_year,
                  &time.tm_hour, &time.tm_min, &time.tm_sec, &half) != 7)
    return date;
  time.tm_mon -= 1;
  time.tm_year -= 1900;
  // 12 AM becomes 0, 12 PM stays 12, and 1 PM becomes 13.
  time.tm_hour = time.tm_hour % 12 + (half == 'P' ? 12 : 0);
  const std::time_t saved = std::mktime(&time);
  return desk::Desk_FormatShortDate(saved) + ' ' + desk::Desk_FormatTime(saved);
}

std::string GetTypedQuery(tagTAVPAGE* page) {
  if (!page) return {};
  return query::QueryTranslationDispatcher(controls::GetLibraryLocale())
      .UnTranslate(Tav_GetBinderQueryA(Tav_GetPageBinder(page)))
      .text;
}

}  // namespace

std::string GetFieldPlaceholder(uint8_t fieldKind) {
  const bool isKnown = fieldKind >= kPageNumber && fieldKind <= kQuery;
  return std::string("<") +
         (isKnown ? uikit::FastString(msg::kPageNumberName + fieldKind - kPageNumber) : "") + ">";
}

std::string GetPrintedFieldText(uint8_t fieldKind, tagTAV* infobase, tagTAVPAGE* page, uint32_t pageNumber) {
  switch (fieldKind) {
    case kPageNumber:
      return std::to_string(pageNumber);
    case kDate:
      return desk::Desk_FormatShortDate(std::time(nullptr));
    case kTime:
      return desk::Desk_FormatTime(std::time(nullptr));
    case kTitle:
      return ReadProperty(infobase, "TTL");
    case kLocation:
      return platform::MixedToRecordText(ReadText(Tav_GetUILA, infobase));
    case kAuthor:
      return ReadProperty(infobase, "ATH");
    case kRevisionDate:
      return ToLocalDate(ReadText(Tav_GetRevDateA, infobase));
    case kQuery:
      return GetTypedQuery(page);
    default:
      return GetFieldPlaceholder(fieldKind);
  }
}

}  // namespace document
