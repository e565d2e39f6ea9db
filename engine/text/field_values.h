// The typed values that stand in one occurrence of a field: numbers, dates, times and a module's own types.
#pragma once

#include <exception>
#include <string>
#include <vector>

#include "engine/text/record_parser.h"

namespace engine {

class FieldValues {
 public:
  FieldValues(const LanguageInfo& language, ParseInfo* listener, const STAVID& field,
              FieldDefinition definition, uint32_t termFlags)
      : language_(language),
        listener_(listener),
        field_(field),
        definition_(definition),
        termFlags_(termFlags) {}

  // Text up to the end of a word, or what stands between that word and the one with this number.
  void Append(std::string_view text, uint32_t wordNumber, uint32_t characterNumber);
  // Here the text ends, and another may begin. Every value is then told.
  void Finish(uint32_t nextWord);

 private:
  // Where the text from some offset on comes from. Offsets count from the first byte of all.
  struct Piece {
    size_t offset;
    uint32_t word, character;
  };

  void ReportValues(bool isComplete, uint32_t nextWord);
  size_t ReportNextValue(uint32_t flags, uint32_t nextWord);
  size_t ReportModuleValue(uint32_t flags, uint32_t nextWord);
  TextPosition GetTextPosition(size_t start, size_t length, uint32_t nextWord) const;
  const Piece& FindPiece(size_t position) const;
  void DropText(size_t count);

  const LanguageInfo& language_;
  ParseInfo* const listener_;
  const STAVID field_;
  const FieldDefinition definition_;
  const uint32_t termFlags_;

  std::string text_;   // not yet looked through
  size_t offset_ = 0;  // of its first byte
  std::vector<Piece> pieces_;
  bool isStart_ = true;  // a value may begin right here
};

}  // namespace engine
