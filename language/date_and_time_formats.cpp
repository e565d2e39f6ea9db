// The table of month names contains 13 pairs of a name and its abbreviation, which both end with a NUL. The
// first pair is used for invalid months.
#include "language/date_and_time_formats.h"

#include <algorithm>

#include "language/date_and_number_masks.h"
#include "language/language_table_reading.h"

namespace language {

namespace {

constexpr size_t kMonths = 13, kMaxName = 19, kMaxAbbreviation = 9;

int32_t ReadDigits(std::string_view digits) {  // stops after five digits, because numbers with more than four
                                               // are invalid anyway
  int32_t value = 0;
  for (char digit : digits.substr(0, 5)) value = value * 10 + (digit - '0');
  return value;
}

// Keeps only the last two digits, so 7 gives "07" and 1995 gives "95". The value must not be
// negative, because the remainders could then give characters below '0'.
std::string TwoDigits(int32_t value) {
  return {static_cast<char>('0' + value / 10 % 10), static_cast<char>('0' + value % 10)};
}

bool IsWithin(int32_t value, int32_t max) {
  return value >= 0 && value <= max;
}

// Returns the value of a token, such as a month, or 0 if it is greater than `max`. Returns -1 for a wildcard.
int32_t LimitValue(const Token& token, int32_t max) {
  const int32_t value = static_cast<int32_t>(token.value);
  // There is no check for a lower limit, so the -1 of a wildcard passes through unchanged.
  return value <= max ? value : 0;
}

}  // namespace

// Each pair is read in the order of the table, the name before its abbreviation. As pair 0 is for
// invalid months, the index of a pair is the number of its month.
DateFormats::DateFormats(common::Bytes monthNames, DateAndNumberPatterns forms) : forms_(std::move(forms)) {
  common::ByteReader reader(monthNames);
  for (size_t i = 0; i < kMonths; ++i) {
    std::string name = ReadText(reader, kMaxName);
    months_.push_back({std::move(name), ReadText(reader, kMaxAbbreviation)});
  }
}

// Finds the month whose name or abbreviation is at the beginning of the text. Letters after it are ignored,
// so "Sept" is September. If the text ends in the middle of a name, the month is found, too.
Token DateFormats::ReadMonth(std::string_view text, size_t letterCount, const Collation& collation) const {
  // Compares only as many characters as the shorter of the two has. This permits both extra
  // letters after a name and a text that ends within it.
  auto agrees = [&](std::string_view name) {
    const size_t length = std::min(name.size(), text.size());
    return collation.EqualIgnoringCase(name.substr(0, length), text.substr(0, length));
  };
  for (size_t i = 0; i < months_.size(); ++i) {
    Mask mask = 0;
    // Case is ignored, so a month fits elements for normal writing and for capitals alike. With
    // English names, "Sept 5" gets only the bits for abbreviations, because "Septem" differs from
    // "Sept 5". "Sept" at the end of the text gets all four bits.
    if (agrees(months_[i].name)) mask |= date::kName | date::kCapitals;
    if (agrees(months_[i].abbreviation)) mask |= date::kShortName | date::kShortCapitals;
    // The first pair that agrees is used, so with English names a final "Ma" is March, not May.
    // The token covers the whole run of letters, so that nothing of "Sept" is left over for the
    // next token.
    if (mask) return {mask, static_cast<double>(i), letterCount};
  }
  // A mask of 0 fits no element and can't follow a value either, so a date with an unknown word
  // directly after it isn't accepted.
  return {0, 0, letterCount};
}

bool DateFormats::IsMonth(std::string_view word, const Collation& collation) const {
  // Passes the whole word for comparison, not just the beginning as in ReadMonth.
  return std::ranges::any_of(months_, [&](const Month& month) {
    return collation.EqualIgnoringCase(month.name, word) ||
           collation.EqualIgnoringCase(month.abbreviation, word);
  });
}

// Find calls `readToken` for one run after another and compares the masks with the forms. What a
// number means is decided only by the form that matches: "12" can be a day, a month or a year
// until then.
ValueSpan DateFormats::Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                            const Collation& collation, Date* date) const {
  auto readToken = [&](std::string_view rest) -> Token {
    const Run run = GetFirstRun(rest, breaker);
    // Keywords must be tried first. By its kind alone, a separator such as "/" would only get
    // kCanFollow, and no form could contain it.
    if (const Mask keywords = forms_.FindKeywords(rest, run.length, collation))
      return {keywords, 0, run.length};
    switch (run.kind) {
      case Run::kDigits: {
        const double value = ReadDigits(rest.substr(0, run.length));
        // More digits may still come if the text isn't complete, so a final "1" could become "12"
        // or "1995". The wide mask keeps all these forms open. The number itself isn't used yet,
        // because Find accepts a form in an incomplete text only when another token follows.
        const bool canGoOn = !(flags & NL_COMPLETE) && run.length == rest.size();
        if (canGoOn && run.length <= 2)
          return {date::kAnyDay | date::kMonth | date::kMonth2 | date::kYear2 | date::kYear4, value,
                  run.length};
        // A single digit doesn't fit elements that require two digits, but "12" fits both kinds.
        if (run.length == 1) return {date::kDay | date::kMonth, value, 1};
        if (run.length == 2) return {date::kAnyDay | date::kMonth | date::kMonth2 | date::kYear2, value, 2};
        return {run.length <= 4 || canGoOn ? date::kYear4 : 0, value, run.length};
      }
      case Run::kLetters:
        return ReadMonth(rest, run.length, collation);
      case Run::kBlanks:
        return {date::kBlank, 0, run.length};
      case Run::kWildcards:
        // Without NL_WILDCARDS, the mask is 0, and a wildcard ends the attempt to match a form.
        return {flags & NL_WILDCARDS ? date::kAnyField : 0, -1, run.length};
      default:
        // Another character, such as a comma that isn't a keyword, can end a value but not be part
        // of it.
        return {kCanFollow, 0, run.length};
    }
  };

  const ValueMatch found = forms_.Find(text, flags, readToken);
  *date = {};
  if (!found.form) return {found.start, 0};
  // Fields that the form doesn't contain then mean any value. A form with only month and year
  // leaves the day at -1.
  if (flags & NL_WILDCARDS) *date = {-1, -1, -1};
  // Find has reduced each mask to the bits of its element, so these tests show the role in the
  // form. A number that is too large, such as month 13, becomes 0, but the date still counts as
  // found.
  for (const Token& token : found.tokens) {
    if (token.mask & date::kAnyMonth) date->month = LimitValue(token, 12);
    if (token.mask & date::kAnyDay) date->day = LimitValue(token, 31);
    if (token.mask & date::kYear4) date->year = LimitValue(token, 9999);
    if (token.mask & date::kYear2) {
      date->year = LimitValue(token, 99);
      // The test leaves a wildcard at -1. With NL_YEARS_FROM_2000, 49 becomes 2049 and 50 becomes
      // 1950; without it, 49 becomes 1949.
      if (token.value >= 0 && token.value <= 99)
        date->year += flags & NL_YEARS_FROM_2000 && token.value <= 49 ? 2000 : 1900;
    }
  }
  return {found.start, found.length};
}

