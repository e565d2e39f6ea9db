// For tests and benchmarks: writes documents of the three layouts from texts and modifiers.
//
//   Builder doc{.text = {{u"Roses\r", "", "", kHeading1}, {u"Dog rose\r", Bold(kWord97)}}};
//
// "\r" ends a paragraph and "\a" a cell or row; each has the format of its span. Marks of fields, notes (2),
// comments (5), pictures (1) and text boxes (8) get special runs and their entries in the tables. A field's
// type goes by its keyword, and one that is not known gets no entry.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/ole/tree.h"

namespace word::test {

enum Version { kWord2, kWord6, kWord97 };

// Signs in the text.
#define SECTION u"\uE000"   // a section break
#define BOOKMARK u"\uE001"  // the next of `bookmarks` begins
#define OWN_MARK u"\uE002"  // the next character refers to a footnote
#define ENDNOTE u"\uE003"   // the mark of an endnote

enum StyleNumber : uint16_t { kHeading1 = 1, kHeading2 = 2, kStrong = 15, kQuote = 16 };

struct Span {
  std::u16string text;
  std::string chp, pap;
  uint16_t style = 0;
};
using Spans = std::vector<Span>;

struct StyleEntry {
  std::string name;
  uint16_t builtIn = 0xFFE, kind = 1, base = 0xFFF;
  std::string pap, chp;
};

std::string Bytes(std::initializer_list<int64_t> values);
std::string Words(std::initializer_list<int64_t> values);
std::string Longs(std::initializer_list<int64_t> values);
std::string Wide(std::u16string_view text);
// A modifier of Word 97.
std::string Sprm(uint16_t code, int64_t operand);
std::string Sprm(uint16_t code, const std::string& operand);

// What each version has in its own form.
std::string Bold(Version version);
std::string Deleted(Version version);
std::string Inserted(Version version);
std::string InTable(Version version);
// `cells` are their first words.
Span RowEnd(Version version, const std::vector<int>& edges, const std::vector<int>& cells = {},
            const std::string& extraModifiers = {});

// Its names are UTF-8 in Word 97.
struct Builder {
  std::string Build() const;

  Version version = kWord97;
  Spans text;
  std::vector<Spans> footnotes, endnotes, comments, textBoxes, headerTextBoxes;
  std::vector<Spans> headers;  // the six of the first section, or fewer
  std::vector<std::string> bookmarks;
  std::vector<std::string> information;
  // Over Normal, Heading 1 and 2 (bold), the default font, a table style, Strong (bold) and Quote (italic and
  // indented). Word 2.0 has only those of paragraphs.
  std::map<uint16_t, StyleEntry> styles;
  std::string section;                     // its modifiers
  std::map<uint32_t, std::string> tables;  // in the place of those that are made
  std::string data;                        // pictures; from `kDataStart` on before Word 97
  std::vector<ole::Tree> objects;
  uint16_t flags = 0, tabWidth = 720, noteFormat = 0;
  // Word 97: where pieces begin. They are stored in reverse, and every other one with 16 bits.
  std::vector<uint32_t> pieceStarts;
  std::string changes;  // of a fast save, in Word 97

  static constexpr uint32_t kDataStart = 0x400;
};

}  // namespace word::test
