// Keys by which records are sorted: values of their fields, in an order that plain bytes have too.
//
// A key has a part of fixed size for each sort field. Its first byte is 0 when the record has a value and
// greater when it has none, whatever the direction; the value follows, from the highest byte down, inverted
// when the greatest comes first.
#pragma once

#include <string>
#include <vector>

#include "engine/text/record_parser.h"

namespace retrieval {

struct SortField {
  STAVID field{};
  uint16_t type = engine::kTextType;  // engine::FieldType
  bool isAscending = true;
  uint32_t wordNumber = 1;  // of the words in an occurrence of the field, counted from 1
  friend bool operator==(const SortField&, const SortField&) = default;

  // A number or date may stand behind other words: then it is the first from the given word on.
  bool AcceptsWord(uint32_t number) const {
    return type == engine::kTextType ? number == wordNumber : number >= wordNumber;
  }
  size_t GetWidth() const;
};

// Reads one record, or several in order, until it has found everything.
class SortParseInfo final : private engine::ParseInfo {
 public:
  SortParseInfo(const engine::ParsedInfobase& infobase, const std::vector<SortField>& fields);

  void Read(common::Bytes text);
  bool IsComplete() const { return missing_ == 0; }
  bool HasValue() const { return missing_ < parts_.size(); }
  std::string TakeKey();  // and begins a new one

 private:
  void Field(const STAVID& field, uint32_t word) override;
  void Term(common::Bytes key, const engine::TextPosition& position, uint32_t flags,
            const STAVID* field) override;
  void Long(int32_t value, const engine::TextPosition& position, uint32_t flags,
            const STAVID& field) override;
  void Double(double value, const engine::TextPosition& position, uint32_t flags,
              const STAVID& field) override;
  bool IsFinished() const override { return IsComplete(); }

  void UpdateKey(const STAVID& field, uint32_t word, std::string_view value);
  void Clear();

  struct Part {
    const SortField* field;
    size_t offset;
    uint32_t begin = 1;  // the first word of the occurrence
    bool isFilled = false;
  };

  engine::ParseSif parser_;
  std::vector<Part> parts_;
  size_t missing_ = 0;
  std::string key_;
};

}  // namespace retrieval