std::string DateFormats::Write(const Date& given, size_t formatIndex, const Collation& collation) const {
  const Form* form = forms_.GetForm(formatIndex);
  // Without the table of names, `months_[month]` below would have no valid index, not even 0.
  if (!form || months_.empty()) return {};
  // Wildcards and values out of range become 0, which selects the pair for invalid months and
  // keeps TwoDigits within its range. The day isn't compared with the length of the month.
  const int32_t month = IsWithin(given.month, 12) ? given.month : 0;
  const int32_t day = IsWithin(given.day, 31) ? given.day : 0;
  const int32_t year = IsWithin(given.year, 9999) ? given.year : 0;
  auto capitals = [&collation](std::string text) {
    for (char& character : text)
      character = static_cast<char>(collation.ToUpper(static_cast<uint8_t>(character)));
    return text;
  };

  std::string text;
  for (const Mask element : form->elements) {
    // An element must equal one of these masks exactly, whereas reading needs only a common bit.
    // All others are written as keywords.
    switch (element) {
      case date::kDay:
        text += std::to_string(day);
        break;
      case date::kDay2:
        text += TwoDigits(day);
        break;
      case date::kMonth:
        text += std::to_string(month);
        break;
      case date::kMonth2:
        text += TwoDigits(month);
        break;
      case date::kShortName:
        text += months_[month].abbreviation;
        break;
      case date::kName:
        text += months_[month].name;
        break;
      case date::kShortCapitals:
        text += capitals(months_[month].abbreviation);
        break;
      case date::kCapitals:
        text += capitals(months_[month].name);
        break;
      case date::kYear2:
        text += TwoDigits(year);
        break;
      case date::kYear4:
        // Writes the year in two halves: 1995 as "19" and "95", and 33 as "00" and "33".
        text += TwoDigits(year / 100) + TwoDigits(year);
        break;
      case date::kBlank:
        text += ' ';
        break;
      default:
        text += forms_.FirstKeyword(element);
    }
  }
  return text;
}

