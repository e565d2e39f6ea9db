// Creates Word documents in all three file formats, for tests and benchmarks:
//
//   DocumentBuilder document{.text = {{u"Roses\r", "", "", kHeading1},
//                                      {u"Dog rose\r", MakeBoldModifier(kWord97)}}};
//
// "\r" ends a paragraph, and "\a" ends a cell or row. Each gets the paragraph format of its span. The marks
// of fields, notes (2), comments (5), pictures (1) and text boxes (8) are automatically formatted as special
// characters and added to the tables. The type of a field is determined from its keyword. Fields with an
// unknown keyword aren't added to the table of fields.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/ole/storage_tree.h"

namespace word::test {

enum Version { kWord2, kWord6, kWord97 };

// Placeholders in the text.
#define SECTION u"\uE000"   // a section break
#define BOOKMARK u"\uE001"  // the start of the next bookmark from `bookmarks`
#define OWN_MARK u"\uE002"  // makes the next character the reference to a footnote
#define ENDNOTE u"\uE003"   // the reference to an endnote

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

std::string PackBytes(std::initializer_list<int64_t> values);
std::string PackWords(std::initializer_list<int64_t> values);
std::string PackLongs(std::initializer_list<int64_t> values);
std::string MakeWideText(std::u16string_view text);
// Returns a modifier (a stored change to a format) for Word 97.
std::string MakeModifier(uint16_t code, int64_t operand);
std::string MakeModifier(uint16_t code, const std::string& operand);

// These functions return a modifier in the format of this version.
std::string MakeBoldModifier(Version version);
std::string MakeDeletedModifier(Version version);
std::string MakeInsertedModifier(Version version);
std::string MakeInTableModifier(Version version);
// Returns the end of a table row. `cells` contains the flags of each cell.
Span MakeRowEnd(Version version, const std::vector<int>& edges, const std::vector<int>& cells = {},
                const std::string& extraModifiers = {});

// Describes a document. For Word 97, pass all names in UTF-8.
struct DocumentBuilder {
  std::string BuildFile() const;

  Version version = kWord97;
  Spans text;
  std::vector<Spans> footnotes, endnotes, comments, textBoxes, headerTextBoxes;
  std::vector<Spans> headers;  // up to six headers and footers of the first section
  std::vector<std::string> bookmarks;
  std::vector<std::string> information;
  // Styles to add or replace. There are always the styles Normal, Heading 1 and 2 (bold), the default font, a
  // table style, Strong (bold) and Quote (italic and indented). Word 2.0 has only the paragraph styles.
  std::map<uint16_t, StyleEntry> styles;
  std::string section;                     // modifiers of the first section
  std::string laterSections;               // modifiers of each further section
  std::map<uint32_t, std::string> tables;  // replace the generated tables with the same numbers
  std::string data;                        // pictures; before Word 97, at the offset `kDataStart` in the file
  std::vector<ole::StorageTree> objects;
  bool isFromLibreOffice = false;
  uint16_t flags = 0, tabWidth = 720, noteFormat = 0;
  // For Word 97, the positions at which the text is split into pieces. The pieces are stored in reverse
  // order, and every other piece has 16-bit characters.
  std::vector<uint32_t> pieceStarts;
  std::string changes;  // format changes of a fast save, for Word 97

  static constexpr uint32_t kDataStart = 0x400;
};

}  // namespace word::test
