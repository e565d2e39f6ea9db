// The rules and tables of a language.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/byte_reader_and_writer.h"
#include "language/collation.h"
#include "language/common_words.h"
#include "language/date_and_time_formats.h"
#include "language/equivalent_spellings.h"
#include "language/number_formats.h"
#include "language/word_breaker.h"

namespace language {

struct LanguageRules {
  // Returns the table with this name, or nothing if there is none. The table must exist as long as the
  // Language object.
  using FindTable = std::function<common::Bytes(const char* name)>;

  LanguageRules() = default;  // a language without any letters, words or formats
  // Throws common::DamagedBytes if a table is missing or damaged.
  explicit LanguageRules(const FindTable& findTable);

  // Implements NL_ParseText.
  int32_t ParseText(NL_WordProc* proc, void* context, std::string_view text, uint32_t flags,
                    uint32_t* resumeOffset, uint32_t* wordCount) const;
  size_t CountWords(std::string_view queryText) const;
  // Implements NL_CanPrecedeValue.
  bool CanPrecedeValue(std::string_view text, bool canBePlace) const;
  // Implements NL_IsCurrency.
  bool IsCurrency(std::string_view text) const;
  // Reports whether a text looks like the name of a place: it begins with a capital letter, and contains no
  // digits or months.
  bool IsPlace(std::string_view text) const;

  const WordBreaker& GetWordBreaker(uint32_t flags) const {
    return flags & NL_QUERY ? queryBreaker : textBreaker;
  }

  Collation collation;
  WordBreaker textBreaker, queryBreaker;
  EquivalentSpellings equivalents;
  CommonWords commonWords;
  std::vector<std::string> currencies;  // signs, codes and names
  std::vector<std::string>
      wordsBeforeValues;  // other words that don't change the meaning of the value after them
  DateFormats dates;
  TimeFormats times;
  NumberFormats wholeNumbers, decimalNumbers;
};

}  // namespace language
