// Paragraphs and tables as they are held back until their end says what they are.
#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "filters/kit/codes.h"
#include "filters/rtf/reading/formats.h"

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

// An object that has been defined. A temporary file of it lasts as long as this.
struct Placement {
  Placement() = default;
  Placement(const Placement&) = delete;
  ~Placement();

  tagTAVXPICTURE frame = flt::NewRecord<tagTAVXPICTURE>();
  std::string temporaryFile;
};

struct Item {
  // A destination and a fragment of RTF show nothing.
  bool IsContent() const { return code != TF_JUMPDEST && code != TFX_UNHANDLED_DATA; }

  TFCODE code = TF_TEXT;  // or that of a page break, popup or object, or of what is generated
  std::string text;       // or a name; of a popup, what its link shows
  TextAttributes attributes;
  std::unique_ptr<Blocks> note;
  std::unique_ptr<Placement> placement;
  uint32_t generated = 0;  // what, as TF_GENERATE names it
};

struct Paragraph {
  ParagraphState state;
  std::vector<Item> items;
  bool hasContent = false;
  bool hasMark = false;
};

struct CellDefinition {
  tagTAVCELL format = flt::NewRecord<tagTAVCELL>();
  Shading shading;
  int32_t rightEdge = 0;  // the right one
  bool isInPercent = false, mergesLeft = false, mergesAbove = false;
};

// Of a row. The text of further cells joins the last.
constexpr size_t kMaxCells = 64;

struct RowDefinition {
  tagTAVTABLE table = flt::NewRecord<tagTAVTABLE>();
  int32_t leftEdge = 0, height = 0;
  bool isHeader = false, staysTogether = false;
  std::vector<CellDefinition> cells;
  CellDefinition next;
};

struct Row {
  RowDefinition definition;  // it has cells
  std::vector<std::vector<Paragraph>> cells;
};

struct Table {
  std::vector<Row> rows;
  bool hadNestedTable = false;
};

}  // namespace rtf::reading
