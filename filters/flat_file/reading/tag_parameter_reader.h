// Reads the parameters of a code in a flat file, such as the level's name in <RD:Chapter>. `Expect` and most
// functions that begin with `Read` throw BadCode if the parameter is missing. Functions that begin with
// `Accept` read optional parameters: if the parameter is missing, they leave the current position unchanged.
// All functions skip blanks before a parameter.
#pragma once

#include <functional>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/reading/buffered_text_reader.h"
#include "filters/flat_file/syntax/keywords.h"

namespace flat {

// The exception for an invalid code. The reader logs the message with this ID and skips the code.
struct BadCode {
  uint32_t messageId;
};

struct FileName {
  std::string name;  // the name as infobases store it, in Windows-1252
  // The name for opening the file. If it contains letters that Windows-1252 doesn't have, it is in UTF-8.
  std::string systemName;
};

enum Delimiter { kColon, kComma, kSeparator /* any of , ; : */, kClose };

// Like `IsNameCharacter`, but for characters in Unicode. The characters that replace them in Windows-1252
// decide.
bool IsInName(int c);

class TagParameterReader {
 public:
  static constexpr size_t kMaxName = 127, kMaxLocator = 511, kMaxFileName = 4095, kAnyLength = SIZE_MAX;
  static constexpr int32_t kMaxMeasure = 32767, kMaxWindowSize = 65535;

  // `warn` is called with a message ID if a parameter is wrong, but the code can still be used.
  explicit TagParameterReader(std::function<void(uint32_t)> warn) : Warn(std::move(warn)) {}
  BufferedTextReader* source = nullptr;
  const std::function<void(uint32_t)> Warn;

  TagParameterReader& Expect(Delimiter delimiter);
  bool Accept(Delimiter delimiter);
  bool IsNext(char character);
  bool IsDelimiterNext();
  // These two functions accept the delimiter only if it is followed by this word or, in the second case, by
  // any word in the table.
  bool Accept(Delimiter delimiter, CodeWord word);
  template <size_t kCount>
  std::optional<uint32_t> Accept(Delimiter delimiter, const WordValue (&table)[kCount]) {
    const std::optional<uint32_t> value = FindValue(table, PeekWord(delimiter));
    if (value) ReadWord(delimiter);
    return value;
  }
  // Accepts the delimiter only if a number follows it.
  bool AcceptBeforeNumber(Delimiter delimiter);
  // Accepts a comma, but not if one of these words follows it.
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
  // Reads the rest of the code, up to the ">" that ends it.
  std::string ReadBlock();
  // Accepts a plus or minus sign. Returns 1 for plus, 0 for minus, and an empty result if there is neither.
  std::optional<uint8_t> ReadSign();
  bool IsNumberNext();
  double ReadNumber();
  uint8_t ReadByte();
  uint32_t Count();
  uint32_t ReadColor(uint32_t automaticColor);
  tagTAVID ReadId();
  std::optional<tagTAVID> AcceptId(Delimiter delimiter = kComma);
  uint32_t ReadReplaceMode();  // reads the mode that follows the word RP
  uint32_t AcceptReplaceMode(uint32_t defaultMode);

  // These functions read a length and return it in twips (1/1440 inch). Numbers without a unit are in inches,
  // but `ReadPoints` expects points.
  int32_t ReadMeasure(int32_t max = kMaxMeasure) { return LimitTwips(ReadTwips(ReadNumber()), 0, max); }
  int32_t ReadSignedMeasure() { return LimitTwips(ReadTwips(ReadNumber()), -kMaxMeasure, kMaxMeasure); }
  int32_t ReadPoints();
  // Reads a width in twips or percent. A percentage is returned as a negative number in hundredths of a
  // percent.
  int32_t ReadColumnWidth();
  int32_t ReadTabPosition();

 private:
  void SkipBlanks();
  std::u32string ReadQuotedText();
  std::u32string ReadOriginalName();  // returns an empty string if there is no name
  std::optional<double> ReadUnitAndConvert(double number);
  double ReadTwips(double number);
  int32_t LimitTwips(double twips, int32_t min, int32_t max);

  uint64_t nameEnd_ = 0;  // position after the last name that wasn't in quotation marks
};

}  // namespace flat
