/*
 * Feeds hand-built record text to the parser and compares the calls that the listener receives
 * with expected lines. Small functions assemble the bytes of elements, and a listener turns its
 * calls into lines of text. The fixture provides the field definitions, and its `Parse` runs the
 * parser twice with one listener, in pieces of a chosen size. A table of cases spells out the
 * exact calls. Random texts have no expected lines, so there the result for the whole text is
 * compared with the results for the same text in pieces.
 */
#include "engine/text/word_and_value_parser.h"

#include <gmock/gmock.h>

#include <random>
#include <sstream>

#include "common/exception.h"
#include "common/unique_id_compression.h"
#include "platform/test_folder.h"
#include "platform/test_seed.h"

namespace engine {
namespace {

using testing::ElementsAre;

// These serials appear in the expected lines: "begin 1" and "end 1" are the text field, "in 2" is
// a mark in the tag field, and "reset 7" and "in 7" come from the level passed to newRecord.
constexpr STAVID kTextField{1}, kTagField{2}, kLevel{7};

STAVID Id(uint32_t serial) {
  return {serial};
}

// ---- Record text ----

std::string Ids(std::initializer_list<uint32_t> serials) {
  std::string content;
  for (uint32_t serial : serials) {
    // The buffer holds one ID at a time. Srv_CompressID returns the end of what it wrote, so the
    // difference from `id` is the number of bytes to append.
    uint8_t id[common::kMaxCompressedId];
    content.append(reinterpret_cast<char*>(id), common::Srv_CompressID(id, Id(serial)) - id);
  }
  return content;
}
// Puts the code, the kind and the length before the content. A length below 0x80 takes one byte. A
// longer one takes two, high byte first, with the top bit set: 300 is 0x12C and becomes 0x81 0x2C.
// The two-byte form has room for lengths up to 0x7FFF.
std::string Element(uint8_t code, uint8_t kind, const std::string& content) {
  std::string element{static_cast<char>(code), static_cast<char>(kind)};
  if (content.size() >= 0x80) element += static_cast<char>(0x80 | content.size() >> 8);
  element += static_cast<char>(content.size());
  return element + content;
}
std::string Begin(uint32_t field) {
  return Element(16, 0, Ids({field}));
}
std::string End(uint32_t field) {
  return Element(16, 1, Ids({field}));
}
// The text lies between two elements, not in the content of either, so the parser counts it as
// characters of the record. In the content of an element it would be skipped, as the 300 letters x
// in the second case of the table are.
std::string Link(uint8_t type, const std::string& text) {
  return Element(19, 1, Ids({0}) + "\x81" + static_cast<char>(type) + std::string(4, '\0')) + text +
         Element(19, 0, {});
}
// The same code and kind with empty content ends what the first element began. Like the text of a
// link, the raised text is ordinary record text between the two.
std::string Raised(const std::string& text) {
  return Element(17, 5, "\xC4\xFF") + text + Element(17, 5, {});
}
// Kind 0 begins a block and kind 1 ends it. Both leave a gap in the word numbers, so that words on
// either side aren't neighbours: in "a", block, "b", end, "c" the words have the numbers 1, 65 and
// 129.
std::string Block(uint8_t kind) {
  return Element(23, kind, kind ? std::string(2, 1) : std::string(4, 1));
}

// ---- What the parser reports ----

class Trace : public ParseInfo {
 public:
  explicit Trace(const LanguageInfo& language) : language_(language) {}

  void Reset(const STAVID& level) override { Line() << "reset " << level.serial; }
  void Break(uint32_t word, uint32_t character) override { Line() << "break " << word << " @" << character; }
  void Field(const STAVID& field, uint32_t word) override {
    Line() << "begin " << field.serial << ' ' << word;
  }
  void FieldEnd(const STAVID& field, uint32_t word) override {
    Line() << "end " << field.serial << ' ' << word;
  }
  void Term(common::Bytes key, const TextPosition& place, uint32_t flags, const STAVID* field) override {
    const bool isMark = field && *field == kTagField;
    // Tags are readable bytes, such as "C.0.0.0b", and are printed as they are. Other keys must
    // first be turned back into text by the language. `field` is null for the built-in text field,
    // so it is tested before it is used.
    const std::string text =
        isMark ? std::string(key.begin(), key.end()) : language_.MakeTextFromKey(key, true);
    // If the parser says that the key is the same, it must be equal to the last one.
    if (flags & kSameKey) {
      EXPECT_EQ(key_, std::vector(key.begin(), key.end()));
    }
    // The key is valid only during the call, so a copy is kept for the comparison in the next one.
    key_.assign(key.begin(), key.end());
    Line() << text;
    // Zero stands for the built-in text field and leaves out the "in" part of the line.
    AppendPosition(place, flags, field ? field->serial : 0);
  }
  void Long(int32_t value, const TextPosition& place, uint32_t flags, const STAVID& field) override {
    Line() << "long " << value;
    AppendPosition(place, flags, field.serial);
  }
  void Double(double value, const TextPosition& place, uint32_t flags, const STAVID& field) override {
    Line() << "double " << value;
    AppendPosition(place, flags, field.serial);
  }
  // Counts lines of all kinds, including "reset", "begin" and "break", not just terms. Clearing
  // `lines` therefore also makes the listener unfinished again.
  bool IsFinished() const override { return lines.size() >= maxLines; }

