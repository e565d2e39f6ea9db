// Finds everything that can be searched in the text of a record: words, values, fields and breaks. Indexing,
// hits, key words in context, phrases, sorting and ranking all see a record through this one walk, so that
// their word and character positions agree.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "common/bytes.h"
#include "common/tavid.h"
#include "engine/text/language_binding.h"

namespace engine {

// How a field is indexed.
enum IndexOption : uint16_t {
  kIndexWords = 0x01,          // text: each word is a term of the field
  kIndexValue = 0x02,          // text: the whole text is one term; other types: the values are
  kIndexInOuterField = 0x04,   // what stands inside also counts for the field around it
  kIndexPositions = 0x10,      // terms keep their place
  kIndexNoStopWords = 0x20,    // stop words keep no place
  kIndexCaseSensitive = 0x40,  // capitals count
  kIndexYearsFrom2000 = 0x80,  // two-digit years 0 to 49 are 2000 to 2049
  kIndexTags = 0x100,          // beginning and end of each occurrence are terms of the tag field
};

struct FieldDefinition {
  uint16_t type = kTextType;
  uint16_t options = 0;  // IndexOption
};

// The fields of an infobase. A parser asks once for each field that it meets, on the thread that parses.
class FieldSource {
 public:
  virtual ~FieldSource() = default;
  // None when there is no such field: what stands in it then counts as text outside of it.
  virtual std::optional<FieldDefinition> FindField(const STAVID& id) = 0;
};

// What a parser has to know of an infobase. All of it outlives the parser.
struct ParsedInfobase {
  const LanguageInfo* language = nullptr;
  FieldSource* fields = nullptr;
  STAVID textField{};        // open through the whole record
  STAVID tagField{};         // gets the marks of paragraphs, sentences and fields; none: no marks
  bool hasHeadings = false;  // headings are terms of their levels
};

struct TextPosition {
  uint32_t word = 0, wordCount = 0;  // number of the first word, counted from 1, and how many there are
  uint32_t character = 0, characterCount = 0;  // counted from 0
};

enum TermFlag : uint32_t {
  kSameKey = 1,      // the key is that of the term before it, told again for another field
  kHasPosition = 2,  // the term keeps its place
  kFieldHasTags = 4,
};

// What the parser finds, in the order of the text. Keys and values are valid during the call.
class ParseInfo {
 public:
  virtual ~ParseInfo() = default;

  // A record begins. `level` is what `newRecord` was given.
  virtual void Reset(const STAVID& /*level*/) {}
  // A paragraph or a block ends: nothing that belongs together reaches across.
  virtual void Break(uint32_t /*word*/, uint32_t /*character*/) {}
  // A field, highlighter, bookmark, destination or group begins or ends; the text field too. `FieldEnd` also
  // comes for what never began.
  virtual void Field(const STAVID& /*field*/, uint32_t /*word*/) {}
  virtual void FieldEnd(const STAVID& /*field*/, uint32_t /*word*/) {}
  // A word, a phrase or a mark. `field` is null for the text field.
  virtual void Term(common::Bytes /*key*/, const TextPosition&, uint32_t /*flags*/, const STAVID* /*field*/) {
  }
  // Whole numbers, dates and times.
  virtual void Long(int32_t /*value*/, const TextPosition&, uint32_t /*flags*/, const STAVID& /*field*/) {}
  virtual void Double(double /*value*/, const TextPosition&, uint32_t /*flags*/, const STAVID& /*field*/) {}
  virtual void User(common::Bytes /*value*/, const TextPosition&, uint32_t /*flags*/,
                    const STAVID& /*field*/) {}

  // True once nothing more of this record is wanted: the rest of its text is passed over.
  virtual bool IsFinished() const { return false; }
};

// For each record: newRecord, writeRecord for every piece of its stored text in order, closeRecord. However
// the text is cut, the calls are the same. After an exception, the listener's own included, the next call is
// newRecord.
class ParseSif {
 public:
  ParseSif(ParseInfo* listener, const ParsedInfobase& infobase);
  ~ParseSif();

  // `level`: the heading becomes a term of this ID. Only indexing gives one.
  void newRecord(const STAVID& level = {});
  void writeRecord(common::Bytes text);
  // The record's length in words, as ranking counts it: the number that a next word would have.
  uint32_t closeRecord(uint32_t* characters = nullptr);

  // The marks of a field's beginning and end, as terms of the tag field.
  static std::string GetFieldBeginTag(const STAVID& field);
  static std::string GetFieldEndTag(const STAVID& field);

 private:
  class Walk;
  std::unique_ptr<Walk> walk_;
};

}  // namespace engine
