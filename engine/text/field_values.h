// Finds the typed values in one occurrence of a field: numbers, dates, times, and types that the language
// module defines.
#pragma once

#include <exception>
#include <string>
#include <vector>

#include "engine/text/word_and_value_parser.h"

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

  // Adds a piece of text. `wordNumber` is the number of the word at its end, or of the next word if the text
  // doesn't end with a word.
  void Append(std::string_view text, uint32_t wordNumber, uint32_t characterNumber);
  // Reports all remaining values. Must be called where the text of the field ends or is interrupted, for
  // example by a line break. After an interruption, more text can follow.
  void FinishField(uint32_t nextWordNumber);

 private:
  // Where a piece of text comes from. `offset` is its distance from the beginning of the first piece, in
  // bytes. `word` and `character` are its position in the record.
  struct Piece {
    size_t offset;
    uint32_t word, character;
  };

  void ReportValues(bool isComplete, uint32_t nextWord);
  size_t ReportNextValue(uint32_t flags, uint32_t nextWord);
  size_t ReportModuleValue(uint32_t flags, uint32_t nextWord);
  TextPosition GetTextPosition(size_t start, size_t length, uint32_t nextWord) const;
  const Piece& FindPiece(size_t position) const;
  void DropProcessedText(size_t characterCount);

  const LanguageInfo& language_;
  ParseInfo* const listener_;
  const STAVID field_;
  const FieldDefinition definition_;
  const uint32_t termFlags_;

  std::string text_;   // text that may still contain unreported values
  size_t offset_ = 0;  // distance between the first piece and the beginning of `text_`, in bytes
  std::vector<Piece> pieces_;
  bool isStart_ = true;  // whether a value can start at the beginning of `text_`
};

}  // namespace engine
