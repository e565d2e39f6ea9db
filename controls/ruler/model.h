// The state of the ruler, and how the mouse changes it. This class doesn't use a window. The positions of
// marks are twips from the zero point of the scale, and points are pixels in the client area.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "controls/ruler.h"
#include "controls/ruler/table_columns.h"

namespace controls::ruler {

constexpr int32_t kHeight = 26;
constexpr int32_t kBaseline = 18;
constexpr int32_t kMargin = 24;  // a quarter of an inch on each side of the text, regardless of the zoom

enum TabType : uint8_t { kLeftTab, kCenterTab, kRightTab, kDecimalTab, kTabTypeCount };
constexpr uint8_t kLeaderCount = 4;  // types of leaders (such as dots before a tab), not counting "none"

struct Tab {
  bool operator==(const Tab&) const = default;
  uint8_t Type() const { return (kind & 0x0F) < kTabTypeCount ? kind & 0x0F : kLeftTab; }
  uint8_t Leader() const { return kind >> 4; }

  int32_t position = 0;  // from the left edge of the text
  uint8_t kind = 0;
};

struct ParagraphFormat {
  bool operator==(const ParagraphFormat&) const = default;

  int32_t left = 0;
  int32_t right = 0;
  int32_t firstLine = 0;  // relative to the left indent
  int32_t width = 7200;   // ignored, but kept, while the text is as wide as the window
  bool followsWindow = true;
  std::vector<Tab> tabs;
};

struct Marks {
  int32_t GetTabPosition(const Tab& tab) const;

  int32_t textLeft;  // left edge of the text area, or of the text in a cell
  int32_t firstLine;
  int32_t left;
  int32_t right;
  int32_t edge;  // right edge of the text area, or of the text in a cell
};

enum class Grip { kFirstLine, kLeftIndent, kBothIndents, kRightIndent, kEdge, kTab, kBoundary };

struct Drag {
  Grip grip;
  int32_t origin = 0;              // x-coordinate of the scale's zero point at the start of the drag
  int32_t boundary = 0;            // index of the boundary that is dragged
  Tab tab;                         // not in the list of the paragraph's tabs during the drag
  std::optional<Tab> originalTab;  // empty if the tab is new
  bool keepsTab = true;
  TableColumns columns;  // as they are shown during the drag

  // The state before the drag
  ParagraphFormat originalParagraph;
  TableFormat originalTable;
  TableColumns originalColumns;
};

// Everything that the host sets, except for the formats.
struct RulerSettings {
  Scale scale;
  int32_t width = 0;  // width of the client area
  int32_t scrolled = 0;
  int32_t columnCount = 0;
  int32_t caretColumn = 0;
  int32_t headerColumns = 0;
  std::array<int32_t, TAVTABLE_MAX_COLUMNS> merged = {};
  int32_t maxTextWidth = 0;  // in twips; 0 for no limit
};

class RulerModel {
 public:
  // Called by the exported functions of the same names, such as Ruler_SetParaFormat. Those that set a format
  // return true if anything has changed.
  bool SetParaFormat(const tagTAVPARA& format);
  void GetParaFormat(tagTAVPARA* format);
  bool SetTableFormat(const tagTAVTABLE& format);
  void GetTableFormat(tagTAVTABLE* format);

  // Reports whether at least one of these TAVPARA_ members is missing from the host's format, because its
  // value isn't the same in the whole selection. The marks for such members are gray.
  bool IsMixed(uint32_t members) const { return (mixed_ & members) != 0; }
  const ParagraphFormat& Paragraph() const { return paragraph_; }
  Tab NewTab() const { return {0, tabKind_}; }
  const std::optional<Drag>& CurrentDrag() const { return drag_; }

  bool IsInTable() const { return settings.columnCount > 0; }
  TableColumns GetVisibleColumns() const;
  Marks GetMarks(const ParagraphFormat& paragraph) const;

  // `Origin` returns the position of the scale's zero point in the window. To the left of `HeadersEnd`, the
  // ruler shows header columns, which don't scroll. If everything scrolls, `HeadersEnd` returns 0.
  int32_t Origin() const { return kMargin + TextIndent() - ClampLength(settings.scrolled); }
  int32_t HeadersEnd() const;
  static ZRECT TabButton(int32_t origin) { return {origin - 18, kBaseline - 10, origin - 6, kBaseline + 3}; }
  static ZRECT LeaderButton(int32_t origin) {
    return {origin - 18, kBaseline - 17, origin - 6, kBaseline - 10};
  }
  ZRECT WidthButton() const;  // empty in a table
  std::optional<int32_t> FindBoundaryAt(ZPOINT point) const;

  // Presses a button of the ruler or starts a drag. This function and `EndDrag` return the event to report to
  // the host, or 0.
  uint32_t Press(ZPOINT point);
  void MoveTo(ZPOINT point);
  uint32_t EndDrag();
  void Cancel();
  // Returns the position of the mark that is dragged, or nullopt while a tab is dragged outside the ruler.
  std::optional<int32_t> GuideX() const;

  RulerSettings settings;

 private:
  // The width of the text, and its distance from the left margin, both in pixels. The document window below
  // the ruler uses the same values.
  int32_t TextWidth() const;
  int32_t TextIndent() const;
  int32_t OriginAt(ZPOINT point) const { return point.x < HeadersEnd() ? kMargin : Origin(); }
  std::optional<Grip> FindMarkerAt(ZPOINT point) const;
  void StartDrag(Grip grip, ZPOINT point);
  void StartTabDrag(ZPOINT point);
  void MoveMark(int32_t position);

  ParagraphFormat paragraph_;
  TableFormat table_;
  tagTAVPARA hostParagraph_ = {};
  tagTAVTABLE hostTable_ = {};
  uint32_t mixed_ = 0;
  // Flags for what the user has changed since the host last read the format
  uint32_t paragraphChanges_ = 0, tableChanges_ = 0;
  uint8_t tabKind_ = 0;
  std::optional<Drag> drag_;
};

}  // namespace controls::ruler