ValueSpan TimeFormats::Read(std::string_view text, uint32_t flags, const WordBreaker& breaker,
                            const Collation& collation, Time* time) const {
  auto readToken = [&](std::string_view rest) -> Token {
    const Run run = GetFirstRun(rest, breaker);
    if (const Mask keywords = forms_.FindKeywords(rest, run.length, collation))
      return {keywords, 0, run.length};
    switch (run.kind) {
      case Run::kDigits:
        // One or two digits fit any field, with or without a leading zero. Longer runs fit none.
        return {run.length <= 2 ? time::kAnyField : 0,
                static_cast<double>(ReadDigits(rest.substr(0, run.length))), run.length};
      case Run::kBlanks:
        return {time::kBlank, 0, run.length};
      case Run::kWildcards:
        return {flags & NL_WILDCARDS ? time::kAnyField : 0, -1, run.length};
      default:
        // This includes letters that aren't keywords, so unlike a date, a time can have a word
        // directly after it.
        return {kCanFollow, 0, run.length};
    }
  };

  const ValueMatch found = forms_.Find(text, flags, readToken);
  *time = {};
  if (!found.form) return {found.start, 0};
  if (flags & NL_WILDCARDS) *time = {-1, -1, -1};
  for (const Token& token : found.tokens) {
    if (token.mask & (time::kHour12 | time::kHour12Digits2)) time->hour = LimitValue(token, 12);
    if (token.mask & (time::kHour24 | time::kHour24Digits2)) time->hour = LimitValue(token, 23);
    if (token.mask & time::kMinute) time->minute = LimitValue(token, 60);
    if (token.mask & time::kSecond) time->second = LimitValue(token, 60);
    // Uses the hour from an earlier token. 3 pm becomes 15 and 12 pm stays 12, while 12 am becomes
    // 0. A wildcard (-1) isn't changed.
    if (token.mask & time::kPm && time->hour > 0 && time->hour != 12) time->hour += 12;
    if (token.mask & time::kAm && time->hour == 12) time->hour = 0;
  }
  return {found.start, found.length};
}

std::string TimeFormats::Write(const Time& given, size_t formatIndex) const {
  const Form* form = forms_.GetForm(formatIndex);
  if (!form) return {};
  const int32_t hour = IsWithin(given.hour, 23) ? given.hour : 0;
  const int32_t minute = IsWithin(given.minute, 59) ? given.minute : 0;
  const int32_t second = IsWithin(given.second, 59) ? given.second : 0;
  // Hours 0 and 12 are both written as 12, and 15 as 3.
  const int32_t hourOf12 = hour % 12 == 0 ? 12 : hour % 12;

  std::string text;
  for (const Mask element : form->elements) {
    switch (element) {
      case time::kHour12:
        text += std::to_string(hourOf12);
        break;
      case time::kHour12Digits2:
        text += TwoDigits(hourOf12);
        break;
      case time::kHour24:
        text += std::to_string(hour);
        break;
      case time::kHour24Digits2:
        text += TwoDigits(hour);
        break;
      case time::kMinute:
        text += TwoDigits(minute);
        break;
      case time::kSecond:
        text += TwoDigits(second);
        break;
      case time::kBlank:
        text += ' ';
        break;
      default:
        text += element & (time::kAm | time::kPm) ? GetAmPmText(element, hour >= 12)
                                                  : forms_.FirstKeyword(element);
    }
  }
  return text;
}

const std::string& TimeFormats::GetAmPmText(Mask element, bool afternoon) const {
  // Keeps only the element's bits for this half of the day, so the keyword also has the case that
  // the form requires. If the element has no such bit, the mask is 0 and the text is empty.
  return forms_.FirstKeyword(element & (afternoon ? time::kPm : time::kAm));
}

}  // namespace language
