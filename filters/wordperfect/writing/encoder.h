// What a version of the format makes of the elements of one document. It appends codes to the text that it is
// given, and keeps the packets that they name.
#pragma once

#include <optional>

#include "filters/kit/filter.h"
#include "filters/wordperfect/shared/characters.h"
#include "filters/wordperfect/writing/formats.h"
#include "filters/wordperfect/writing/table.h"
#include "filters/wordperfect/writing/work_file.h"

namespace wp {

struct Style {
  enum Kind { kLevel, kParagraph, kCharacter, kLink, kField, kPen };
  bool IsOfParagraphs() const { return kind == kLevel || kind == kParagraph; }

  Kind kind;
  std::string name;
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  uint16_t number = 0;  // the encoder's; 0 when the document has no room for the style
};

enum class Break { kParagraph, kLine, kPage };
enum class SideText { kHeader, kFooter, kFootnote, kComment };

// A file in the WPG format.
struct Picture {
  // None for any other bytes.
  static std::optional<Picture> Read(std::string bytes);

  std::string bytes;
  Prefix prefix;
  int32_t width = 0, height = 0;  // in twips; 0 when they are not known
};

class Encoder {
 public:
  struct Traits {
    Version version;
    int32_t initialFontSize;  // 0: that of the printer, so each text states its own
    uint8_t hardSpace, softHyphen, blank;
    uint8_t extendedCharacter, attributeOn, attributeOff;
    bool hasIndents;            // else they are margins, stated for each paragraph, and a tab
    bool stylesReplaceFormats;  // applying one to a paragraph ends all that was set before
    std::string_view linkText;  // what a link shows by itself
  };

  Encoder(const flt::CFilter& filter, flt::OutputFile& output, const Traits& traits)
      : traits(traits), filter_(filter), output_(output) {}
  virtual ~Encoder() = default;

  // The answer to a code that is this version's own affair, and puts nothing into the text.
  virtual std::optional<int32_t> ProcessSpecialCode(const flt::Code& code) = 0;
  virtual void DefineStyle(Style& style) = 0;
  // False when the version can't hold it. The first of a name counts.
  virtual bool DefinePicture(const std::string& name, const Picture& picture) = 0;
  // Writes the whole document.
  virtual void WriteDocument(WorkFile& body) = 0;

  void Text(FieldWriter& out, std::string_view text, uint8_t characterSet = 0);
  virtual void BeginBody(FieldWriter& /*out*/) {}
  // The stop that it leads to is at 0 when that is not known.
  virtual void WriteTab(FieldWriter& out, const tagTAVTAB& stop) = 0;
  // After text: the same, and the lines below begin there. For versions without indents.
  virtual void WriteHangingIndent(FieldWriter& /*out*/, int32_t /*place*/) {}
  virtual void EndLine(FieldWriter& out, Break kind) = 0;
  // The members of `to` that `which` names; `from` is in force.
  void WriteCharacterChanges(FieldWriter& out, const tagTAVCHARA& current, const tagTAVCHARA& target,
                             uint32_t mask);
  virtual void WriteParagraphFormat(FieldWriter& out, const tagTAVPARA& format, uint32_t mask,
                                    int32_t fontSize) = 0;
  // Either may be null.
  virtual void BeginParagraphStyles(FieldWriter& out, const Style* level, const Style* paragraphStyle) = 0;
  // Ends a line, if it does end, and its styles. Either may be null.
  virtual void EndParagraphStyles(FieldWriter& out, const Style* level, const Style* paragraphStyle,
                                  std::optional<Break> end) = 0;
  virtual void BeginStyle(FieldWriter& out, const Style& style) = 0;
  virtual void EndStyle(FieldWriter& out, const Style& style) = 0;
  virtual void Destination(FieldWriter& out, std::string_view name) = 0;
  virtual void BeginLink(FieldWriter& out, std::string_view destination) = 0;
  virtual void EndLink(FieldWriter& /*out*/) {}
  virtual void Generate(FieldWriter& out, uintptr_t kind) = 0;
  // False, and nothing is written, when the text is too long for its code.
  virtual bool Attach(FieldWriter& out, SideText kind, std::string_view text) = 0;
  virtual void WriteTable(FieldWriter& out, const Grid& grid) = 0;
  // Nothing for one that has not been defined.
  virtual void PlacePicture(FieldWriter& out, const std::string& name, const tagTAVXPICTURE& frame) = 0;

  // Characters that have become question marks.
  uint32_t ReplacedCount() const { return replacedCount_; }

  const Traits traits;

 protected:
  // Face, size and colour.
  virtual void Font(FieldWriter& out, const tagTAVCHARA& format, uint32_t mask) = 0;

  // The character codes of a style's definition.
  void WriteStyleStart(FieldWriter& out, const Style& style);
  void WriteStyleEnd(FieldWriter& out, const Style& style);
  // Fails the export when a count or size passes what its field holds.
  void CheckLimit(uint64_t value, uint64_t max) const;

  const flt::CFilter& filter_;
  flt::OutputFile& output_;

 private:
  uint32_t replacedCount_ = 0;
};

}  // namespace wp