  std::vector<std::string> lines;
  size_t maxLines = SIZE_MAX;

 private:
  // Collects text, and appends it to a line when this object is destroyed.
  class LineWriter {
   public:
    explicit LineWriter(std::string* line) : line_(line) {}
    // The text reaches the line only here. A temporary writer is destroyed at the end of its
    // statement, so in `Term` the key is already in the line when AppendPosition adds to it.
    ~LineWriter() { *line_ += text_.str(); }
    template <typename T>
    LineWriter& operator<<(const T& value) {
      text_ << value;
      return *this;
    }

   private:
    std::string* line_;
    std::ostringstream text_;
  };

  // The writer points into `lines`, and adding another line can move the strings. A writer must
  // therefore be gone before the next call of Line.
  LineWriter Line() { return LineWriter(&lines.emplace_back()); }
  // Writes, for example, "2+3 @3+13 in 22" for three words from word 2 and 13 characters from
  // character 3, in field 22. A word count of 1 is left out, but a character count of 0 is shown,
  // as for marks: "pp 2 @1+0".
  void AppendPosition(const TextPosition& place, uint32_t flags, uint32_t field) {
    LineWriter line(&lines.back());
    line << ' ' << place.word;
    if (place.wordCount != 1) line << '+' << place.wordCount;
    line << " @" << place.character << '+' << place.characterCount;
    if (field) line << " in " << field;
    if (flags & kSameKey) line << " same";
    if (flags & kHasPosition) line << " placed";
    if (flags & kFieldHasTags) line << " tagged";
  }

  // Only a reference, so the language must outlive the trace.
  const LanguageInfo& language_;
  // The key of the last term. Calls for numbers, breaks and fields leave it unchanged.
  std::vector<uint8_t> key_;
};

// The fixture is itself the source of fields, so a test defines a field by adding it to `fields_`
// before it calls Parse.
class RecordParserTest : public platform::TestFolder, protected FieldSource {
 protected:
  RecordParserTest() {
    infobase_ = {.language = &language_,
                 .fields = this,
                 .textField = kTextField,
                 .tagField = kTagField,
                 .hasHeadings = true};
    // The text field stores positions, which is why ordinary words end in "placed". Words and
    // values of other fields do so only if the field has kIndexPositions itself.
    fields_[kTextField.serial] = {kTextType, kIndexPositions};
  }
  // Serials that aren't in the map, such as 99, are unknown fields. Their words are then reported
  // for the surrounding text alone.
  std::optional<FieldDefinition> FindField(const STAVID& id) override {
    const auto found = fields_.find(id.serial);
    return found == fields_.end() ? std::nullopt : std::optional(found->second);
  }

  // Parses a text in pieces of `piece` bytes. If `random` is given, pieces have a random length up to this.
  std::vector<std::string> Parse(const std::string& text, size_t piece, std::mt19937* random = nullptr,
                                 size_t maxLines = SIZE_MAX) {
    Trace trace(language_);
    trace.maxLines = maxLines;
    ParseSif parser(&trace, infobase_);
    for (int round = 0; round < 2; ++round) {  // the first record must not affect the second
      // Only the lines of the second round are returned, so anything left over from the first
      // record would show up as a difference. Clearing them also restarts the count against
      // `maxLines`.
      trace.lines.clear();
      parser.newRecord(kLevel);
      for (size_t at = 0; at < text.size();) {
        // With `random`, a piece has 0 to `piece` bytes, so empty pieces occur too and the loop
        // just tries again. `piece` must then be less than SIZE_MAX, because `piece + 1` would
        // wrap to zero and be used as a divisor.
        const size_t count = std::min(text.size() - at, random ? (*random)() % (piece + 1) : piece);
        parser.writeRecord({reinterpret_cast<const uint8_t*>(text.data()) + at, count});
        at += count;
      }
      uint32_t characters = 0;
      const uint32_t words = parser.closeRecord(&characters);
      // The number of the next word and the count of characters: "Dog" gives "length 2 @3".
      trace.lines.push_back("length " + std::to_string(words) + " @" + std::to_string(characters));
    }
    return trace.lines;
  }

