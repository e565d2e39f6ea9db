/*
 * Supplies the text for characters that stand for something else: dates and times, and letters in
 * the Macintosh character set. `DateFormat` looks up a message pattern by character code and fills
 * it with parts of the given time. It keeps no state, so callers that pass the result of
 * `GetImportTime` get the same moment each time.
 */
#include "filters/word/conversion/special_characters.h"

#include <chrono>

#include "common/message.h"

namespace word {

// The parts of the time are computed before the character is looked up. The date must therefore be
// valid even if the character turns out not to be a date, because the weekday and the month are
// used as array indexes.
std::string DateFormat(char16_t character, const platform::SYSDATETIME& time) {
  constexpr std::string_view kWeekdays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                            "Thursday", "Friday", "Saturday"};
  constexpr std::string_view kMonths[] = {"January",   "February", "March",    "April",
                                          "May",       "June",     "July",     "August",
                                          "September", "October",  "November", "December"};
  // The numbers after the percent signs refer to `inserts` below.
  constexpr std::pair<char16_t, const char*> kPatterns[] = {{10, "%2, %4 %5!u!, %7!u!"},
                                                            {11, "%9!u!:%10!02u!:%11!02u!"},
                                                            {14, "%2"},
                                                            {15, "%1"},
                                                            {16, "%5!u!"},
                                                            {22, "%9!u!"},
                                                            {23, "%9!02u!"},
                                                            {24, "%10!u!"},
                                                            {25, "%10!02u!"},
                                                            {26, "%11!u!"},
                                                            {27, "%12"},
                                                            {28, "%9!u!:%10!02u!:%11!02u!"},
                                                            {29, "%3 %5!u!, %7!u!"},
                                                            {30, "%6!u!/%5!u!/%8!u!"},
                                                            {33, "%6!u!"},
                                                            {34, "%7!u!"},
                                                            {35, "%8!u!"},
                                                            {36, "%4"},
                                                            {37, "%3"},
                                                            {38, "%9!u!:%10!02u!"},
                                                            {39, "%1, %3 %5!u!, %7!u!"}};
  const auto [month, day, year] = time.date;
  const auto [hour, minute, second] = time.time;
  const std::chrono::weekday inWeek(std::chrono::year(static_cast<int>(year)) / static_cast<int>(month) /
                                    static_cast<int>(day));
  // `c_encoding` counts from 0 for Sunday, which is the order of `kWeekdays`. Months count from 1,
  // so they need the subtraction.
  const std::string_view weekday = kWeekdays[inWeek.c_encoding()], monthName = kMonths[month - 1];
  // Patterns count these from 1, so inserting or moving an entry changes the meaning of all later
  // numbers. Numeric entries need a format such as `!u!` in the pattern, and texts have none. The
  // hour is converted to a 12-hour clock: 0 gives 12, 12 stays 12, and 13 gives 1.
  const common::Insert inserts[] = {weekday,
                                    weekday.substr(0, 3),
                                    monthName,
                                    monthName.substr(0, 3),
                                    day,
                                    month,
                                    year,
                                    year % 100,
                                    (hour + 11) % 12 + 1,
                                    minute,
                                    second,
                                    hour < 12 ? "AM" : "PM"};
  for (const auto& [code, pattern] : kPatterns)
    if (code == character) return common::FormatText(pattern, inserts);
  return {};
}

const platform::SYSDATETIME& GetImportTime() {
  // A local static is initialized only once, even if several threads arrive together, and the
  // returned reference stays valid while the program runs.
  static const platform::SYSDATETIME moment = platform::GetDateTime();
  return moment;
}

char MacToWin(uint8_t character) {
  constexpr char kUpperHalf[] =
      "\xC4\xC5\xC7\xC9\xD1\xD6\xDC\xE1\xE0\xE2\xE4\xE3\xE5\xE7\xE9\xE8"
      "\xEA\xEB\xED\xEC\xEE\xEF\xF1\xF3\xF2\xF4\xF6\xF5\xFA\xF9\xFB\xFC"
      "\x86\xB0\xA2\xA3\xA7\x95\xB6\xDF\xAE\xA9\x99\xB4\xA8\xFF\xC6\xD8"
      "\xFF\xB1\xFF\xFF\xA5\xB5\xFF\xFF\xFF\xFF\xFF\xAA\xBA\xFF\xE6\xF8"
      "\xBF\xA1\xAC\xFF\x83\xFF\xFF\xAB\xBB\x85\xFF\xC0\xC3\xD5\x8C\x9C"
      "\x96\x97\x93\x94\x91\x92\xF7\xFF\xFF\x9F\x2F\xFF\x8B\x9B\xFF\xFF"
      "\x87\xB7\x82\x84\x89\xC2\xCA\xC1\xCB\xC8\xCD\xCE\xCF\xCC\xD3\xD4"
      "\xFF\xD2\xDA\xDB\xD9\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF";
  // ASCII is the same in both character sets, so the table covers only the 128 codes from 0x80:
  // 0x8A reads entry 10. The result can be negative where `char` is signed, so callers must cast
  // it to `uint8_t` before they widen it.
  return character < 0x80 ? static_cast<char>(character) : kUpperHalf[character - 0x80];
}

}  // namespace word
