// Determines which terms the index stores for the text of a record.
#pragma once

#include "engine/index/term_batch.h"
#include "engine/text/word_and_value_parser.h"

namespace engine {

// Receives the terms of texts from the parser and adds them to a batch. There is one derived class for new
// texts and one for old texts.
class TermParseInfo : public ParseInfo {
 public:
  TermParseInfo(TermBatch& batch, const STAVID& textField);

  void Field(const STAVID& field, uint32_t wordNumber) override;
  void Long(int32_t value, const TextPosition&, uint32_t flags, const STAVID& field) override;
  void Double(double value, const TextPosition&, uint32_t flags, const STAVID& field) override;
  void User(common::Bytes value, const TextPosition&, uint32_t flags, const STAVID& field) override;

 protected:
  using Group = TermBatch::Group;

  virtual void AddTerm(Group group, common::Bytes value) = 0;
  void AddContainerTerm(const STAVID& itemId);
  Group GetWordGroup(const STAVID* field);  // `field` is null for the built-in text field

  TermBatch& batch_;

 private:
  void AddTerm(TermKind kind, const STAVID& field, const std::string& value);

  const Group containers_, textWords_;
  const STAVID textField_;
  const std::string textContainer_;  // ID of the set that contains all records
  STAVID lastField_;
  Group lastWords_;
};

// Adds the terms of new texts to the batch.
class ParseSingleRecord final : public TermParseInfo {
 public:
  using TermParseInfo::TermParseInfo;

  void Reset(const STAVID& level) override;
  void Term(common::Bytes key, const TextPosition& position, uint32_t flags, const STAVID* field) override;

 private:
  void AddTerm(Group group, common::Bytes value) override { batch_.Add(group, value); }
};

// Adds the terms of texts that are removed from the index. The update then determines which records still
// contain these terms.
class ParseRecordForDelete final : public TermParseInfo {
 public:
  using TermParseInfo::TermParseInfo;

  void Term(common::Bytes key, const TextPosition& position, uint32_t flags, const STAVID* field) override;
  // Adds the set of records that contain this item to the sets that must be updated. Must be called for the
  // built-in text field, which contains all records, and for the level of the record if it was a heading. For
  // the fields and highlighters in the text, the parser does this itself.
  void AddChangedContainer(const STAVID& itemId) { AddContainerTerm(itemId); }

 private:
  void AddTerm(Group group, common::Bytes value) override { batch_.AddTermWithoutRecord(group, value); }
};

}  // namespace engine