  LanguageInfo language_{"", "tavenu4.dll"};
  ParsedInfobase infobase_;
  // Definitions by the serial of the field.
  std::map<uint32_t, FieldDefinition> fields_;
};

TEST_F(RecordParserTest, ReportsTheSameHoweverTheTextIsDivided) {
  // Has no positions of its own, so "a 1 @0+1 in 10" lacks "placed", while the same word in the
  // text field has it.
  fields_[10] = {kTextType, kIndexWords | kIndexInOuterField};
  // Case-sensitive, so the key of "B" here differs from that of "b" in the text field, and the
  // second line isn't marked "same". "c" has equal letters but isn't marked either. Without
  // kIndexInOuterField, its words aren't reported for field 10 around it, but they still belong to
  // the text.
  fields_[11] = {kTextType, kIndexWords | kIndexValue | kIndexCaseSensitive | kIndexPositions};
  // Its tags are reported only where there is a word. Of the two beginnings directly before "a",
  // one tag remains, and the empty occurrences before and after it yield none.
  fields_[12] = {kTextType, kIndexWords | kIndexTags | kIndexInOuterField};
  // The stop word "the" is still reported for this field, but without "placed". "dog" keeps its
  // position, and so does "the" in the enclosing field 11.
  fields_[13] = {kTextType, kIndexWords | kIndexPositions | kIndexNoStopWords | kIndexInOuterField};
  // Has no kIndexWords, so its words are reported for the text only, and the field gets one term
  // for each paragraph: "a b" and then "c".
  fields_[14] = {kTextType, kIndexValue | kIndexInOuterField};
  // Its words aren't reported for the text field. That also holds for a field inside it, until
  // field 15 ends: "b" belongs to 10 and 15, but "c" to 10 and the text.
  fields_[15] = {kTextType, kIndexWords | kIndexLeftOutOfText};
  fields_[20] = {kLongType, kIndexValue | kIndexInOuterField};
  fields_[21] = {kDoubleType, kIndexValue | kIndexInOuterField};
  fields_[22] = {kDateType, kIndexValue | kIndexInOuterField};
  fields_[23] = {kTimeType, kIndexValue};
  // Makes the year 49 in "3/4/49" 2049.
  fields_[24] = {kDateType, kIndexValue | kIndexYearsFrom2000};

  const struct {
    const char* what;
    // Literals are split after a code such as "\x09" if a letter from a to f or a digit follows,
    // since a hexadecimal escape would take in that character as well. Text with a zero byte needs
    // an explicit length.
    std::string text;
    // Doesn't include the first two and the last two lines, which are the same for each record.
    std::vector<std::string> lines;
    // What closeRecord returns, as "next word @characters". The word number is also that of the
    // final "end 1" line.
    std::string end;
  } kCases[] = {
      {"one word", "Dog", {"dog 1 @0+3 placed"}, "2 @3"},
      {"codes that separate words and codes that don't",
       std::string("a\0b", 3) + "\x0E\x01" + "c" + Element(18, 3, std::string(300, 'x')) + "d\x0F" + "e\x0B" +
           "f",
       {"a 1 @0+1 placed", "bcdef 2 @2+5 placed"},
       "3 @7"},
      {"marks, once for each word",
       "\x09"
       "a\x09\x09\x0A"
       "b\x0A\x0A",
       {"a 1 @0+1 placed", "pp 2 @1+0 in 2 placed", "sp 2 @1+0 in 2 placed", "b 2 @1+1 placed",
        "sp 3 @2+0 in 2 placed"},
       "3 @2"},
      {"paragraphs",
       "a.\x04"
       "b\x05",
       {"a 1 @0+1 placed", "break 2 @3", "b 2 @3+1 placed", "break 3 @5"},
       "3 @5"},
      {"a pop-up stands apart",
       "a" + Block(0) + "b" + Block(1) + "c",
       {"a 1 @0+1 placed", "break 2 @2", "pp 2 @2+0 in 2 placed", "sp 2 @2+0 in 2 placed", "b 65 @2+1 placed",
        "break 66 @4", "c 129 @4+1 placed"},
       "130 @5"},
      {"a heading is one term of its level",
       "\x07"
       "The Dog\x07 barks",
       {"the 1 @1+3 placed", "dog 2 @5+3 placed", "the dog 1+2 @1+8 in 7", "barks 3 @10+5 placed"},
       "4 @15"},
      {"a heading runs across what ends other values",
       "\x07"
       "a\x09"
       "b\x04"
       "c\x07",
       {"a 1 @1+1 placed", "pp 2 @2+0 in 2 placed", "b 2 @2+1 placed", "break 3 @4", "c 3 @4+1 placed",
        "a b c 1+3 @1+5 in 7"},
       "4 @6"},
      {"words of nested fields",
       Begin(10) + "a " + Begin(11) + "B c" + End(11) + End(10) + "d",
       {"begin 10 1", "a 1 @0+1 in 10", "a 1 @0+1 same placed", "begin 11 2", "B 2 @2+1 in 11 placed",
        "b 2 @2+1 placed", "c 3 @4+1 in 11 placed", "c 3 @4+1 placed", "B c 2+2 @2+3 in 11 placed",
        "end 11 4", "end 10 4", "d 4 @5+1 placed"},
       "5 @6"},
      {"fields that overlap",
       Begin(10) + "a" + Begin(13) + "b" + End(10) + "c",
       {"begin 10 1", "a 1 @0+1 in 10", "a 1 @0+1 same placed", "begin 13 2", "b 2 @1+1 in 13 placed",
        "b 2 @1+1 in 10 same", "b 2 @1+1 same placed", "end 10 3", "c 3 @2+1 in 13 placed",
        "c 3 @2+1 same placed", "end 13 4"},
       "4 @3"},
      {"a field that doesn't belong to the text, with another one in it",
       Begin(15) + "a" + Begin(10) + "b" + End(15) + "c" + End(10),
       {"begin 15 1", "a 1 @0+1 in 15", "begin 10 2", "b 2 @1+1 in 10", "b 2 @1+1 in 15 same", "end 15 3",
        "c 3 @2+1 in 10", "c 3 @2+1 same placed", "end 10 4"},
       "4 @3"},
      {"tags where there is a word, once for each place",
       Begin(12) + End(12) + Begin(12) + Begin(12) + "a" + End(12) + End(12) + Begin(12) + End(12),
       {"begin 12 1", "end 12 1", "begin 12 1", "begin 12 1", "C.0.0.0b 1 @0+0 in 2 placed",
        "a 1 @0+1 in 12 tagged", "a 1 @0+1 in 12 same tagged", "a 1 @0+1 same placed",
        "C.0.0.0e 2 @1+0 in 2 placed", "end 12 2", "end 12 2", "begin 12 2", "end 12 2"},
       "2 @1"},
      {"only the field that says so leaves out the places of stop words",
       Begin(11) + Begin(13) + "the dog" + End(13) + End(11),
       {"begin 11 1", "begin 13 1", "the 1 @0+3 in 13", "the 1 @0+3 in 11 placed", "the 1 @0+3 placed",
        "dog 2 @4+3 in 13 placed", "dog 2 @4+3 in 11 placed", "dog 2 @4+3 placed", "end 13 3",
        "the dog 1+2 @0+7 in 11 placed", "end 11 3"},
       "3 @7"},
      {"values end with a paragraph, the field does not",
       Begin(14) +
           "a b\x04"
           "c" +
           End(14),
       {"begin 14 1", "a 1 @0+1 placed", "b 2 @2+1 placed", "a b 1+2 @0+4 in 14", "break 3 @4",
        "c 3 @4+1 placed", "c 3 @4+1 in 14", "end 14 4"},
       "4 @5"},
      {"numbers",
       Begin(20) + "12, -3 x" + End(20) + ' ' + Begin(21) + "1.5 -0" + End(21),
       {"begin 20 1", "12 1 @0+2 placed", "-3 2 @4+2 placed", "x 3 @7+1 placed", "long 12 1 @0+2 in 20",
        "long -3 2 @4+2 in 20", "end 20 4", "begin 21 4", "1.5 4 @9+3 placed", "-0 5 @13+2 placed",
        "double 1.5 4 @9+3 in 21", "double 0 5 @13+2 in 21", "end 21 6"},
       "6 @15"},
      {"dates and times",
       "on " + Begin(22) + "March 4, 1999" + End(22) + ' ' + Begin(23) + "1:30 pm" + End(23) + ' ' +
           Begin(24) + "3/4/49" + End(24),
       {"on 1 @0+2 placed", "begin 22 2", "march 2 @3+5 placed", "4 3 @9+1 placed", "1999 4 @12+4 placed",
        "long " + std::to_string(PackDate(1999, 3, 4)) + " 2+3 @3+13 in 22", "end 22 5", "begin 23 5",
        "1 5 @17+1 placed", "30 6 @19+2 placed", "pm 7 @22+2 placed",
        "long " + std::to_string(PackTime(13, 30, 0)) + " 5+3 @17+7 in 23", "end 23 8", "begin 24 8",
        "3/4/49 8 @25+6 placed", "long " + std::to_string(PackDate(2049, 3, 4)) + " 8 @25+6 in 24",
        "end 24 9"},
       "9 @31"},
      {"unknown fields and ends without a beginning",
       Begin(99) + "a" + End(99) + End(10),
       {"a 1 @0+1 placed", "end 99 2", "end 10 2"},
       "2 @1"},
      {"groups and bookmarks don't cut words",
       Element(22, 0, Ids({10, 99, 11})) + "do" + Element(16, 4, Ids({10})) + "g",
       {"begin 10 1", "begin 11 1", "begin 10 1", "dog 1 @0+3 placed"},
       "2 @3"},
      {"words beside reference marks, at one place with them",
       Begin(11) + "Oak" + Link(0, "12") + End(11) + " 1999" + Link(6, "a") + "; " + Link(6, "b") + "ash " +
           Link(0, "tree") + "s x",
       {"begin 11 1", "Oak12 1 @0+5 in 11 placed", "oak12 1 @0+5 placed", "Oak 1 @0+3 in 11 placed",
        "oak 1 @0+3 placed", "Oak12 1 @0+5 in 11 placed", "end 11 2", "1999a 2 @6+5 placed",
        "1999 2 @6+4 placed", "bash 3 @13+4 placed", "ash 3 @14+3 placed", "trees 4 @18+5 placed",
        "x 5 @24+1 placed"},
       "6 @25"},
      {"words beside raised numbers",
       Raised("1") + "Oak" + Raised("2" + Link(0, "3")) + ' ' + Raised(Link(6, "b")) + "ash 1" + Raised("st"),
       {"1oak23 1 @0+6 placed", "oak 1 @1+3 placed", "bash 2 @7+4 placed", "ash 2 @8+3 placed",
        "1st 3 @12+3 placed"},
       "4 @15"},
      {"what the record's end cuts", "a" + Begin(10).substr(0, 4), {"a 1 @0+1 placed"}, "2 @1"},
      {"an ID that its element cuts",
       Element(16, 0, Ids({10}) + "\x01\x05") + "a",
       {"begin 10 1", "a 1 @0+1 in 10", "a 1 @0+1 same placed", "end 10 2"},
       "2 @1"},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.what);
    std::vector<std::string> expected = {"reset 7", "begin 1 1"};
    expected.insert(expected.end(), test.lines.begin(), test.lines.end());
    // Takes the part before the space: "4 @15" gives "end 1 4".
    expected.push_back("end 1 " + test.end.substr(0, test.end.find(' ')));
    expected.push_back("length " + test.end);
    EXPECT_EQ(Parse(test.text, SIZE_MAX), expected);
    // Pieces of one byte cut the text at every possible place, including inside the length or the
    // ID of an element.
    EXPECT_EQ(Parse(test.text, 1), expected);
  }
}

// If typographic apostrophes join the parts of a word, these parts are also reported, with the word's
// position.
TEST_F(RecordParserTest, HandlesTypographicCharactersByTheWordRule) {
  fields_[14] = {kTextType, kIndexValue | kIndexInOuterField};
  // Soft hyphens and apostrophes count as characters even where they don't divide a word.
  // "Lake\xADland\x92s" has 4+1+4+1+1 = 11 characters, so its last part, "s", is at 10.
  const std::string text = Begin(14) + "Lake\xADland\x92s l\x92" + "a\x92" + "b" + End(14) + " \x92" +
                           "co\xAD" + Raised("1") + " don't 5\x92 \xAD x\x92" + "y" + Raised("2") + '.';
  // By the default rule, the soft hyphen and the typographic apostrophe divide words. The same
  // value then has six words instead of two, and "land" is word 2 at character 5.
  const auto older = Parse(text, SIZE_MAX);
  EXPECT_THAT(older, testing::Contains("land 2 @5+4 placed"));
  EXPECT_THAT(older, testing::Contains("lake land s l a b 1+6 @0+17 in 14"));

  // A copy of the language with another word rule. The infobase keeps only its address, so it must
  // exist during the calls of Parse below.
  const LanguageInfo typographic(language_, WordRule::kTypographic);
  infobase_.language = &typographic;
  for (const size_t piece : {SIZE_MAX, size_t{1}})
    EXPECT_THAT(
        Parse(text, piece),
        ElementsAre("reset 7", "begin 1 1", "begin 14 1", "lakeland's 1 @0+11 placed",
                    "lakeland 1 @0+9 placed", "s 1 @10+1 placed", "l'a'b 2 @12+5 placed", "l 2 @12+1 placed",
                    "a 2 @14+1 placed", "b 2 @16+1 placed", "lakeland's l'a'b 1+2 @0+17 in 14", "end 14 3",
                    "co1 3 @19+4 placed", "co 3 @19+2 placed", "don't 4 @24+5 placed", "5 5 @30+1 placed",
                    "x'y2 6 @35+4 placed", "x 6 @35+1 placed", "y2 6 @37+2 placed", "x'y 6 @35+3 placed",
                    "x 6 @35+1 placed", "y 6 @37+1 placed", "end 1 7", "length 7 @40"));
}

TEST_F(RecordParserTest, WorksWithoutTagsAndLevels) {
  fields_[12] = {kTextType, kIndexTags};
  // Without a tag field, neither the mark \x09 nor kIndexTags yields a term. Without headings, the
  // text between the two \x07 is reported only as words. The two heading codes still count as
  // characters, which puts "a" at 1 and "b" at 3.
  infobase_.tagField = {};
  infobase_.hasHeadings = false;
  EXPECT_THAT(Parse("\x07"
                    "a\x07\x09" +
                        Begin(12) + "b" + End(12),
                    SIZE_MAX),
              ElementsAre("reset 7", "begin 1 1", "a 1 @1+1 placed", "begin 12 2", "b 2 @3+1 placed",
                          "end 12 3", "end 1 3", "length 3 @4"));
}

TEST_F(RecordParserTest, FindsValuesInLongTexts) {
  fields_[20] = {kLongType, kIndexValue | kIndexInOuterField};
  std::string text = Begin(20);
  std::vector<int32_t> expected;
  for (int32_t i = 1000; i < 3000; ++i) {
    // Every seventh number follows a run of 0 to 199 letters, and the others follow words. The
    // numbers thus lie at changing distances from the ends of the pieces. For 1400 the run is
    // empty and only the space remains.
    text += (i % 7 ? "some words or " : std::string(i % 200, 'x') + ' ') + std::to_string(i) + ' ';
    expected.push_back(i);
  }
  std::vector<int32_t> found;
  // The field is never ended, so the last values must be reported at the end of the record. `stoi`
  // stops at the space after the value and ignores the position.
  for (const std::string& line : Parse(text, 2048))
    if (line.starts_with("long ")) found.push_back(std::stoi(line.substr(5)));
  EXPECT_EQ(found, expected);
}

TEST_F(RecordParserTest, StopsWhenTheListenerIsFinished) {
  const std::string text =
      "a\x04"
      "b\x04" +
      std::string(10000, 'c') +
      " d\x04"
      "e";
  // The fifth line, "b", makes the listener finished. The break after it is still reported, but
  // not the later words or the end of the text field, and the length covers only the text up to
  // that break.
  for (size_t piece : {SIZE_MAX, size_t{1}})
    EXPECT_THAT(Parse(text, piece, nullptr, 5),
                ElementsAre("reset 7", "begin 1 1", "a 1 @0+1 placed", "break 2 @2", "b 2 @2+1 placed",
                            "break 3 @4", "length 3 @4"));
}

TEST_F(RecordParserTest, PassesOnExceptionsOfTheListener) {
  class Failing : public ParseInfo {
   public:
    void Term(common::Bytes, const TextPosition&, uint32_t, const STAVID*) override {
      // Throws before counting, so the failed attempt adds nothing to `terms`.
      if (fails) throw common::CException(42, "enough");
      ++terms;
    }
    bool fails = true;
    int terms = 0;
  } listener;
  ParseSif parser(&listener, infobase_);
  auto parse = [&parser] {
    const std::string text = "one two";
    parser.newRecord();
    parser.writeRecord({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return parser.closeRecord();
  };
  // The whole parse is inside the block, because the exception may leave writeRecord or
  // closeRecord, depending on when the parser reports a word.
  try {
    parse();
    // Reached only if the exception was swallowed.
    ADD_FAILURE();
  } catch (const common::CException& e) {
    EXPECT_EQ(e.GetCode(), 42);
    EXPECT_EQ(e.GetText(), "enough");
  }
  listener.fails = false;
  // The same parser is used again, beginning with newRecord. Two words give 3, the number of the
  // next word, and nothing of the abandoned record may be added.
  EXPECT_EQ(parse(), 3u);
  EXPECT_EQ(listener.terms, 2);
}

// Parses random texts with everything that a record can contain. Some of them are damaged. The parser must
// not read out of bounds, and must report the same no matter how the text is divided into pieces.
TEST_F(RecordParserTest, SurvivesDamagedText) {
  const uint32_t seed = platform::GetTestSeed();
  // Adds the seed to the message of a failure, so that the run can be repeated.
  SCOPED_TRACE("seed " + std::to_string(seed));
  std::mt19937 random(seed);
  // Defines fields 10 to 21. Fields 10, 13, 16 and 19 get a random type from 1 to 6 and the others
  // type 1. The options are below 0x200, so kIndexLeftOutOfText doesn't occur here.
  for (uint32_t i = 0; i < 12; ++i)
    fields_[10 + i] = {static_cast<uint16_t>(i % 3 ? 1 : 1 + random() % 6),
                       static_cast<uint16_t>(random() % 0x200)};
  const char* const kPieces[] = {"the ",  "dog",     " ",     "Mr. ", "3/4/99 ", "-1,234.5",
                                 "(12) ", "1:30 pm", "don't", "\x92", "\xAD"};
  const LanguageInfo typographic(language_, WordRule::kTypographic),
      withParts(language_, WordRule::kWithParts);
  for (int round = 0; round < 300; ++round) {
    // The three word rules take turns. All three languages outlive the loop, as the infobase only
    // points to one of them.
    infobase_.language = round % 3 == 0 ? &language_ : round % 3 == 1 ? &typographic : &withParts;
    std::string text;
    for (uint32_t count = random() % 200; count > 0; --count) {
      // Goes up to 22, one more than the last defined field, so unknown fields occur too.
      const uint32_t field = 10 + random() % 13;
      switch (random() % 8) {
        case 0:
          text += Begin(field);
          break;
        case 1:
          text += End(field);
          break;
        case 2:
          text += static_cast<char>(random() % 14);
          break;
        case 3:
          text += Block(random() % 2);
          break;
        case 4:
          // Keeps only 0 to 5 bytes of the IDs, so content can be empty or end within an ID
          // although the length of the element is right.
          text += Element(16 + random() % 8, random() % 8, Ids({field, 11}).substr(0, random() % 6));
          break;
        case 5:
          // Rarely adds a single word of up to 8999 letters, far longer than the pieces used
          // below.
          if (random() % 20 == 0) text += std::string(random() % 9000, 'y');
          break;
        default:
          text += kPieces[random() % std::size(kPieces)];
      }
    }
    // Odd rounds overwrite 1 to 5 bytes, which can also hit codes and lengths. Even rounds leave
    // the text as it was put together. An empty text is skipped because the modulo would divide by
    // zero.
    if (round % 2)
      for (uint32_t count = 1 + random() % 5; count > 0 && !text.empty(); --count)
        text[random() % text.size()] = static_cast<char>(random());
    // The result for the undivided text is the standard for the other two. They stop at the first
    // difference and print the text.
    const auto whole = Parse(text, SIZE_MAX);
    ASSERT_EQ(Parse(text, 1), whole) << testing::PrintToString(text);
    // Draws a limit from 1 to 300 for this run, then a new length up to that limit for each piece.
    ASSERT_EQ(Parse(text, 1 + random() % 300, &random), whole) << testing::PrintToString(text);
  }
}

}  // namespace
}  // namespace engine
