/*
 * Tests the conversion of tokens to record text and back. The writer tests pass tokens to
 * `CWriteSIF` and compare the bytes that arrive in a `Target`. The reader tests run `CReadSIF` on
 * handwritten bytes and compare the tokens as text, which `DescribeToken` produces. The remaining
 * tests chain these steps, so that the output of one conversion is the input of the next. Token
 * arguments are often addresses, so the structures behind them must exist until the call returns.
 */
#include "common/record_text_parsing_and_serialization.h"

#include <gmock/gmock.h>

#include <random>

#include "common/text_attribute_serialization.h"

namespace common {
namespace {

using Text = std::vector<uint8_t>;

uintptr_t Word(const void* pointer) {
  return reinterpret_cast<uintptr_t>(pointer);
}
Text ToBytes(std::string_view text) {
  return {text.begin(), text.end()};
}

// Collects the written bytes in memory.
struct Target : tagTAVWRITE {
  Target() {
    // The function gets only the base structure, so it casts back to `Target`. This works because
    // the writer is always given the address of a `Target`. A return value of 0 rejects the bytes,
    // and nothing is stored then.
    write = [](tagTAVWRITE* self, const void* bytes, uint32_t count) {
      auto* target = static_cast<Target*>(self);
      if (target->cancels) return 0;
      EXPECT_LE(count, 512u);
      const auto* from = static_cast<const uint8_t*>(bytes);
      target->text.insert(target->text.end(), from, from + count);
      return 1;
    };
  }
  Text text;
  bool cancels = false;
};

struct MemoryWriter {
  // `target` is declared before `writer`, so it is complete when the writer gets its address.
  // Without record functions, the writer handles a single record.
  explicit MemoryWriter(SifMode mode = SifMode::kStored) : writer(&target, nullptr, mode) {}
  // Returns a reference to the collected bytes, not a copy. The writer can be used again
  // afterwards, and later output is appended to the same bytes.
  const Text& Finish() {
    writer.Finish();
    return target.text;
  }
  Target target;
  CWriteSIF writer;
};

// Converts record text to tokens and back.
Text Rewrite(const Text& text, SifMode mode = SifMode::kStored) {
  MemoryWriter out(mode);
  // Always returns 1, so the reader never stops early. Errors from the writer pass through the
  // reader as exceptions.
  const auto write = [](void* writer, uint32_t token, uintptr_t a, uintptr_t b) {
    static_cast<CWriteSIF*>(writer)->WriteTxr(token, a, b);
    return 1;
  };
  try {
    CReadSIF(write, &out.writer, Bytes(text));
  } catch (const CException&) {  // the text ends in the middle of a code, but everything before this code has
                                 // been read
  }
  return out.Finish();
}

// The token itself is the index, so the order of the names must match the token numbers, and a
// token of 48 or more would read past the array.
std::string_view Name(uint32_t token) {
  static constexpr std::string_view kNames[] = {
      "break",   "mark_a",      "id",      "value_a",     "hit",       "kwic",   "text",       "tab",
      "line",    "para",        "col",     "row",         "end_table", "page",   "comment",    "level",
      "heading", "group",       "field",   "highlighter", "style",     "char",   "para_style", "paraformat",
      "table",   "tableformat", "cell",    "cellformat",  "link",      "note",   "dest",       "bookmark",
      "picture", "generate",    "short_a", "value_b",     "pp",        "space",  "flag_b",     "script",
      "control", "value_c",     "mark_c",  "data",        "",          "flag_c", "short_b",    "sp"};
  return kNames[token];
}

// Describes a token as text. This function reads all bytes that the token refers to, so that a memory checker
// finds invalid pointers.
int DescribeToken(void* context, uint32_t token, uintptr_t a, uintptr_t b) {
  std::string& description = *static_cast<std::string*>(context);
  // Prints the serial number, and the low replica number only if it isn't 0. A null pointer
  // becomes "none", which is how a link without a style shows up.
  const auto id = [](uintptr_t word) {
    if (!word) return std::string("none");
    const auto& id = *reinterpret_cast<const STAVID*>(word);
    return std::to_string(id.serial) + (id.replicaLow ? "." + std::to_string(id.replicaLow) : "");
  };
  const auto bytes = [](uintptr_t data, size_t count) {
    return "'" + std::string(reinterpret_cast<const char*>(data), count) + "'";
  };
  description += Name(token);
  switch (token) {
    case TXR_TEXT:
    case TXR_COMMENT:
    case TXR_SCRIPT:
    case TXR_DATA_BLOCK:
      description += bytes(a, b);
      break;
    case TXR_RECORD_ID:
    case TXR_LEVEL_ID:
    case TXR_CHAR_STYLE:
    case TXR_PARA_STYLE:
    case TXR_JUMPDEST:
    case TXR_BOOKMARK:
      description += " " + id(a);
      break;
    case TXR_FIELD:
    case TXR_HIGHLIGHTER:
      description += (a ? "+" : "-") + id(b);
      break;
    case TXR_GROUP:
      // The argument is the address of an array of `b` IDs, so this steps from one to the next by
      // their size.
      for (size_t i = 0; i < b; ++i) description += " " + id(a + i * sizeof(STAVID));
      break;
    case TXR_CHARFORMAT: {
      const auto& format = *reinterpret_cast<const tagTAVCHARA*>(a);
      description += " " + std::to_string(format.mask);
      // Only members selected by the mask are printed. A stale value in another member therefore
      // can't make a test fail.
      if (format.mask & TAVCHAR_BOLD) description += format.bold ? " b1" : " b0";
      if (format.mask & TAVCHAR_UNDERLINE) description += " u" + std::to_string(format.underline);
      if (format.mask & TAVCHAR_FONT) description += std::string(" ") + format.fontName;
      if (format.mask & TAVCHAR_OFFSET) description += " " + std::to_string(format.offset);
      break;
    }
    case TXR_PARAFORMAT: {
      const auto& format = *reinterpret_cast<const tagTAVPARA*>(a);
      description += " " + std::to_string(format.mask);
      if (format.mask & TAVPARA_FIRSTINDENT) description += " " + std::to_string(format.firstIndent);
      if (format.mask & TAVPARA_TABS) description += " tabs" + std::to_string(format.tabCount);
      break;
    }
    case TXR_TABLEFORMAT: {
      const auto& format = *reinterpret_cast<const tagTAVTABLE*>(a);
      description += " " + std::to_string(format.mask) + " " + std::to_string(format.columnCount) + " " +
                     std::to_string(format.topBorder.width) + " " + std::to_string(format.shade.color);
      break;
    }
    case TXR_CELLFORMAT:
      description += " " + std::to_string(reinterpret_cast<const tagTAVCELL*>(a)->mask);
      break;
    case TXR_LINK:
    case TXR_NOTE:
      // The end of a link has no structure, so only the name of the token is printed.
      if (a) {
        const auto& link = *reinterpret_cast<const tagTAVLINKA*>(a);
        description += " " + id(b) + " " + link.typeName + " " + bytes(Word(link.data), link.dataLength) +
                       "{" + bytes(Word(link.content), link.contentLength) + "}";
      }
      break;
    case TXR_PICTURE:
      description += " " + id(a) + " " + std::to_string(reinterpret_cast<const tagTAVXPICTURE*>(b)->width);
      break;
    default:
      // Prints the argument with its sign and omits 0. The start of a hit is thus "hit 1;" and its
      // end "hit;".
      if (a) description += " " + std::to_string(static_cast<intptr_t>(a));
  }
  description += ";";
  return 1;
}

std::string DescribeTokens(Bytes text) {
  std::string description;
  try {
    CReadSIF(DescribeToken, &description, text);
  } catch (const CException& error) {
    // Appended after the tokens that were sent before the exception, so that a test can check
    // these as well.
    description += "error";
  }
  return description;
}

// Passes repeated, misplaced and empty tokens among useful ones. The expected bytes show that only
// changes of state are stored, for example one start and one end for a field that was started and
// ended twice.
TEST(SifWriter, UsesStoredFormat) {
  MemoryWriter out;
  tagTAVCHARA format{};
  format.size = sizeof format;
  const STAVID field{5, 0, 0, 0};
  const auto write = [&](uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    out.writer.WriteTxr(token, a, b);
  };

  write(TXR_PARA_PROXIMITY);    // ignored: there is no text yet
  write(TXR_CELL, 0x02010003);  // ignored: this is not in a table
  format.mask = TAVCHAR_BOLD | TAVCHAR_UNDERLINE | TAVCHAR_FONT;
  format.bold = 1;
  format.underline = 2;
  std::strcpy(format.fontName, "Ab");
  format.charSet = 1;
  write(TXR_CHARFORMAT, Word(&format));
  std::strcpy(format.fontName, "AB");  // still the same font, because case doesn't matter
  write(TXR_CHARFORMAT, Word(&format));
  write(TXR_FIELD, 1, Word(&field));
  write(TXR_FIELD, 1, Word(&field));
  write(TXR_TEXT, Word("a\tb"), 3);  // the tab must not become a code
  write(TXR_FIELD, 0, Word(&field));
  write(TXR_FIELD, 0, Word(&field));
  write(TXR_PARA_PROXIMITY);
  write(TXR_PARA_PROXIMITY);
  // Only the first start and the first end are stored, so these six tokens leave just the two
  // codes 7.
  for (const uintptr_t heading : {1, 1, 0, 0, 1, 0}) write(TXR_CUSTOM_HEADING, heading);
  write(TXR_BEGIN_TABLE);
  write(TXR_BEGIN_TABLE);
  write(TXR_CELL, 0x02010003);
  write(TXR_END_TABLE);
  write(TXR_END_TABLE);
  // Bold and font are no longer in the mask, so the writer must cancel them: 14, 3 for bold and
  // 17, 1, 0 for the font. The change from double to single underline is 14, 7.
  format.mask = TAVCHAR_UNDERLINE;
  format.underline = 1;
  write(TXR_CHARFORMAT, Word(&format));
  write(TXR_TAB, 2);
  // With both arguments 0, these tokens must not leave a trace. In the expected bytes, the two
  // tabs are directly followed by the 4 of the paragraph end.
  for (const uint32_t full : {1, 2, 3, 4, 5, 15, 34, 35, 38, 41, 42, 43, 45, 46}) write(full, 0, 0);
  write(TXR_END_PARA);

  EXPECT_EQ(out.Finish(), (Text{14, 1, 14, 30, 17, 1,   4,   'A', 'b', 0, 1,        // bold, underline, font
                                16, 0, 2,  2,  5,  'a', ' ', 'b', 16,  1, 2, 2, 5,  // the field
                                9,  7, 7,                                           //
                                21, 0, 0,  21, 2,  6,   2,   0,   1,   0, 1, 1, 0,  // the table
                                14, 3, 14, 7,  17, 1,   0,   3,   3,   4}));
}

TEST(SifWriter, StoresPopupContentAfterText) {
  MemoryWriter out;
  Text content(2000, 'x');
  content.insert(content.begin() + 5, kSifHit);  // marks a hit when text is read; must not be stored
  const std::string data(300, 'd');
  tagTAVLINKA link{};
  std::strcpy(link.typeName, "POPUP");
  link.data = data.data();
  link.dataLength = 300;
  link.content = content.data();
  link.contentLength = 2001;
  // "POPUP" is stored as type number 6, so case doesn't matter for type names either. The content
  // has 1 byte for the missing style, 2 for the type, 2 for the block number, 2 for the data
  // length and 300 for the data. These 307 bytes are written as 0x81, 0x33.
  out.writer.WriteTxr(TXR_LINK, Word(&link));
  out.writer.WriteTxr(TXR_TEXT, Word("t"), 1);
  out.writer.WriteTxr(TXR_LINK);
  // No link is open any more, so this second end is ignored.
  out.writer.WriteTxr(TXR_LINK);

  Text expected = {19, 1, 0x81, 0x33, 0, 0x81, 6, 1, 0, 0x2C, 0x01};
  expected.insert(expected.end(), 300, 'd');
  // The length in the block's start code is 0x07D5, or 2005: the 2000 characters that remain
  // without the hit code, plus 5 bytes for the code at the end of the block.
  for (const int byte : {int{'t'}, 19, 0, 0, 23, 0, 4, 1, 0, 0xD5, 0x07}) {
    expected.push_back(static_cast<uint8_t>(byte));
  }
  expected.insert(expected.end(), 2000, 'x');
  for (const uint8_t byte : {23, 1, 2, 1, 0}) expected.push_back(byte);
  EXPECT_EQ(out.Finish(), expected);
}

TEST(SifWriter, RejectsDataThatIsTooLong) {
  MemoryWriter out;
  // One more than a stored length can express, as its two bytes have room for 15 bits.
  const std::string data(32768, 'd');
  tagTAVLINKA link{};
  std::strcpy(link.typeName, "Jump");
  link.data = data.data();
  link.dataLength = 32768;
  link.content = "x";
  link.contentLength = 1;
  EXPECT_THROW(out.writer.WriteTxr(TXR_LINK, Word(&link)), CException);
  EXPECT_THROW(out.writer.WriteTxr(TXR_SCRIPT, Word(data.data()), data.size()), CException);
  out.writer.WriteTxr(TXR_COMMENT, Word(data.data()), data.size());  // ignored because it is too long
  // The rejected link has left nothing behind, not even a block for its popup text.
  EXPECT_EQ(out.Finish(), Text());
  out.writer.WriteTxr(TXR_COMMENT, Word(data.data()), 200);
  EXPECT_THAT(Text(out.Finish().begin(), out.Finish().begin() + 4), testing::ElementsAre(17, 6, 0x80, 200));
}

TEST(SifWriter, RejectsMissingStructures) {
  MemoryWriter out;
  // Opens a table so that the table and cell formats can't simply be ignored for being outside
  // one, as happens to TXR_CELL in `UsesStoredFormat`.
  out.writer.WriteTxr(TXR_BEGIN_TABLE);
  for (const uint32_t token :
       {TXR_CHARFORMAT, TXR_PARAFORMAT, TXR_NOTE, TXR_PICTURE, TXR_CONTROL, TXR_TABLEFORMAT, TXR_CELLFORMAT})
    EXPECT_THROW(out.writer.WriteTxr(token), CException) << token;
  // The exceptions must not have made the writer unusable.
  out.writer.WriteTxr(TXR_TEXT, Word("a"), 1);
  EXPECT_EQ(out.Finish().back(), 'a');
}

TEST(SifWriter, OffersRejectedBytesAgain) {
  MemoryWriter out;
  // Longer than the 512 bytes that are written at once, so the writer has to call the target
  // during `WriteTxr` and notices the rejection there.
  const std::string text(700, 'a');
  out.target.cancels = true;
  EXPECT_THROW(out.writer.WriteTxr(TXR_TEXT, Word(text.data()), 700), CException);
  EXPECT_THROW(out.writer.Finish(), CException);
  out.target.cancels = false;
  out.writer.WriteTxr(TXR_TEXT, Word("b"), 1);
  // All 700 characters arrive exactly once, although the target has rejected them twice.
  EXPECT_EQ(out.Finish(), ToBytes(text + "b"));
}

TEST(SifWriter, WritesSeveralRecords) {
  struct Records : tagTAVRECORDFUNC {
    Target* target;
    std::vector<Text> texts;
    uint32_t id = 0;
  } records{};
  MemoryWriter out;
  records.target = &out.target;
  records.recordBreak = [](tagTAVRECORDFUNC* self) {
    auto& records = *static_cast<Records*>(self);
    // Takes the bytes of the finished record and leaves the target empty for the next one. The
    // test thus also checks that the writer has passed on everything before it reports the break.
    records.texts.push_back(std::exchange(records.target->text, {}));
  };
  records.setId = [](tagTAVRECORDFUNC* self, const tagTAVID* id) {
    static_cast<Records*>(self)->id = id->serial;
  };
  CWriteSIF writer(&out.target, &records, SifMode::kStored);
  const STAVID id{9, 0, 0, 0};
  // Each record starts a field and a heading and leaves both open. If this state survived the
  // break, the second record would lack these codes, because repeated starts aren't stored.
  for (int i = 0; i < 2; ++i) {
    writer.WriteTxr(TXR_FIELD, 1, Word(&id));
    writer.WriteTxr(TXR_CUSTOM_HEADING, 1);
    writer.WriteTxr(TXR_RECORD_BREAK);
  }
  writer.WriteTxr(TXR_RECORD_ID, Word(&id));
  EXPECT_THAT(records.texts, testing::ElementsAre(Text{16, 0, 2, 2, 9, 7}, Text{16, 0, 2, 2, 9, 7}));
  EXPECT_EQ(records.id, 9u);
}

TEST(SifReader, ConvertsStoredTextToTokens) {
  // In the second case, the paragraph codes surround the text 'x', but their members are collected
  // and sent as one token before the paragraph end. The mask 33025 is 0x8101, one bit for each of
  // the three codes. In the table case, the cell 33619971 is 0x02010003, and the stored column
  // count 99 is reduced to 32.
  const std::pair<Text, std::string> cases[] = {
      {{'a', 'b', 3, 5, 15, 'c'}, "text'ab';tab 1;line;text'c';"},
      {{18, 1, 1, 2, 18, 10, 2, 0xFF, 0xFF, 'x', 18, 16, 1, 1, 4}, "text'x';paraformat 33025 -1;para;"},
      {{18, 7, 5, 1, 0, 2, 9, 9}, "paraformat 512 tabs1;"},
      {{7, 'a', 7, 7, 12, 12}, "heading 1;text'a';heading;hit 1;hit;"},
      {{14, 1, 14, 30, 14, 3, 14, 77, 14, 31}, "char 1 b1;char 5 b1 u2;char 4 u2;flag_c;"},
      {{17, 1, 4, 'A', 'b', 0, 1, 17, 1, 1, 'A', 17, 1, 0}, "char 256 Ab;char 256 ;char 0;"},
      {{16, 0, 2, 2, 5, 16, 3, 2, 2, 6, 16, 0, 2, 2, 0x85}, "field+5;highlighter-6;field+0;"},
      {{20, 'u', 2, 0xFF, 0xFF, 20, 'q', 4, 1, 0, 0, 0, 20, 200, 1, 1, 25, 0, 1, 12},
       "short_a -1;value_a 1;"},
      {{22, 0, 4, 2, 5, 2, 6, 20, 's', 2, 2, 7}, "group 5 6;group 7;"},
      {{21, 2, 6, 2, 0, 1, 0, 1, 1, 21, 1, 5, 1, 0, 0, 0, 99}, "cell 33619971;tableformat 1 32 0 0;"},
      {{20, 0, 5, 2, 8, 3, 7, 0}, "picture 8 7;"},
      // First, a link with an unknown type number and a length greater than its data. Then a link with a hit
      // in its popup text, and a note that refers to a block that doesn't exist.
      {{19, 1, 9, 2, 3, 0x81, 8, 0, 0, 200, 0, 'd'}, "link 3  'd'{''};"},
      {{19, 1, 7,  0, 0x81, 6, 1, 0, 0, 0,  19,  2,  5, 0x80, 2, 0,
        0,  0, 23, 0, 4,    1, 0, 7, 0, 12, 'h', 23, 1, 2,    1, 0},
       "hit 1;link none Popup ''{'\fh'};hit;note none Popup ''{''};"},
      // A block with a wrong length, which therefore ends at its end mark
      {{19, 2, 5, 0x80, 1, 0, 0, 0, 23, 0, 4, 1, 0, 99, 0, 'p', 23, 1, 2, 1, 0, 'z'},
       "note none Popup ''{'p'};text'z';"},
      {{'a', 16, 0, 9, 2}, "text'a';error"},
      {{'a', 23, 0, 4, 1, 0, 7, 0, 'b'}, "text'a';error"},
  };
  for (const auto& [text, tokens] : cases) EXPECT_EQ(DescribeTokens(text), tokens);
}

TEST(SifReader, SplitsLongTextAndStopsOnRequest) {
  const Text text(1300, 'a');
  std::vector<size_t> sizes;
  const auto collect = [](void* sizes, uint32_t, uintptr_t, uintptr_t count) {
    static_cast<std::vector<size_t>*>(sizes)->push_back(count);
    // Returns 0 at the fifth call. The first read makes three calls and runs to the end; the
    // second is stopped at its second token.
    return static_cast<std::vector<size_t>*>(sizes)->size() < 5 ? 1 : 0;
  };
  const Bytes halves[] = {Bytes(text).first(1000), Bytes(text).subspan(1000)};
  EXPECT_FALSE(CReadSIF(collect, &sizes, halves).WasStopped());
  EXPECT_TRUE(CReadSIF(collect, &sizes, Bytes(text)).WasStopped());
  // The boundary between the buffers at 1000 doesn't show in the sizes. The last 276 characters of
  // the second read are missing because it was stopped.
  EXPECT_THAT(sizes, testing::ElementsAre(512, 512, 276, 512, 512));
}

// When codes are removed from the content of a popup, the lengths of the blocks in it must be updated.
TEST(Sif, UpdatesLengthsOfNestedBlocks) {
  // Full mode lets the hit codes in `marked` reach the outer writer, which stores without them and
  // therefore has to correct the length of the inner block.
  MemoryWriter inner(SifMode::kFull);
  Text marked = {12, 'i', 12, 11};
  tagTAVLINKA note{};
  std::strcpy(note.typeName, "Popup");
  note.content = marked.data();
  note.contentLength = static_cast<uint32_t>(marked.size());
  inner.writer.WriteTxr(TXR_NOTE, Word(&note));
  const Text content = inner.Finish();

  MemoryWriter outer;
  note.content = content.data();
  note.contentLength = static_cast<uint32_t>(content.size());
  outer.writer.WriteTxr(TXR_NOTE, Word(&note));
  outer.writer.WriteTxr(TXR_TEXT, Word("t"), 1);
  // The inner length is 6: the character that remains and 5 bytes for the end code. With the three
  // hit codes, it would be 9.
  const Text plain = {19, 2, 5, 0x80, 1, 0, 0, 0, 23, 0, 4, 1, 0, 6, 0, 'i', 23, 1, 2, 1, 0};
  // The outer length 26 is the 21 bytes of `plain` plus the end code. Both blocks have number 1,
  // as each popup text counts its own blocks.
  Text expected = {19, 2, 5, 0x80, 1, 0, 0, 0, 't', 23, 0, 4, 1, 0, 26, 0};
  expected.insert(expected.end(), plain.begin(), plain.end());
  expected.insert(expected.end(), {23, 1, 2, 1, 0});
  EXPECT_EQ(outer.Finish(), expected);
}

TEST(Sif, PreservesAllMembersOfFormats) {
  const auto filled = [](auto format, uint32_t second) {
    auto* words = reinterpret_cast<uint8_t*>(&format);
    // Puts a value from 1 to 97 in the lowest byte of each group of four. A member that gets lost
    // on the way thus shows up as 0 in the final comparison.
    for (size_t i = 0; i < sizeof format; i += 4) words[i] = static_cast<uint8_t>(1 + i % 100);
    format.size = sizeof format;
    StoreLittleEndian(words + 4, second);  // the mask, if the structure has one
    return format;
  };
  auto table = filled(tagTAVTABLE{}, 0x1FFF5);
  // Replaces the pattern where a member can't hold just any value. For instance, the reader
  // doesn't return more than 32 columns.
  table.columnCount = 32;
  auto cell = filled(tagTAVCELL{}, 0x73C0A);
  cell.flag1 = cell.flag2 = 1;
  auto para = filled(tagTAVPARA{}, 0x1FFFF);
  para.lineSpacing = 0x8001;  // one and a half lines
  para.tabCount = 40;
  para.flag1 = para.flag2 = 1;
  const auto picture = filled(tagTAVXPICTURE{}, 9);

  MemoryWriter out;
  const STAVID id{1, 2, 3, 4};
  out.writer.WriteTxr(TXR_BEGIN_TABLE);
  out.writer.WriteTxr(TXR_TABLEFORMAT, Word(&table));
  out.writer.WriteTxr(TXR_CELLFORMAT, Word(&cell));
  out.writer.WriteTxr(TXR_PICTURE, Word(&id), Word(&picture));
  // Must be last, as the reader holds paragraph formats back. Without a paragraph end, this one is
  // sent at the end of the text, after the other structures.
  out.writer.WriteTxr(TXR_PARAFORMAT, Word(&para));

  std::vector<Text> records;
  const auto keep = [](void* records, uint32_t token, uintptr_t a, uintptr_t b) {
    if (token != TXR_BEGIN_TABLE) {
      // For a picture, the first argument is the ID and the second the structure. Each structure
      // begins with its size, which tells how many bytes to copy while the pointer is valid.
      const auto* record = reinterpret_cast<const uint8_t*>(token == TXR_PICTURE ? b : a);
      static_cast<std::vector<Text>*>(records)->emplace_back(record,
                                                             record + LoadLittleEndian<uint32_t>(record));
    }
    return 1;
  };
  CReadSIF(keep, &records, Bytes(out.Finish()));
  const auto bytes = [](const auto& record) {
    const auto* from = reinterpret_cast<const uint8_t*>(&record);
    return Text(from, from + sizeof record);
  };
  // Compares complete structures byte by byte, including members that the mask doesn't select.
  EXPECT_THAT(records, testing::ElementsAre(bytes(table), bytes(cell), bytes(picture), bytes(para)));
}

// For any sequence of bytes, the reader must finish without reading past the end, and the result must not
// depend on how the text is split into buffers. If the text is read and written several times, it must no
// longer change after the second time.
TEST(Sif, HandlesRandomBytes) {
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(3);
  const auto below = [&](size_t end) { return random() % end; };
  // Creates text that is mostly valid: codes whose content has about the right size, and links that are
  // followed by their blocks.
  const auto make = [&](auto&& self, int depth) -> Text {
    Text text;
    uint8_t blocks = 0;
    for (size_t n = below(12); n > 0; --n) {
      // Two thirds of the items are codes from 0 to 23, the others single characters. Codes from
      // 24 to 31 can only arise in content or from the damage done below.
      const auto code = static_cast<uint8_t>(below(3) ? below(24) : 32 + below(224));
      text.push_back(code);
      if (code == kSifAttribute) text.push_back(static_cast<uint8_t>(below(34)));
      if (code < kSifField || code >= kSifText) continue;
      const auto kind = static_cast<uint8_t>(code == kSifSpecial && below(2) ? 112 + below(9) : below(18));
      // At most 29 bytes, so the length always fits in a single byte below 128.
      Text content(below(30));
      // Three quarters of the bytes are below 8, so that they often make plausible lengths, masks
      // and numbers.
      for (uint8_t& byte : content) byte = static_cast<uint8_t>(below(4) ? below(8) : random());
      // A well-formed link: no style, type number 6, the number of a block that is added below,
      // and one byte of data.
      if (code == kSifLink && kind == 1) content = {0, 0x81, 6, ++blocks, 0, 1, 0, 'd'};
      text.push_back(kind);
      text.push_back(static_cast<uint8_t>(content.size()));
      text.insert(text.end(), content.begin(), content.end());
    }
    for (uint8_t i = 1; i <= blocks; ++i) {
      // A block contains text of the same kind until the depth is used up. The innermost blocks
      // contain a hit, which makes the reader mark the link that refers to them.
      const Text content = depth > 0 ? self(self, depth - 1) : Text{12, 'x'};
      const size_t length = content.size() + 5;
      text.insert(text.end(),
                  {23, 0, 4, i, 0, static_cast<uint8_t>(length), static_cast<uint8_t>(length >> 8)});
      text.insert(text.end(), content.begin(), content.end());
      text.insert(text.end(), {23, 1, 2, i, 0});
    }
    return text;
  };
  for (int i = 0; i < 20000; ++i) {
    Text text = make(make, 2);
    // Damages the text in up to three places: two times out of three by changing a byte, otherwise
    // by cutting off the rest.
    for (size_t n = below(4); n > 0 && !text.empty(); --n) {
      const size_t at = below(text.size());
      if (below(3)) {
        text[at] = static_cast<uint8_t>(random());
      } else {
        text.erase(text.begin() + static_cast<ptrdiff_t>(at), text.end());
      }
    }
    text.shrink_to_fit();  // so that a memory checker detects any access past the end
    SCOPED_TRACE(testing::PrintToString(text));

    const std::string description = DescribeTokens(text);
    // Can be 0 or the full size, so one of the parts may be empty.
    const size_t cut = below(text.size() + 1);
    const Bytes parts[] = {Bytes(text).first(cut), Bytes(text).subspan(cut)};
    std::string descriptionOfParts;
    try {
      CReadSIF(DescribeToken, &descriptionOfParts, parts);
    } catch (const CException&) {
      descriptionOfParts += "error";
    }
    ASSERT_EQ(descriptionOfParts, description);

    const Text once = Rewrite(text);
    const Text twice = Rewrite(once);
    // Whatever the input was, the writer's output must never end within a code or contain a
    // damaged block.
    ASSERT_EQ(DescribeTokens(once).find("error"), std::string::npos);
    ASSERT_EQ(Rewrite(twice), twice);
    // The result isn't compared. Full mode only has to cope with the text without failing.
    Rewrite(text, SifMode::kFull);
  }
}

}  // namespace
}  // namespace common
