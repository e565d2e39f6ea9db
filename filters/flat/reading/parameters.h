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
  uint32_t messageId;
};

struct FileName {
  std::string name;        // as an infobase can hold it
  std::string systemName;  // with letters that Windows-1252 lacks, as the file system has it
};

enum Delimiter { kColon, kComma, kSeparator /* any of , ; : */, kClose };

class Parameters {
 public:
  static constexpr size_t kMaxName = 127, kMaxLocator = 511, kMaxFileName = 4095, kAnyLength = SIZE_MAX;
  static constexpr int32_t kMaxMeasure = 32767, kMaxWindowSize = 65535;

  // `warn` reports a mistake after which the code is read on.
  explicit Parameters(std::function<void(uint32_t)> warn) : Warn(std::move(warn)) {}
  Source* source = nullptr;
  const std::function<void(uint32_t)> Warn;

  Parameters& Expect(Delimiter delimiter);
  bool Accept(Delimiter delimiter);
  bool IsNext(char character);
  // The delimiter and this word, or a word of the table.
  bool Accept(Delimiter delimiter, CodeWord word);
  template <size_t kCount>
  std::optional<uint32_t> Accept(Delimiter delimiter, const WordValue (&table)[kCount]) {
    const std::optional<uint32_t> value = FindValue(table, PeekWord(delimiter));
    if (value) ReadWord(delimiter);
    return value;
  }
  // The delimiter, when a number follows it.
  bool AcceptBeforeNumber(Delimiter delimiter);
  // The comma, when what follows it is not one of these words.
  bool AcceptCommaUnless(std::initializer_list<CodeWord> words);

  CodeWord PeekWord(Delimiter delimiter);
  CodeWord ReadWord(Delimiter delimiter);
  CodeWord PeekWord();
  CodeWord ReadKeyword();
  template <size_t kCount>
  uint32_t ReadKeyword(const WordValue (&table)[kCount]) {
    if (const std::optional<uint32_t> value = FindValue(table, ReadKeyword())) return *value;
    throw BadCode{msg::kBadParameter};
  }

  std::string ReadName(size_t maxLength = kMaxName);
  std::string ReadOptionalName(size_t maxLength = kMaxName);
  FileName ReadFileName();
  // Up to the ">" that closes the code.
  std::string ReadBlock();
  // "+" 1, "-" 0.
  std::optional<uint8_t> ReadSign();
  bool IsNumberNext();
  double ReadNumber();
  uint8_t ReadByte();
  uint32_t Count();
  uint32_t ReadColor(uint32_t automatic);
  tagTAVID ReadId();
  std::optional<tagTAVID> AcceptId(Delimiter delimiter = kComma);
  uint32_t ReadReplaceMode();  // behind RP
  uint32_t AcceptReplaceMode(uint32_t defaultMode);

  // In twips; a number without a unit is inches.
  int32_t ReadMeasure(int32_t max = kMaxMeasure) { return LimitTwips(ReadTwips(ReadNumber()), 0, max); }
  int32_t ReadSignedMeasure() { return LimitTwips(ReadTwips(ReadNumber()), -kMaxMeasure, kMaxMeasure); }
  int32_t ReadPoints();
  int32_t ReadColumnWidth();  // a percentage gives its hundredths, negative
  int32_t ReadTabPosition();

 private:
  void SkipBlanks();
  std::string ReadQuoted(size_t maxLength);
  std::optional<double> ReadUnit(double number);
  double ReadTwips(double number);
  int32_t LimitTwips(double twips, int32_t min, int32_t max);

  uint64_t nameEnd_ = 0;  // of the last name without quotes
};

}  // namespace flat
