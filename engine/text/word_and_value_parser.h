// Finds everything in the text of a record that can be searched for: words, values, fields and breaks.
// Indexing, highlighting, key words in context, phrases, sorting and ranking all use this parser, so that
// their word and character positions are the same.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "common/byte_reader_and_writer.h"
#include "common/tavid.h"
#include "engine/text/language_specific_parsing_and_sorting.h"

namespace engine {

// How a field is indexed.
enum IndexOption : uint16_t {
  kIndexWords = 0x01,          // text fields: each word is a term of the field
  kIndexValue = 0x02,          // text fields: the whole text is one term; other types: each value is one
  kIndexInOuterField = 0x04,   // the content also belongs to the enclosing field
  kIndexPositions = 0x10,      // the positions of terms are stored
  kIndexNoStopWords = 0x20,    // the positions of stop words aren't stored
  kIndexCaseSensitive = 0x40,  // upper and lower case are different
  kIndexYearsFrom2000 = 0x80,  // two-digit years from 0 to 49 mean 2000 to 2049
  kIndexTags = 0x100,          // the beginning and end of each occurrence are indexed in the tag field
  // The content isn't indexed as part of the ordinary text, so it is found only by queries that search this
  // field. Programs can't set or read this flag. The engine adds it to new fields that have neither
  // kIndexInOuterField nor kIndexTags. Fields in older infobases don't have it, so their content is also
  // found as part of the text.
  kIndexLeftOutOfText = 0x200,
};

struct FieldDefinition {
  uint16_t type = kTextType;
  uint16_t options = 0;  // flags of type IndexOption
};

// Provides the definitions of fields. A parser calls FindField once for each field that it encounters, on the
// thread that uses the parser.
class FieldSource {
 public:
  virtual ~FieldSource() = default;
  // Returns nothing if there is no such field. Its content is then treated as part of the text around it.
  virtual std::optional<FieldDefinition> FindField(const STAVID& id) = 0;
};

// The data about an infobase that a parser needs. All pointers must stay valid as long as the parser exists.
struct ParsedInfobase {
  const LanguageInfo* language = nullptr;
  FieldSource* fields = nullptr;
  STAVID textField{};        // contains the text of each record, except for fields with kIndexLeftOutOfText
  STAVID tagField{};         // contains the tags of paragraphs, sentences and fields; zero for no tags
  bool hasHeadings = false;  // whether the index contains each heading as a term of its level
  // Whether to report all words as terms of the built-in text field, even those in fields with
  // kIndexLeftOutOfText. These words have the flag `kLeftOutOfText`.
  bool reportsLeftOutWords = false;
  // Whether a deleted field still divides a word in which it begins, as it did before it was deleted.
  bool deletedFieldsDivideWords = false;
};

struct TextPosition {
  uint32_t word = 0, wordCount = 0;  // number of the first word, starting with 1, and number of words
  uint32_t character = 0, characterCount = 0;  // first character, starting with 0, and number of characters
};

enum TermFlag : uint32_t {
  kSameKey = 1,      // the key is the same as in the last call, but is now reported for another field
  kHasPosition = 2,  // the index stores the position of the term
  kFieldHasTags = 4,
  kLeftOutOfText = 8,  // reported for the built-in text field, but not indexed there
};

// Receives what the parser finds, in the order of the text. Keys and values are valid only during the call.
class ParseInfo {
 public:
  virtual ~ParseInfo() = default;

  // Called when a record begins. `level` is the value that was passed to ParseSif::newRecord.
  virtual void Reset(const STAVID& /*level*/) {}
  // Called at line breaks and at the end of paragraphs, and where a block, such as the text of a popup,
  // begins or ends. The context that is shown with a hit doesn't extend beyond this point.
  virtual void Break(uint32_t /*word*/, uint32_t /*character*/) {}
  // Called where a field, highlighter, bookmark, destination or group begins or ends. This includes the
  // built-in text field. `FieldEnd` is also called for items that never began.
  virtual void Field(const STAVID& /*field*/, uint32_t /*word*/) {}
  virtual void FieldEnd(const STAVID& /*field*/, uint32_t /*word*/) {}
  // Called for words, phrases and tags. `field` is null for the built-in text field.
  virtual void Term(common::Bytes /*key*/, const TextPosition&, uint32_t /*flags*/, const STAVID* /*field*/) {
  }
  // Called for integers, dates and times.
  virtual void Long(int32_t /*value*/, const TextPosition&, uint32_t /*flags*/, const STAVID& /*field*/) {}
  virtual void Double(double /*value*/, const TextPosition&, uint32_t /*flags*/, const STAVID& /*field*/) {}
  virtual void User(common::Bytes /*value*/, const TextPosition&, uint32_t /*flags*/,
                    const STAVID& /*field*/) {}

  // Returns true as soon as nothing else in this record is needed. The parser then skips the rest of the
  // text.
  virtual bool IsFinished() const { return false; }
};

// Parses the stored text of records. For each record, call newRecord, then writeRecord for each piece of the
// text in order, and finally closeRecord. The listener receives the same calls no matter how the text is
// divided into pieces. After an exception, even one from the listener, continue with newRecord.
class ParseSif {
 public:
  ParseSif(ParseInfo* listener, const ParsedInfobase& infobase);
  ~ParseSif();

  // If `level` isn't zero, the heading is reported as a term of this level. Only the index uses this.
  void newRecord(const STAVID& level = {});
  void writeRecord(common::Bytes text);
  // Returns the length of the record in words, as it is used for ranking. This is the number that the next
  // word would have.
  uint32_t closeRecord(uint32_t* characters = nullptr);

  // These functions return the tags for the beginning and end of a field, which are terms of the tag field.
  static std::string GetFieldBeginTag(const STAVID& field);
  static std::string GetFieldEndTag(const STAVID& field);

 private:
  class Walk;
  std::unique_ptr<Walk> walk_;
};

}  // namespace engine
