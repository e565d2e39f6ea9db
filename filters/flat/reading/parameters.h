// The parameters of a code. What must be there is read by `Expect` and the functions named for its kind,
// which throw BadCode; what may be there by `Take`, which moves only when it is. Blanks before all of them
// are skipped.
#pragma once

#include <functional>

#include "filters/flat/flat.enu.h"
#include "filters/flat/reading/source.h"
#include "filters/flat/syntax/words.h"

namespace flat {

// The code is reported with this message, and skipped.
struct BadCode {
  uint32_t message;
};

struct FileName {
  std::string name;     // as an infobase can hold it
  std::string written;  // with letters that Windows-1252 lacks, as the file system has it
};

enum Delimiter { kColon, kComma, kSeparator /* any of , ; : */, kClose };

class Parameters {
 public:
  static constexpr size_t kName = 127, kLocator = 511, kFileName = 4095, kAnyLength = SIZE_MAX;
  static constexpr int32_t kLongestMeasure = 32767, kLargestWindow = 65535;

  // `warn` reports a mistake after which the code is read on.
  explicit Parameters(std::function<void(uint32_t)> warn) : Warn(std::move(warn)) {}
  Source* source = nullptr;
  const std::function<void(uint32_t)> Warn;

  Parameters& Expect(Delimiter delimiter);
  bool Take(Delimiter delimiter);
  bool IsNext(char character);
  // The delimiter and this word, or a word of the table.
  bool Take(Delimiter delimiter, Word word);
  template <size_t kCount>
  std::optional<uint32_t> Take(Delimiter delimiter, const Meaning (&table)[kCount]) {
    const std::optional<uint32_t> value = ValueOf(table, PeekWord(delimiter));
    if (value) TakeWord(delimiter);
    return value;
  }
  // The delimiter, when a number follows it.
  bool TakeBeforeNumber(Delimiter delimiter);
  // The comma, when what follows it is not one of these words.
  bool TakeCommaUnless(std::initializer_list<Word> words);

  Word PeekWord(Delimiter delimiter);
  Word TakeWord(Delimiter delimiter);
  Word PeekWord();
  Word Keyword();
  template <size_t kCount>
  uint32_t Keyword(const Meaning (&table)[kCount]) {
    if (const std::optional<uint32_t> value = ValueOf(table, Keyword())) return *value;
    throw BadCode{msg::kBadParameter};
  }

  std::string Name(size_t most = kName);
  std::string NameOrNone(size_t most = kName);
  FileName File();
  // Up to the ">" that closes the code.
  std::string Block();
  // "+" 1, "-" 0.
  std::optional<uint8_t> Sign();
  bool IsNumberNext();
  double Number();
  uint8_t Byte();
  uint32_t Count();
  uint32_t Color(uint32_t automatic);
  tagTAVID Id();
  std::optional<tagTAVID> TakeId(Delimiter delimiter = kComma);
  uint32_t ReplaceMode();  // behind RP
  uint32_t TakeReplaceMode(uint32_t otherwise);

  // In twips; a number without a unit is inches.
  int32_t Measure(int32_t most = kLongestMeasure) { return Limit(Twips(Number()), 0, most); }
  int32_t SignedMeasure() { return Limit(Twips(Number()), -kLongestMeasure, kLongestMeasure); }
  int32_t Points();
  int32_t ColumnWidth();  // a percentage gives its hundredths, negative
  int32_t TabPosition();

 private:
  void SkipBlanks();
  std::string Quoted(size_t most);
  std::optional<double> TakeUnit(double number);
  double Twips(double number);
  int32_t Limit(double twips, int32_t least, int32_t most);

  uint64_t nameEnd_ = 0;  // of the last name without quotes
};

}  // namespace flat
