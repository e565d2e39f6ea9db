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
  void Append(std::string_view text, uint32_t word, uint32_t character);
  // Here the text ends, and another may begin. Every value is then told.
  void Finish(uint32_t nextWord);

 private:
  // Where the text from some offset on comes from. Offsets count from the first byte of all.
  struct Piece {
    size_t offset;
    uint32_t word, character;
  };

  void Tell(bool complete, uint32_t nextWord);
  size_t TellNext(uint32_t flags, uint32_t nextWord);
  size_t TellOwnTypes(uint32_t flags, uint32_t nextWord);
  TextPlace PlaceOf(size_t start, size_t length, uint32_t nextWord) const;
  const Piece& PieceAt(size_t at) const;
  void Drop(size_t count);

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
