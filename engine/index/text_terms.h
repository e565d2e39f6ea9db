// What record texts put into the index.
#pragma once

#include "engine/index/term_batch.h"
#include "engine/text/record_parser.h"

namespace engine {

// Finds the terms of texts and notes them in a batch. The kinds below say what becomes of them.
class TermParseInfo : public ParseInfo {
 public:
  TermParseInfo(TermBatch& batch, const STAVID& textField);

  void Field(const STAVID& field, uint32_t word) override;
  void Long(int32_t value, const TextPosition&, uint32_t flags, const STAVID& field) override;
  void Double(double value, const TextPosition&, uint32_t flags, const STAVID& field) override;
  void User(common::Bytes value, const TextPosition&, uint32_t flags, const STAVID& field) override;

 protected:
  using Group = TermBatch::Group;

  virtual void AddTerm(Group group, common::Bytes value) = 0;
  void AddContainer(const STAVID& owner);
  Group GetWordGroup(const STAVID* field);  // null: the text field

  TermBatch& batch_;

 private:
  void AddTerm(TermKind kind, const STAVID& field, const std::string& value);

  const Group containers_, textWords_;
  const STAVID textField_;
  const std::string textContainer_;  // every record is in it
  STAVID lastField_;
  Group lastWords_;
};

// A text that comes into the index.
class ParseSingleRecord final : public TermParseInfo {
 public:
  using TermParseInfo::TermParseInfo;

  void Reset(const STAVID& level) override;
  void Term(common::Bytes key, const TextPosition& position, uint32_t flags, const STAVID* field) override;

 private:
  void AddTerm(Group group, common::Bytes value) override { batch_.Add(group, value); }
};

// One that leaves it: its terms are told again, with the records that have them now.
class ParseRecordForDelete final : public TermParseInfo {
 public:
  using TermParseInfo::TermParseInfo;

  void Term(common::Bytes key, const TextPosition& position, uint32_t flags, const STAVID* field) override;
  // The records of something that has a set of them have changed.
  void AddChangedContainer(const STAVID& owner) { AddContainer(owner); }

 private:
  void AddTerm(Group group, common::Bytes value) override { batch_.AddWithoutRecord(group, value); }
};

}  // namespace engine
