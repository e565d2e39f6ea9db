// Builds keys for sorting records by the values of their fields. The keys can be compared byte by byte.
//
// A key contains a part of fixed size for each sort field. The first byte of a part is 0 if the record has a
// value. Otherwise it is greater, so that records without a value come last in both directions. The value
// follows, starting with its highest byte. Its bits are inverted if the order is descending.
#pragma once

#include <string>
#include <vector>

#include "engine/text/word_and_value_parser.h"

namespace retrieval {

struct SortField {
  STAVID field{};
  uint16_t type = engine::kTextType;  // engine::FieldType
  bool isAscending = true;
  uint32_t wordNumber = 1;  // number of the first word to sort by, counted in the field and starting with 1
  friend bool operator==(const SortField&, const SortField&) = default;

  size_t GetKeyWidth() const;
};

// Reads one or several records in order, until it has found a value for each field of the sort key.
class SortParseInfo final : private engine::ParseInfo {
 public:
  SortParseInfo(const engine::ParsedInfobase& infobase, const std::vector<SortField>& fields);

  void Read(common::Bytes text);
  bool IsKeyComplete() const { return missing_ == 0; }
  bool HasSortValue() const { return missing_ < parts_.size(); }
  std::string TakeKey();  // returns the key and starts a new one

 private:
  void Field(const STAVID& field, uint32_t wordNumber) override;
  void FieldEnd(const STAVID& field, uint32_t wordNumber) override;
  void Term(common::Bytes key, const engine::TextPosition& position, uint32_t flags,
            const STAVID* field) override;
  void Long(int32_t value, const engine::TextPosition& position, uint32_t flags,
            const STAVID& field) override;
  void Double(double value, const engine::TextPosition& position, uint32_t flags,
              const STAVID& field) override;
  bool IsFinished() const override { return IsKeyComplete(); }

  struct Part {
    const SortField* field;
    size_t offset;
    uint32_t begin = 1;  // first word of the current occurrence of the field
    // The keys of the words that have been read in a text field, separated by zero bytes.
    std::string words{};
    uint32_t lastWord = 0;  // number of the last of these words
    bool isFilled = false;

    // Reports whether the key still needs a word or value at this position.
    bool Needs(const STAVID& id, uint32_t word) const {
      return !isFilled && field->field == id && word - begin + 1 >= field->wordNumber;
    }
  };
  void UpdateKey(const STAVID& field, uint32_t word, std::string_view value);
  void Fill(Part& part, std::string_view value);
  void Clear();

  engine::ParseSif parser_;
  std::vector<Part> parts_;
  size_t missing_ = 0;
  std::string key_;
};

}  // namespace retrieval
