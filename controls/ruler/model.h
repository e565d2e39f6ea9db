// What the ruler shows and what the mouse does to it, without a window. Places of marks are twips from the
// scale's zero; points are pixels of the client area.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "controls/ruler.h"
#include "controls/ruler/columns.h"

namespace controls::ruler {

constexpr int32_t kHeight = 26;
constexpr int32_t kBaseline = 18;
constexpr int32_t kMargin = 24;  // a quarter of an inch on either side of the text, at every zoom

enum TabType : uint8_t { kLeftTab, kCenterTab, kRightTab, kDecimalTab, kTabTypeCount };
constexpr uint8_t kLeaderCount = 4;  // besides none

struct Tab {
  bool operator==(const Tab&) const = default;
  uint8_t Type() const { return (kind & 0x0F) < kTabTypeCount ? kind & 0x0F : kLeftTab; }
  uint8_t Leader() const { return kind >> 4; }

  int32_t position = 0;  // from the text's left edge
  uint8_t kind = 0;
};

struct ParagraphFormat {
  bool operator==(const ParagraphFormat&) const = default;

  int32_t left = 0;
  int32_t right = 0;
  int32_t firstLine = 0;  // from the left indent
  int32_t width = 7200;   // it is kept while the text follows the window
  bool followsWindow = true;
  std::vector<Tab> tabs;
};

struct Marks {
  int32_t GetTabPosition(const Tab& tab) const;

  int32_t textLeft;  // of the paragraph, or the text of its cell
  int32_t firstLine;
  int32_t left;
  int32_t right;
  int32_t edge;  // where the text's width ends
};

enum class Grip { kFirstLine, kLeftIndent, kBothIndents, kRightIndent, kEdge, kTab, kBoundary };

struct Drag {
  Grip grip;
  int32_t origin = 0;              // of the scale on which it began
  int32_t boundary = 0;            // which one
  Tab tab;                         // it is not among the paragraph's meanwhile
  std::optional<Tab> originalTab;  // none for a new one
  bool keepsTab = true;
  Columns columns;  // as they are shown meanwhile

  // As they were at its start.
  ParagraphFormat originalParagraph;
  TableFormat originalTable;
  Columns originalColumns;
};

// What the host sets, besides the formats.
struct RulerSettings {
  Scale scale;
  int32_t width = 0;  // of the client area
  int32_t scrolled = 0;
  int32_t columnCount = 0;
  int32_t caretColumn = 0;
  int32_t headerColumns = 0;
  std::array<int32_t, TAVTABLE_MAX_COLUMNS> merged = {};
  int32_t maxTextWidth = 0;  // twips; 0: any
};

class Model {
 public:
  // As the exported functions. Taking a format says whether anything has changed.
  bool SetParaFormat(const tagTAVPARA& format);
  void GetParaFormat(tagTAVPARA* format);
  bool SetTableFormat(const tagTAVTABLE& format);
  void GetTableFormat(tagTAVTABLE* format);

  // Whether the host has left out one of these TAVPARA_ members.
  bool IsMixed(uint32_t members) const { return (mixed_ & members) != 0; }
  const ParagraphFormat& Paragraph() const { return paragraph_; }
  Tab NewTab() const { return {0, tabKind_}; }
  const std::optional<Drag>& CurrentDrag() const { return drag_; }

  bool IsInTable() const { return settings.columnCount > 0; }
  Columns GetVisibleColumns() const;
  Marks GetMarks(const ParagraphFormat& paragraph) const;

  // Where the scale's zero lies. Left of `HeadersEnd` it does not scroll; that is 0 when all of it does.
  int32_t Origin() const { return kMargin + TextIndent() - ClampLength(settings.scrolled); }
  int32_t HeadersEnd() const;
  static ZRECT TabButton(int32_t origin) { return {origin - 18, kBaseline - 10, origin - 6, kBaseline + 3}; }
  static ZRECT LeaderButton(int32_t origin) {
    return {origin - 18, kBaseline - 17, origin - 6, kBaseline - 10};
  }
  ZRECT WidthButton() const;  // empty in a table
  std::optional<int32_t> BoundaryAt(ZPOINT point) const;

  // Presses a button or begins a drag. This and `Drop` give the event for the host, or 0.
  uint32_t Press(ZPOINT point);
  void MoveTo(ZPOINT point);
  uint32_t EndDrag();
  void Cancel();
  // Of the mark that is dragged; none while a tab is off the ruler.
  std::optional<int32_t> GuideX() const;

  RulerSettings settings;

 private:
  // As the buddy lays them out: what the window gives to the text, and how far inside the margin that begins.
  int32_t TextWidth() const;
  int32_t TextIndent() const;
  int32_t OriginAt(ZPOINT point) const { return point.x < HeadersEnd() ? kMargin : Origin(); }
  std::optional<Grip> MarkerAt(ZPOINT point) const;
  void StartDrag(Grip grip, ZPOINT point);
  void StartTabDrag(ZPOINT point);
  void MoveMark(int32_t position);

  ParagraphFormat paragraph_;
  TableFormat table_;
  tagTAVPARA hostParagraph_ = {};
  tagTAVTABLE hostTable_ = {};
  uint32_t mixed_ = 0;
  uint32_t paragraphChanges_ = 0, tableChanges_ = 0;  // by the user, since the host has last asked
  uint8_t tabKind_ = 0;
  std::optional<Drag> drag_;
};

}  // namespace controls::ruler
