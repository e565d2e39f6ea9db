// Paragraphs and tables. They are stored until their last part has been read, because only then is their
// format known.
#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "filters/kit/codes.h"
#include "filters/rtf/reading/current_formats.h"

namespace rtf::reading {

struct Paragraph;
struct Table;
using Block = std::variant<Paragraph, Table>;
using Blocks = std::vector<Block>;

struct Link {
  TFCODE code;  // TF_JUMP_LINK or TF_WWW_URL_LINK
  std::string target, style;
};

struct TextAttributes {
  bool operator==(const TextAttributes&) const = default;

  flt::CFltChar format;
  Style* style = nullptr;
  std::shared_ptr<const Link> link;
};

// The size and the borders of an object that the receiver (the next filter) has accepted. The destructor
// deletes the object's temporary file.
struct Placement {
  Placement() = default;
  Placement(const Placement&) = delete;
  ~Placement();

  tagTAVXPICTURE frame = flt::NewRecord<tagTAVXPICTURE>();
  std::string temporaryFile;
};

struct Item {
  // Returns false for invisible items: destinations, page breaks and fragments of RTF.
  bool IsContent() const {
    return code != TF_JUMPDEST && code != TF_PAGE_BREAK && code != TFX_UNHANDLED_DATA;
  }

  TFCODE code = TF_TEXT;  // the code to send: text, a page break, a popup, an object or generated text
  std::string text;       // for a popup, the text of its link; for an object or destination, its name
  TextAttributes attributes;
  std::unique_ptr<Blocks> note;
  std::unique_ptr<Placement> placement;
  uint32_t generated = 0;  // the kind of generated text, such as a page number, as defined for TF_GENERATE
};

struct Paragraph {
  // Returns false if there are only invisible items and no paragraph mark. In this case, the items don't form
  // a paragraph of their own.
  bool IsVisible() const { return hasContent || hasMark; }

  ParagraphState state;
  std::vector<Item> items;
  bool hasContent = false;
  bool hasMark = false;
  bool hasOnlyNumber = false;     // The only content so far is the number or bullet of a list item.
  bool followsPageBreak = false;  // A page break precedes this content in the same paragraph of the document.
};

struct CellDefinition {
  tagTAVCELL format = flt::NewRecord<tagTAVCELL>();
  Shading shading;
  int32_t rightEdge = 0;
  bool isInPercent = false, mergesLeft = false, mergesAbove = false;
};

// The maximum number of cells per row. The text of any additional cells is added to the last one.
constexpr size_t kMaxCells = 64;

struct RowDefinition {
  tagTAVTABLE table = flt::NewRecord<tagTAVTABLE>();
  int32_t leftEdge = 0, height = 0;
  int32_t paddingAbove = 0, paddingBelow = 0;  // space between the text and the edges of the cells
  bool isHeader = false, staysTogether = false;
  std::vector<CellDefinition> cells;
  CellDefinition next;
};

struct Row {
  RowDefinition definition;  // always has at least one cell
  std::vector<std::vector<Paragraph>> cells;
};

struct Table {
  std::vector<Row> rows;
  bool hadNestedTable = false;
};

}  // namespace rtf::reading
