// Converts the elements of a document to the codes of one version of WordPerfect. The functions append codes
// to the text `out`. The encoder also stores the packets to which these codes refer. Packets are blocks of
// data outside the text, such as fonts and styles.
#pragma once

#include <optional>

#include "filters/kit/filter.h"
#include "filters/wordperfect/shared/character_sets.h"
#include "filters/wordperfect/writing/output_buffer.h"
#include "filters/wordperfect/writing/table.h"
#include "filters/wordperfect/writing/text_format_comparison.h"

namespace wp {

struct Style {
  enum Kind { kLevel, kParagraph, kCharacter, kLink, kField, kPen };
  bool IsParagraphStyle() const { return kind == kLevel || kind == kParagraph; }

  Kind kind;
  std::string name;
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  uint16_t number = 0;  // assigned by the encoder; 0 if the document has no room for the style
};

enum class Break { kParagraph, kLine, kPage };
enum class SideText { kHeader, kFooter, kFootnote, kComment };

// A file in the WPG format.
struct Picture {
  // Returns std::nullopt if the bytes aren't a WPG picture.
  static std::optional<Picture> Read(std::string bytes);

  std::string bytes;
  Prefix prefix;
  int32_t width = 0, height = 0;  // in twips; 0 if unknown
};

class DocumentEncoderBase {
 public:
  struct Traits {
    Version version;
    int32_t initialFontSize;  // 0 if it depends on the printer, so that each text must set its own size
    uint8_t hardSpace, softHyphen, blank;
    uint8_t extendedCharacter, attributeOn, attributeOff;
    bool hasIndents;            // if false, each indented paragraph gets its own margins and a tab
    bool stylesReplaceFormats;  // whether a paragraph style resets all formats that were set before
    std::string_view linkText;  // text that a link displays by itself
  };

  DocumentEncoderBase(const flt::CFilter& filter, flt::OutputFile& output, const Traits& traits)
      : traits(traits), filter_(filter), output_(output) {}
  virtual ~DocumentEncoderBase() = default;

  // Processes codes that only concern this version and that add nothing to the text. Returns std::nullopt for
  // all other codes.
  virtual std::optional<int32_t> ProcessSpecialCode(const flt::Code& code) = 0;
  virtual void DefineStyle(Style& style) = 0;
  // Returns false if this version can't store the picture. If a name is defined again, the first picture is
  // kept.
  virtual bool DefinePicture(const std::string& name, const Picture& picture) = 0;
  virtual void WriteDocument(OutputBuffer& body) = 0;

  void Text(ByteWriter& out, std::string_view text, uint8_t characterSet = 0);
  virtual void BeginBody(ByteWriter& /*out*/) {}
  // The position of `stop` is 0 if the tab stop isn't known.
  virtual void WriteTab(ByteWriter& out, const tagTAVTAB& stop) = 0;
  // Writes a tab after text. The following lines begin at the position to which the tab leads. Only for
  // versions without indents.
  virtual void WriteHangingIndent(ByteWriter& /*out*/, int32_t /*place*/) {}
  virtual void EndLine(ByteWriter& out, Break breakKind) = 0;
  // Writes the codes that change the character format from `current`, which applies now, to `target`. `mask`
  // selects the members that differ.
  void WriteFormatChanges(ByteWriter& out, const tagTAVCHARA& current, const tagTAVCHARA& target,
                          uint32_t mask);
  virtual void WriteParagraphFormat(ByteWriter& out, const tagTAVPARA& format, uint32_t mask,
                                    int32_t fontSize) = 0;
  // Both styles can be null.
  virtual void BeginParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle) = 0;
  // Ends the styles of a paragraph. If `end` is set, also ends the line. Both styles can be null.
  virtual void EndParagraphStyles(ByteWriter& out, const Style* level, const Style* paragraphStyle,
                                  std::optional<Break> end) = 0;
  virtual void BeginStyle(ByteWriter& out, const Style& style) = 0;
  virtual void EndStyle(ByteWriter& out, const Style& style) = 0;
  virtual void Destination(ByteWriter& out, std::string_view name) = 0;
  virtual void BeginLink(ByteWriter& out, std::string_view destination) = 0;
  virtual void EndLink(ByteWriter& /*out*/) {}
  virtual void Generate(ByteWriter& out, uintptr_t valueKind) = 0;
  // Returns the codes that display the number of a note in its text.
  virtual ByteWriter GetNoteNumber() const = 0;
  // Writes a header, footer, footnote or comment. If the text is too long to be stored, writes nothing and
  // returns false.
  virtual bool Attach(ByteWriter& out, SideText kind, std::string_view text) = 0;
  virtual void WriteTable(ByteWriter& out, const Grid& grid) = 0;
  // Writes nothing if the picture hasn't been defined.
  virtual void PlacePicture(ByteWriter& out, const std::string& name, const tagTAVXPICTURE& frame) = 0;

  // Returns the number of characters that were replaced with question marks.
  uint32_t GetReplacedCount() const { return replacedCount_; }

  const Traits traits;

 protected:
  // Writes the face, size and color.
  virtual void Font(ByteWriter& out, const tagTAVCHARA& format, uint32_t mask) = 0;

  // These functions write the character formats at the start and end of a style's definition.
  void WriteStyleStart(ByteWriter& out, const Style& style);
  void WriteStyleEnd(ByteWriter& out, const Style& style);
  // Fails the export if the value is too large for the field that stores it.
  void FailIfTooLarge(uint64_t value, uint64_t max) const;

  const flt::CFilter& filter_;
  flt::OutputFile& output_;

 private:
  uint32_t replacedCount_ = 0;
};

}  // namespace wp
